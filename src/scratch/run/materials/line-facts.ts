/**
 * Finds the fact that a line tells, such as a place, a date or a price, with all words that belong to it. A single noun says
 * little beside the caption, and a time without 부터 or 까지 says something else than its line.
 */
import { DETERMINERS, isTitled } from '#captions/korean-breaks.ts';
import { roleOf, type WordRole } from '#captions/korean-words.ts';
import { DENIED, STOP_WORDS, VAGUE_NOUNS } from '#editing/script/speech-words.ts';
import { PARTICLES, SHORT_STEM_PARTICLES, splitParticle } from '#shared/particles.ts';
import { maySayFull, pricesIn, statedPrice } from '#shared/scratch/prices.ts';

const HOUR = '(?:\\d{1,2}|열한|열두|[한두세네열]|다섯|여섯|일곱|여덟|아홉)';
const NOUN_ENDINGS = [...PARTICLES, ...'쯤 나 면 던 인 입 예 였'.split(' ')].join('|');
/** 세 시간, 두 시장 and 2시리즈 are no times. */
const CLOCK = `${HOUR} ?시(?: ?\\d{1,2}분| 반)?(?=${NOUN_ENDINGS}|[^\\p{L}]|$)`;
const PART_OF_DAY = '오전|오후|아침|점심|저녁|밤|새벽|낮';
const WEEKDAY = '[월화수목금토일]요일';
const DATE = `(?:\\d{4}년 ?)?\\d{1,2}월(?: ?\\d{1,2}일)?|\\d{4}년|\\d{1,2}일(?=부터|까지| (?:${WEEKDAY}|${PART_OF_DAY}))`;
const DAYS = `평일|주말|(?:(?:첫|첫째|둘째|셋째|넷째|마지막) (?:주 )?)?(?:${WEEKDAY}|주일)`;
/** Words that move or repeat the time behind them. */
const MOVES =
  '(?:이번|다음|다다음|다음다음)(?: [주달](?!\\p{L}{2})|(?= [월화수목금토일]요일))|매[일주월달년]|격주|오늘|내일|모레|올해|내년|오는|돌아오는|지난(?= \\d+월 \\d+일)';
const BOUND =
  '부터|까지|에서(?= [^.,?!]*까지)| (?:이전|이후|전|후|뒤)(?=에|엔|로|까지|부터|[^\\p{L}]|$)| 예정(?=입|이)';
const ITEM = `(?:${CLOCK}|${DATE}|${PART_OF_DAY}|${DAYS}|${MOVES})쯤?(?:${BOUND})?`;
/** In 3월 1일부터 일요일 진료를 시작합니다, the weekday belongs to the noun behind it. */
const OF_NOUN = '(?<=부터 )\\S+ \\S+[을를이가] ';
const WHEN = new RegExp(
  `(?<![\\p{L}\\d])${ITEM}(?:(?:은|는|의|과|와)? (?!${OF_NOUN})${ITEM}|, ${ITEM}(?!\\S*[은는] ))*`,
  'gu',
);
/** An hour without its part of the day, or a month alone, is mostly half of what the line says: 두 시 이후, 작년 8월. */
const SURE_TIME = new RegExp(
  `\\d월 ?\\d+일|\\d{4}년|(?:${PART_OF_DAY}) ${CLOCK}|[시분반일월](?:부터|까지)`,
  'u',
);
/** Who reads 오후 2시 전 or 저녁 7시 alone doesn't know which day, or what for. */
const TELLS_DAY = new RegExp(`\\d[일월년]|평일|주말|주일|매일|${WEEKDAY}`);
/** A date before the hours of its day, which may be too many for a card. */
const HOURS_OF_DATE = new RegExp(
  `(?<=^\\d+월 \\d+일(?: ${WEEKDAY})?) (?:${PART_OF_DAY}) (?!.*\\d일|.*요일).*`,
);
const WEEKDAY_OF_DATE = new RegExp(`(?<=\\d일) ${WEEKDAY}`, 'g');
/** Times and conditions in the rest of a line could move or limit what the card says. 점심 is mostly a meal there. */
const OTHER_TIME = new RegExp(
  `(?<![\\p{L}\\d])(?:(?!점심)${ITEM}|[첫둘셋넷]째|마지막|지난|작년|어제|하루|이틀|[전후뒤때](?!\\p{L}{2}))|` +
    '\\d ?일|[휴절]일|연휴|방학|명절|동안|이내|빼고|제외|\\p{L}(?:면|거나|만) ',
  'u',
);

/** Also typed with spaces or dots, or with nothing between: 010 2222 3333, 02)345-6789. */
const PHONE =
  /(?<![\d-])(?:(?:\(0\d{1,2}\) ?|0\d{1,2}(?:[-. ]|\) ?)?)\d{3,4}[-. ]?\d{4}|1\d{3}-\d{4})(?!\d)/g;
/** 만 65세 이상, 5만 원 이하. */
const LIMIT = /(?<![\p{L}\d])(?:만 )?\d[\d,]*[십백천만억]* ?[가-힣%]{1,2} (?:이상|이하|미만)/gu;
const FOR_ALL = new RegExp(`(${LIMIT.source})(?:이면|은|이라면)? 누구나`, 'u');
const TOLD = /(?:은|는|건) ([^,.?!]+?)(?:입니다|이에요|예요)[.!]*$/;
/** Nouns that only carry a sentence: 물 부족 때문입니다. */
const EMPTY_NOUN = /^(?:때문|것|거|게|편|정도|중|뿐)$/;
/** What follows a fact about the noun before it: 회비는 4만 원이고, but not 할머니가 3만 원 주셨어요. */
const IS = /^만?(?:(?:요|이에요|예요|입니다|이고|이며|이라|이니까)(?!\p{L})|[,.!]|$)/u;

/** Also finds 만 원, which has no digit, and $1. */
const MONEY = /[\d십백천만] ?원|\$ ?\d/g;
const countOf = (kind: RegExp, text: string) => text.match(kind)?.length ?? 0;

/** A line that tells two of a kind compares them or replaces one by the other, so that neither may stand alone. */
const KINDS = [PHONE, LIMIT, MONEY];

/** Words that take back what stands before them: 5월 17일이 아니라, 13일까지였는데, 5천 원에서 무료로. */
const TAKES_BACK = /^(?:에서| ?(?:말고|대신)|[이가]? ?아[니닌닙]|이었|였|이?던)/;
const CHANGES =
  /(?:취소|연기|변경)[되된됩돼됐합했]|미[뤄뤘룬룹]|앞당|늦[춰췄추춥]|바[뀌뀐뀔뀝꿨꿉]|옮[기긴깁겨겼]/;
/** In a line about a change, these name what holds from now on: 5월 24일로, 장소는 그레이스홀 3층입니다. */
const HOLDS = /^(?:으?로(?!\p{L})|이에요|예요|입니다)/u;

function stillHolds(fact: string, line: string): boolean {
  const words = fact.split(' ');
  // The name before a fact may stand elsewhere in the line.
  const told = words.map((_, at) => words.slice(at).join(' ')).find((part) => line.includes(part))!;
  const after = line.slice(line.indexOf(told) + told.length);
  const isNew = fact.endsWith('부터') || HOLDS.test(after);
  return (
    !TAKES_BACK.test(after) &&
    (isNew || !CHANGES.test(line)) &&
    KINDS.every((kind) => [0, countOf(kind, line)].includes(countOf(kind, fact)))
  );
}

/** Words that only tell how something happens: 쉬지 않고, 미루지 말고, 쉬는 시간 없이, 별도 신청 없이. */
const MANNER = /\S+지 (?:않고|말고) |(?:\S+는 )?\S+ ?없이 /g;

/** Returns the fact in several lengths, the best first. */
type Find = (sentence: string, line: string) => readonly string[];

/** A noun with such a particle is what its clause is about. */
const NAMING: readonly WordRole[] = ['topic', 'subject', 'object'];

/** 요가와 필라테스는, 101동부터 104동은: without its first half, the name would be another one. */
const isOfName = (role: WordRole, word: string) =>
  role === 'bare' || role === 'linked' || word.endsWith('부터');

/** Which day that is, only another one tells. */
const TOLD_FROM_ANOTHER = /(?:전|이튿|다음 ?|그)날$|당일$|그때$/;

/** Returns what a noun with its particle and the nouns before it name, or undefined if they could name anything. */
function nameOf(words: readonly string[]): string | undefined {
  const { stem, particle } = splitParticle(words.at(-1)!);
  const name = [...words.slice(0, -1), stem + (/^들(?=.)/.exec(particle)?.[0] ?? '')].join(' ');
  // 미만은 is 미만 with 은, not 미 with 만은.
  const isTorn = stem.length === 1 && particle !== '' && !SHORT_STEM_PARTICLES.includes(particle);
  const isVague =
    isTorn ||
    DETERMINERS.has(name) ||
    VAGUE_NOUNS.has(name) ||
    STOP_WORDS.ko!.has(name) ||
    TOLD_FROM_ANOTHER.test(name);
  return name.length > 1 && !isVague ? name : undefined;
}

/** Something takes place or can be had. With other verbs, as in 5월 3일까지 공사합니다, a time says something else. */
const TAKES_PLACE =
  '(?:시작|진행|출발|신청|접수|제출|등록|예약|모집|운영|영업|진료|적용|공개|개최|결혼)[하합해되됩돼]|합니다|해요|하[시세]|됩니다|돼요|부부가 [되됩됐]|' +
  '드[려립]|있[어습]|(?:문을 )?(?:열[려리립어]|엽니다)|모[여이입]|만나|만들어|만듭|받[아습고]|나[와옵]|오[시세]|옵니다|와 주|내 주|내놓|보내|가져[와오]|\\S+(?= 수 있)';
/** The words between a time and such a verb: 에 3층에서 모입니다. */
const HAPPENS = new RegExp(
  `^(?:만|에만?)?,?((?: \\S+)*?) (?:${TAKES_PLACE})\\S*(?: (?:주|드리|드립|수 있[어습])\\S*)?(?<=[요다죠고며])(?<!려고)(?!\\p{L})`,
  'u',
);
/** Tells where, to whom, how or how many, but not when. */
const ASIDE = /(?:에서|에게?|로)$|^(?:꼭|모두|함께|같이|정상)$|^\d+\p{L}만$/u;
const OURS = /^(?:저희|우리|제|내) /;

/** Returns the things that a part of a clause names, or undefined if it says anything else. */
function thingsIn(part: string, isBeforeFact = false): string[] | undefined {
  const words = part.split(' ').filter(Boolean);
  const roles = words.map((word, at) => roleOf(word, words[at - 1], words[at + 1]));
  const ends = words.flatMap((word, at) => (at < words.length - 1 && isOfName(roles[at]!, word) ? [] : [at]));
  const things = ends.flatMap((end, at) => {
    const phrase = words.slice((ends[at - 1] ?? -1) + 1, end + 1);
    const { stem, particle } = splitParticle(phrase.join(' '));
    if (STOP_WORDS.ko!.has(stem) || (ASIDE.test(words[end]!) && !OTHER_TIME.test(phrase.join(' '))))
      return [];
    // 8월 6일부터 다시 엽니다, 추석에는 9월 18일부터 열어요: what begins then is something else.
    const isThing = roles[end] === 'bare' ? isBeforeFact : NAMING.includes(roles[end]!);
    return [isThing && !particle.startsWith('에') ? nameOf(phrase) : undefined];
  });
  const isClear = !/[,.!]/.test(part) && !DENIED.test(`${part} `) && !things.includes(undefined);
  return isClear ? (things as string[]) : undefined;
}

/**
 * 막차는 밤 열 시 반이니까. Any word around a time may move, limit or deny it, so it is shown only if its whole clause is understood
 * and the rest of the line tells no other time.
 */
const time: Find = (sentence, line) => {
  const said = sentence.replace(MANNER, '');
  const [found] = [...said.matchAll(WHEN)]
    .filter(([words]) => SURE_TIME.test(words))
    .toSorted(([one], [other]) => other.length - one.length);
  if (!found) return [];
  const [before, after] = [said.slice(0, found.index), said.slice(found.index + found[0].length)];
  const isTold =
    (IS.test(after) && (before || !after.startsWith(','))) || (HOLDS.test(after) && CHANGES.test(after));
  const [happens, aside] = isTold ? ['', ''] : (HAPPENS.exec(after) ?? []);
  const rest = line.replace(sentence, () => after.slice(happens?.length));
  if (aside === undefined || OTHER_TIME.test(rest)) return [];
  const near = [thingsIn(before, true), thingsIn(aside)];
  // 바자회를 엽니다. 5월 17일 오전 10시에 오세요.
  const earlier = line.slice(0, line.indexOf(sentence)).trim();
  const isNamed = near.some((part) => part?.length !== 0);
  const parts = isNamed || !earlier ? near : [thingsIn(HAPPENS.exec(` ${earlier}`)?.[1] ?? earlier)];
  if (parts.includes(undefined)) return [];
  // 저희 교회는 토요일 오전 10시에 바자회를 엽니다.
  const things = parts.flatMap((part) => part!).toSorted((one, other) => +OURS.test(one) - +OURS.test(other));
  if (things[1] && !OURS.test(things[1])) return [];
  const words = found[0].replace(/(?<=[일말주달])[은는의](?= )|(?<![시분반]),/g, '');
  const forms = [words, words.replace(WEEKDAY_OF_DATE, '')];
  if (things[0]) return [...forms, words.replace(HOURS_OF_DATE, '')].map((form) => `${things[0]}: ${form}`);
  return TELLS_DAY.test(words) ? forms : [];
};

/** 장소는 그레이스홀 3층입니다. Words that describe the thing are more than a name. */
const toldThing: Find = (sentence) => {
  const thing = TOLD.exec(sentence)?.[1];
  const words = thing?.split(' ') ?? [];
  const isName = (word: string, at: number) =>
    !VAGUE_NOUNS.has(word) &&
    !EMPTY_NOUN.test(word) &&
    ((/\d/.test(word) && !/에$/.test(word)) ||
      at === words.length - 1 ||
      ['bare', 'linked'].includes(roleOf(word, words[at - 1])));
  if (words.length < 2 || !words.every(isName) || countOf(MONEY, thing!) || thing!.search(WHEN) >= 0)
    return [];
  // 건물 지하 2층 and 두 시간 무료 say little without 주차. Only 여기는 and 이건 name nothing.
  const names = thingsIn(sentence.slice(0, sentence.lastIndexOf(thing!)), true);
  return names && names.length < 2 ? [[...names, thing].join(': ')] : [];
};

/** 회비는 4만 5천 원. All words between a price and its name belong to it: 대관료는 하루 50만 원. */
const namedPrice: Find = (sentence, line) => {
  const [price] = pricesIn(sentence);
  if (!price || maySayFull(sentence, price) || DENIED.test(sentence)) return [];
  const { start, end } = statedPrice(sentence, price);
  const [before, after] = [sentence.slice(0, start), sentence.slice(end)];
  const isPrice = IS.test(after) || HAPPENS.exec(after)?.[1] === '';
  // 숙박비는 8만 원입니다. 주말은 2만 원 더 받아요.
  const isLimited = OTHER_TIME.test(line.slice(line.indexOf(sentence) + end)) || /면 |, /.test(before);
  if (!isPrice || isLimited) return [];
  const words = before.trim().split(' ');
  const roles = words.map((word, at) => roleOf(word, words[at - 1], words[at + 1]));
  const named = roles.findIndex((role) => NAMING.includes(role)) + 1 || words.length;
  const [name, other] = thingsIn(words.slice(0, named).join(' '), true) ?? [];
  // 오늘은 2,500원이에요 doesn't tell what costs that.
  const isThing = name && !other && name.replace(WHEN, '').trim();
  const isOfPrice = !roles.slice(named).some((role) => role === 'topic' || role === 'clause');
  return isThing && isOfPrice
    ? [`${name}: ${[...words.slice(named), sentence.slice(start, end)].join(' ')}`]
    : [];
};

/** 고 김정숙 권사님께서: whom an announcement honours. */
const honoured: Find = (sentence) => {
  const words = sentence.split(' ');
  const at = words.findIndex(
    (word, index) => word.endsWith('께서') && isTitled(words[index - 1] ?? '', word),
  );
  if (at < 0) return [];
  return [
    words
      .slice(words[at - 2] === '고' ? at - 2 : at - 1, at + 1)
      .join(' ')
      .slice(0, -2),
  ];
};

const FINDS: readonly Find[] = [
  honoured,
  (sentence) => sentence.match(PHONE) ?? [],
  time,
  toldThing,
  (sentence) => {
    const limit = DENIED.test(sentence) ? undefined : FOR_ALL.exec(sentence)?.[1];
    return limit ? [`${limit} 누구나`] : [];
  },
  namedPrice,
];

/** Returns undefined when the line tells no fact that surely stands alone. */
export function factIn(line: string, lettersMax: number): string | undefined {
  const sentences = line.split(/(?<=[.!?…])\s+/).filter((sentence) => !sentence.includes('?'));
  return FINDS.flatMap((find) => sentences.flatMap((sentence) => find(sentence, line))).find(
    (fact) => fact.length <= lettersMax && stillHolds(fact, line),
  );
}
