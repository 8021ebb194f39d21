// Matches words for the readers of typed requests, and holds the words that they share.
//
// A wrong edit is worse than none, so a reader doesn't just look for key words. It returns a step only when it knows
// every word of the clause (`knowsAll`). 「자막 배경 없애줘」 contains 자막 and 없애, but also 배경.

import { IDLE } from './idle-words.ts';
import { anyOf, verbs, words } from './word-list.ts';

/** Uses `search`, because these patterns are global and their `test` would remember its last position. */
export const has = (text: string, ...classes: RegExp[]) => classes.some((one) => text.search(one) >= 0);

/** Replaces a word that was read, so that an ending left behind isn't taken for a separate word. */
export const READ = '§';

export const without = (text: string, ...classes: RegExp[]) =>
  classes.reduce((rest, one) => rest.replace(one, READ), text);

/** The syllables of Korean endings and particles, with common typing errors. */
const GRAMMAR_SYLLABLES = `
  이가을를은는도만의에서으로랑과와들 것거걸음기듯좀더야잉
  하해헤할합한함 되돼될된됨 주줘줄줭줬줌쥬조죠죵 드든 보봐볼봅바 있수좋같싶버놔놓두둬
  요용여염욤세셈셍삼쇼셔셨시신십실 래겠겟랍자라려리렴 어아워엉앙오옹습니까깡다당텐예임욥달랭길건잖 고구게께록면데네넹지나냐던
`.replace(/\s/g, '');
const GRAMMAR = new RegExp(`^[${GRAMMAR_SYLLABLES}]+$`);
/** Auxiliary verbs, and particles after a needless space. They may stand alone, as in 해 주실 수 있을까요. */
const AUXILIARY = /^(?:[해헤하할합텐주줘줄줭쥬줬봐보볼버있좋같돼되된될됨싶것거게수듯요놔둬놓두]|[을를은는]$)/;

/** Nouns that look like endings, as in 한 줄로 and 글자 수. */
const NO_GRAMMAR = /(?:^|\s|[한두])줄(?![래랭수거]|\s*[수것거])|(?:^|[\s§])수(?!\s*[는가도]?\s*[있없])/;

/** Whether a text consists only of the given classes, idle words, endings and particles. */
export function knowsAll(text: string, ...classes: RegExp[]): boolean {
  const rest = without(text, ...classes, IDLE);
  if (/[a-z\d%]/i.test(rest) || NO_GRAMMAR.test(rest)) return false;
  return [...rest.matchAll(/(§?)([가-힣]+)/g)].every(
    ([, read, run = '']) => GRAMMAR.test(run) && (read || AUXILIARY.test(run)),
  );
}

// ── Verbs that several readers know ─────────────────────────────────────────────────────────────────────

/** 컷 is the noun in 「마지막 컷을 앞으로」 and 「첫 컷 소리」. */
export const CUT = anyOf(
  words`(잘라|쳐|걷어|덜어|들어|도려) ([내낼냄]|냈으면)`,
  verbs`자르 잘라, 짜르 짤라, 날리 날려, 제끼 제껴, 넘기 넘겨`,
  words`
    컷 편집, 컷트, 커트, 컷팅, 커팅, (?<!캡|(첫|번째|마지막) )컷(?![을를은이]), 트림, 잘리게, 싹둑, 깎아, 깎
    끊어, 스킵, 건너 뛰, 생략
    cut( out| off| away)?, trim( off| out)?, chop( off)?, crop( out| off)?, shave( off)?, skip, snip
  `,
);
export const REMOVE = anyOf(
  verbs`빼 빼, 없애 없애, 업애 업애, 지우 지워, 치우 치워, 떼 떼`,
  words`
    없에, 삭제, 제거, 통 ?편집, 안 (쓸|써|쓰), (?<![가-힣§])버려, (?<!쓸데 ?)없이, 없는(?= (버전|걸|게)), 없게
    없도록, 없었으면, 없어졌으면, 없어도 (돼|될|되|됩), 필요[가는]? ?없(?!으니|어서|는데|으면|거든), 사라지게
    remove, delete, get rid of, take(?= .*(out|off|away)), (?<=take .*)(out|off|away), erase, strip( out)?
    eliminate, kill, ditch, lose, drop(?= the (first|last)), without, no more, no
  `,
);
export const ADD = anyOf(
  verbs`입히 입혀, 붙이 붙여, 띄우 띄워`,
  words`
    넣어, 너어, 넣, 추가(?!로), 삽입, 깔아, (?<!색)깔(?![끔린리려]), 틀어, 틀(?=[고자]), 달아, 달고, 있었으면
    (?<!수 )있으면 좋
    add, insert, put( in| on)?, include, play
  `,
);
export const SWITCH_OFF = anyOf(verbs`끄 꺼`, words`오프, off, disable`);
export const SWITCH_ON = anyOf(verbs`켜 켜`, words`키고, on, enable`);
export const LESSEN = anyOf(verbs`줄이 줄여`, words`줄어들, 주려, 감소, reduce, decrease, less`);
export const GROW = anyOf(verbs`키우 키워, 늘리 늘려`, words`증가, increase`);
export const RAISE = anyOf(
  verbs`올리 올려, 올라가 올라가, 높이 높여`,
  words`높게, (?<![가-힣](?<![즈륨기도]))업+(?![가-힣]), raise, up, higher`,
);
export const LOWER = anyOf(verbs`내려가 내려가, 내리 내려, 낮추 낮춰`, words`낮쳐, 낮게, 다운, lower, down`);
export const BIG = words`
  큼직(큼직)?하게, 큼지막하게, 커다랗게, 왕 ?크게, 대문짝만 ?하게, 크게, 크개, 커지게, 커졌으면, 컸으면
  크면 좋, 커야, 크고(?! .*너무), 큰 (걸|거|것|글씨|글자|사이즈|크기|§)으?로
  bigger, larger, big, large
`;
export const SMALL = words`
  자그마하게, 조그맣게, 쪼[그끄]맣게, 아담하게, 작게, 작개, 작아지게, 작아졌으면, 작았으면, 작으면 좋, 작아야
  작은 (걸|거|것|글씨|글자|사이즈|크기|§)으?로
  smaller, small
`;
/** Words for "as much as possible". They don't say what should change. */
export const UTMOST = words`최대한, (할|키울) 수 있는 (만큼|한), 가능한 한`;
export const LARGEST = anyOf(
  words`최대한 크게`,
  UTMOST,
  words`
    최대치, 최대, (제일|가장|젤) (크게|큰( [걸거것])?), 최고로, 맥스
    max(imum|imize)?, biggest, largest, as (big|large) as possible
  `,
);
export const SMALLEST = words`
  (최대한|(할|줄일) 수 있는 (만큼|한)|가능한 한) (작게|줄여|줄이), 최소한, 최소
  (제일|가장|젤) (작게|작은( [걸거것])?)
  min(imum|imize)?, smallest, as small as possible
`;

/** Complaints. The wish is the opposite of what they say. */
export const TOO_BIG = words`
  크게 (녹음|깔[려리린]|느껴[지져진]|나와(?![야서])|나오[네는]|나옵|나왔(?!으면)|들[려리립](?!게| [주줘]))
  (너무|넘) (크게(?! [해하만])|커(?![다지도])|크(?!게)|큰|큽|큼(?![직지])), 덜 크게
  (?<![가-힣])(커(?![지졌야다도])|크(?=[네다잖니더])|큰(?= (것|거|듯|데|편|느낌))|큽|큼(?![직지]))
  (?<=[이가좀])(커(?![지졌야다도])|큰(?= (것|거|듯|데)))
  too (big|large), (?<=(is|are) )(so |way )?huge
`;
export const TOO_SMALL = words`
  작게 (녹음|깔[려리린]|느껴[지져진]|나와(?![야서])|나오[네는]|나옵|나왔(?!으면)|들[려리립](?!게| [주줘]))
  (너무|넘) 작(게(?! [해하만])|음|(?!게|아도)), 덜 작게
  작(아(?![지졌야도])|네|노|다|더라|습|잖|으니|음|은(?= (것|거|듯|데|편|느낌))), [쪼조](그|끄|꼬)[매맣](?!게)
  (깨알|콩알|쌀알|개미|코딱지|쥐꼬리|모기 소리) (만 [해하한함]|만큼|같)
  too (small|tiny), (?<=(is|are) )(so )?tiny
`;

/** Complaints that only give a reason and ask for nothing. */
export const GRIPE = words`
  잘 안 (보[여이임입인]|들[려리림립린]|읽[혀히]), 안 보([여임입]|이[네는니잖]|인다)
  (하나도 )?안 (들[려리림립린](?!게)|읽[혀히]), (보이|들리)[지질] 않
  (읽기|보기|듣기)가? (힘들|힘드|어려|어렵|불편|싫), 거슬[려리림립린], 지루, 답답
  못 (알아)? ?(듣|들|읽|보)[겠어는]*, 눈[이도]? (침침|나[빠쁘]|안 좋|아[파프]), 심[해하한합], 많[아네은습다으]
  늘어[져지진집], 불편, 정신 ?없, 산만, 신경 쓰[여이], 묻[혀히힌힙], 가[려립], 가리(?!게), 겹[쳐치칩]
  쓸[데모] ?없는?, 불필요(한|해), 부담, 어색한?, 별로, 이상[해하한합], 지저분
  (hard|difficult) to (read|see|hear), (can't|cannot|cant|can barely|can hardly) (read|see|hear), annoying
  distracting, boring, too (many|much), unnecessary, awkward
`;

/** Words for a part of the clip or of its time. Every request that the rules know is about the whole. */
export const PARTIAL = words`
  여기, 거기, 이 부분, 그 부분, 부분만, 구간만, 번째, 마지막(?!으로), 처음, 초반, 후반, \d\s*(초|분|번), 일부
  몇 (개|군데), 하나만, 서서히, 점점, 가끔
  here, first, last, second, seconds, this (part|one), gradually
`;

export const LOOK = words`
  (빨간|빨강|노란|노랑|파란|파랑|초록|연두|주황|분홍|핑크|하얀|흰|검은|검정|까만)색?, (녹|하늘|보라|회|금)색
  빨갛게, 노랗게, 파랗게, 하얗게, 까맣게, 색깔, 색상, 컬러, (?<![어검])색, 굵[게고은], 두껍[게고], 진하[게고]
  얇[게고], 볼드, 기울[여임], 밑줄, 테두리, 외곽선, 그림자
  (글꼴|폰트|글씨체|서체)(?![을를도]? (좀 )?(더 )?(크기|사이즈|크게|작게|키[워우]|줄[여이])), 예쁘[게고]
  이쁘[게고], 멋[지있][게고], 귀엽[게고], 화려하[게고], 눈에 (확 |잘 )?[띄뛰][게고]
  red, yellow, blue, green, orange, pink, purple, white, black, cyan, colou?r, bold(er)?, italic, underlined?
  outline, shadow, font(?! size), pretty, prettier, fancy
`;
