// Finds what a clause is about: captions, title, music and so on.

import { anyOf, words } from './word-list.ts';
import { has, READ } from './words.ts';

export type SayTarget =
  'filler' | 'pause' | 'noise' | 'bgm' | 'caption' | 'title' | 'source' | 'source-music';

const SPOT = words`(부분|구간|곳|데|시간|장면|타임|텀|틈|순간|공간|것|거|게(?= ))들?`;
export const MUSIC = words`
  배경 음악, 배경 노래, 배경음, 백그라운드 (뮤직|음악), 음악, 뮤직, 노래(?!방)
  (?<=([는한은]|피아노|기타) ?)곡(?![성식선]), 브금, 비지엠, 반주
  bgm, ((background|bg|backing) )?(music|song|soundtrack), (background|backing) track
`;
const OWN = words`(원본|원래|기존)( 동?영상)?`;
/** In 「방금 넣은 음악」 the verb only describes what is there. */
export const ADDED = words`넣은, 추가한`;

/**
 * Each hum is matched as a whole. Otherwise a long 「음음음」 could be divided in countless ways, and the search would hang.
 */
const HUM = words`
  음+(?!음), 어+(?!어), 아+(?!아), 그+(?!그), 저+(?!저), 엄+(?!엄), 에+(?!에), 뭐, 저기, 그니까, 그러니까, 막
  이제, 약간
`;
const MORE_HUMS = words`([\s,.~…·/]*((이?랑|하고|이?나)[\s,]*)?${HUM}){0,6}`;
const SUCH_AS = words`하는, 거리는, 소리 [나내]는, 같은, 이런, 이러는, 하고 말하는, 라고 하는`;
const HABIT = words`소리, 말 버릇, 버릇, 습관, 말, 추임새, 군말, ${SPOT}`;
/** Filler sounds of a speaker, as in 「음… 어… 이런 소리」. */
const HUMMING = words`(?<![가-힣])${HUM}${MORE_HUMS}[\s,.~…]*(자꾸 |계속 )?${SUCH_AS} ${HABIT}?`;
const FILLER = words`
  (?<![가-힣])(음+|어+) 소리
  (?<![가-힣])(음+[\s,.~…·/]*(이랑)? 어+|어+[\s,.~…·/]*랑? 음+)([\s,.~…·/]+${HUM}){0,6}( 소리)?[이가을를]?[.…]*(?![가-힣])
  (쓸데 없는|불필요한|의미 없는) 말(?!풍), 군더더기( 말| 표현)?, 군말, 군소리, 추임새, 간투사
  필러( 워드| 단어)?, 말 버릇, 입 버릇, 습관어, (말 )?더듬는 (버릇|습관)
  (혀|말)[이가]? (꼬|씹)[인힌이히]는? ${SPOT}
  (말 )?(더듬더듬|더듬|버벅|머뭇|어버버|우물쭈물|웅얼)(하는|는|거리는|대는|이는|거린|댄|인|은) ${SPOT}
  말 더듬
  filler words?, fillers?, (um+|uh+|ah+|er+m?)'?s?
`;

const SPEECH = words`말소리, 말, 소리, 대사, 음성, 대답, 멘트, 대화, 목소리`;
const QUIET = words`
  쉬는, 쉬어 가는, 멈추는, 멈춘, 멈춰 있는, 멈칫하는, 뜸 들이는, 멍 때리는, 가만히 있는, 멍하니 있는
  조용(한|해지는), 비는, (텅 )?빈, 비어 있는, 침묵하는, (정적|침묵)이? 흐르는
`;
const SILENCE = words`무음, 묵음, 공백, 정적, 침묵, 쉼(?!표), 휴지, 포즈, 텀, 점프(?= 컷), 빈틈`;
const PAUSE = words`
  (아무 )?${SPEECH}[이가을도]? (없는|없이 있는|안 하는|안 나는|안 나오는|안 들리는|안 하고 (가만히 )?있는|끊기는|끊긴|비는|하지 않는) ${SPOT}
  (말 (사이(사이)?|중간)[에의]? |말 하다가? |말 |숨 )?(${QUIET} ${SPOT}|${SILENCE}인?( ${SPOT})?)
  아무 것도 안 하는 ${SPOT}, 말 (안 할|없을|쉴) 때(?!만), 말 (중간|사이)에? 뜨는 ${SPOT}, (말|문장) 사이(사이)?의? (간격|틈)
  숨 고르는 ${SPOT}
  (long )?(pauses|silences?|silent (parts?|bits?|sections?|gaps?|moments?))
  (long )?(dead (air|space|time)|gaps|quiet parts)
`;

const NOISE = words`
  ((배경|주변|주위|바람|생활|백색|화이트|마이크)의? )?(잡음|노이즈|소음|잡소리)
  (바람|에어컨|선풍기|주변|주위|기계|팬|차|자동차|오토바이|냉장고|컴퓨터|공사|도로|매미|키보드|마우스|발) 소리
  (소리가 )?(지+직|치+직|웅웅|윙윙)거[림려]
  (웅+|(치지|지|치|찌)+직|치+익|삐+익?|쉬+익?|윙+|위+잉|우+웅|부+웅) (거리는|하는|대는)? (소리|거(?![려리림]))
  ((background|wind|white) )?noises?, hiss(ing)?, hum(ming)?, buzz(ing)?, static
`;

const LIES_IN = words`있는|있던|들어 있는|들어간|깔린|깔려 있는|나오는`;
const SOURCE_MUSIC = words`
  ${OWN}(의|에|에서| 속| 안)?( ${LIES_IN})? ${MUSIC}, 동?영상( 속|에서? (원래 )?${LIES_IN}) ${MUSIC}
  (original|source) ${MUSIC}, music in the (original|source)
`;
export const VOICE = words`
  ((사람|본인|출연자) )?목 소리, 말 소리, 말하는 소리, 음성, 보이스
  말(하는 [게거]|이)(?= (잘|거의|하나도|너무|좀)? (안 들|작|크|커)), voices?, vocals?, speech, dialogue
`;
const SOURCE = anyOf(
  words`
    (${OWN}|(이 )?동?영상)의? (목소리|소리|볼륨|음량|오디오|사운드|음성), 원음
    (original|source|video|clip) (audio|sound|volume)
  `,
  VOICE,
);
export const EFFECT_SOUND = words`효과음, 효과 소리, 사운드 이펙트, 음향 효과, sound effects?, sfx`;

/**
 * Targets are tried in this order. 「소리 없는 부분」 must match as a pause, and 「바람 소리」 as noise, before either matches as
 * sound.
 */
const TARGETS: [SayTarget, RegExp][] = [
  ['filler', anyOf(HUMMING, FILLER)],
  ['pause', PAUSE],
  ['noise', NOISE],
  ['source-music', SOURCE_MUSIC],
  ['bgm', MUSIC],
  ['title', words`제목, 타이틀, 헤드라인, title, headline, heading`],
  ['caption', words`(말|대사) 자막, 자막, 자먁, 캡션, 서브 ?타이틀, captions?, subtitles?, subs`],
  ['source', SOURCE],
];

/** These words count as a target only when the text names no other: 「음악 소리」 means the music, 「제목 글씨」 the title. */
export const SOUND = words`소리, 볼륨, 볼룸, 음량, 오디오, 사운드, 음질, volume, audio, sounds?`;
export const LETTERS = words`
  글씨(?!체), 글자, 텍스트, 폰트(?=[을를도]? (좀 )?(더 )?(크기|사이즈|크게|작게|키[워우]|줄[여이]))
  text, letters, font(?= size)
`;

export const ANY_TARGET = anyOf(...TARGETS.map(([, pattern]) => pattern), EFFECT_SOUND, SOUND, LETTERS);

export const isTextTarget = (target: SayTarget | null) => target === 'title' || target === 'caption';

/** The word put in front of a clause that names no target, so that it can be read like the others. */
export const TARGET_PREFIX: Record<SayTarget, string> = {
  filler: '군말',
  pause: '무음',
  noise: '잡음',
  bgm: '음악',
  caption: '자막',
  title: '제목',
  source: '영상 소리',
  'source-music': '원본 음악',
};

/** Returns the targets in the order in which the text names them, and the text without them. */
export function findTargets(text: string): { targets: SayTarget[]; rest: string } {
  const places = new Map<SayTarget, number>();
  let rest = text;
  for (const [target, pattern] of TARGETS) {
    if (has(rest, pattern)) places.set(target, rest.search(pattern));
    rest = rest.replace(pattern, (found) => READ.repeat(found.length));
  }
  // 「목소리 잡음」 means the noise in the voice, but 「쉬는 곳이랑 목소리」 names two targets.
  if (places.has('noise') && !/랑|하고|[와과] |and/.test(rest)) places.delete('source');
  const targets = [...places.keys()].sort((one, other) => places.get(one)! - places.get(other)!);
  if (targets.length === 0 && !has(rest, EFFECT_SOUND)) {
    if (has(rest, SOUND)) targets.push('source');
    if (has(rest, LETTERS)) targets.push('caption');
  }
  return { targets, rest };
}

/** Whether a text names a target more precisely than by 소리 or 글씨. */
export const namesOwnTarget = (text: string) =>
  has(text, EFFECT_SOUND, ...TARGETS.map(([, pattern]) => pattern));
