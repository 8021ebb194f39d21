/**
 * Finds the fact that a line tells, such as a place, a date or a price, with all words that belong to it. A single noun says
 * little beside the caption, and a time without 부터 or 까지 says something else than its line.
 */
import { DETERMINERS, isTitled, TIME } from '#captions/korean-breaks.ts';
import { roleOf, type WordRole } from '#captions/korean-words.ts';
import { DENIED, STOP_WORDS, VAGUE_NOUNS } from '#editing/script/speech-words.ts';
import { bareWord, PARTICLES, splitParticle } from '#shared/particles.ts';
import { maySayFull, pricesIn, statedPrice } from '#shared/scratch/prices.ts';

const HOUR = '(?:\\d{1,2}|열한|열두|[한두세네열]|다섯|여섯|일곱|여덟|아홉)';
const NOUN_ENDINGS = [...PARTICLES, ...'쯤 나 면 던 인 입 예 였'.split(' ')].join('|');
/** 세 시간, 두 시장 and 2시리즈 are no times. */
const CLOCK = `${HOUR} ?시(?: ?\\d{1,2}분| 반)?(?=${NOUN_ENDINGS}|[^\\p{L}]|$)`;
const PART_OF_DAY = '오전|오후|아침|점심|저녁|밤|새벽|낮';
const WEEKDAY = '[월화수목금토일]요일';
const DATE = `(?:\\d{4}년 ?)?\\d{1,2}월(?: ?\\d{1,2}일)?|\\d{4}년|\\d{1,2}일(?=부터|까지| (?:${WEEKDAY}|${PART_OF_DAY}))`;
const DAYS = `평일|주말|(?:(?:첫|첫째|둘째|셋째|넷째|마지막) (?:주 )?)?(?:${WEEKDAY}|주일)`;
const BOUND = '부터|까지|에서(?= [^.,?!]*까지)| (?:이전|이후|전|후|뒤)(?=에|엔|까지|부터|[^\\p{L}]|$)';
const ONE_TIME = `(?:${CLOCK}|${DATE}|${PART_OF_DAY}|${DAYS})쯤?(?:${BOUND})?`;
/** In 매일 서른 잔, 매일 tells no time. */
const ITEM = `(?:(?:매일|매주|격주|매달) )?${ONE_TIME}`;
const WHEN = new RegExp(
  `(?<![\\p{L}\\d])${ITEM}(?:(?:은|는|의|과|와)? ${ITEM}|, ${ITEM}(?!\\S*[은는] ))*`,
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
const HOURS_OF_DATE = new RegExp(`(?<=^\\d+월 \\d+일(?: ${WEEKDAY})?) (?:${PART_OF_DAY}) .*`);
/** What a date says without: its weekday and its year. */
const BESIDE_DATE = new RegExp(`(?<=\\d일) ${WEEKDAY}|\\d{4}년 ?(?=\\d+월 ?\\d+일)`, 'g');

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
const IS_FACT =
  /^(?:에 (?:드려|드립|있|합니다|해요|열[려립]|시작)|만?(?:(?:이에요|예요|입니다|인데|이고|이며|이라|이니까)(?!\p{L})|[,.!]|$))/u;

/** Also finds 만 원, which has no digit, and $1. */
const MONEY = /[\d십백천만] ?원|\$ ?\d/g;
const countOf = (kind: RegExp, text: string) => text.match(kind)?.length ?? 0;

/** A line that tells two of a kind compares them or replaces one by the other, so that neither may stand alone. */
const KINDS = [
  new RegExp(`(?<![\\p{L}\\d])${CLOCK}`, 'gu'),
  /\d월(?: ?\d+일)?|\d일(?! ?(?:간|동안|만에|안에|이내|전|뒤|후))/g,
  /\d{4}년/g,
  PHONE,
  LIMIT,
  MONEY,
];

/** Words that take back what stands before them: 5월 17일이 아니라, 13일까지였는데, 5천 원에서 무료로. */
const TAKES_BACK = /^(?:에서| ?(?:말고|대신)|[이가]? ?아[니닌닙]|(?:이었|였)(?:는데|지만|으나)|이?던)/;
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

/** Words of a line in which something ends or rests on the day that it names. */
const ENDS = /닫|마감|종료|끝[나납]|마[칩쳐]|휴[무관업진강점]|(?<!\p{L})쉬[고는니며어]|쉽니다/u;
/** Words that only tell how something happens: 쉬지 않고, 쉬는 시간 없이, 별도 신청 없이. */
const MANNER = /쉬지 않고|(?:\S+는 )?\S+ ?없이/g;
/** Whether the date would stand for the opposite alone: 1월 1일은 쉬어요, 1월 10일에 마감됩니다. */
function isDayOff(before: string, after: string): boolean {
  // 발인은 1월 3일 오전 8시, 화환은 사양합니다: what follows is about something else.
  const isTold =
    IS_FACT.test(after) && (!after.startsWith(',') || (/\S/.test(before) && /[은는] /.test(after)));
  const told = isTold ? before : after;
  return ENDS.test(told) || DENIED.test(told);
}

/** Returns the fact in several lengths, the best first. `earlier` is what the line says before the sentence. */
type Find = (sentence: string, earlier: string) => readonly string[];

/** A noun with such a particle is what its sentence is about. */
const ABOUT: readonly WordRole[] = ['topic', 'subject'];

/** Returns the words before a fact that name what it is about: 회비 of 회비는 4만 원이고. */
function nameBefore(before: string, after: string, about = ABOUT): string | undefined {
  const words = before
    .trim()
    .split(/[,.!] /)
    .at(-1)!
    .split(' ')
    .map(bareWord);
  const roles = words.map((word, at) => roleOf(word, words[at - 1]));
  // 요가와 필라테스는, 101동부터 104동은: without its first half, the name would be another one.
  const isOfName = (role: WordRole, at: number) =>
    role === 'bare' || role === 'linked' || words[at]!.endsWith('부터');
  const from = roles.slice(0, -1).findLastIndex((role, at) => !isOfName(role, at)) + 1;
  const isNamed = roles.at(-1) === 'bare' || (about.includes(roles.at(-1)!) && IS_FACT.test(after));
  // 케이블카는 왕복 1만 7천 원이에요: without its topic, 왕복 would say little.
  const isOfTopic = roles[from - 1] === 'topic' && from < words.length && IS_FACT.test(after);
  const topic = isOfTopic ? [splitParticle(words[from - 1]!).stem] : [];
  const { stem, particle } = splitParticle(words.at(-1)!);
  const name = [...topic, ...words.slice(from, -1), stem + (/^들(?=.)/.exec(particle)?.[0] ?? '')].join(' ');
  // 지난 in 지난 11월 28일 names nothing.
  const isSure =
    name.length > 1 && isNamed && roles[from - 1] !== 'modifier' && !DETERMINERS.has(words.at(-1)!);
  return isSure && !VAGUE_NOUNS.has(name) && !STOP_WORDS.ko!.has(name) ? name : undefined;
}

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
  if (words.length < 2 || !words.every(isName) || countOf(MONEY, thing!)) return [];
  // 건물 지하 2층 and 두 시간 무료 say little without 주차.
  const name = nameBefore(sentence.slice(0, sentence.lastIndexOf(thing!)), '.');
  return name ? [`${name}: ${thing}`, thing!] : [thing!];
};

/**
 * Verbs that only say that something takes place or can be had, with the place before them: 에 본당에서 드립니다. Behind others,
 * its name and the time alone would say something else, as in 주차장은 5월 3일까지 공사합니다.
 */
const TAKES_PLACE =
  /^\S* (?:[^,.!?]*(?:에서|에게?|로) )?(?:(?:시작|진행|출발|신청|접수|제출|등록|예약|모집|운영|적용|공개|가능)[하합해되됩돼]|합니다|해[요야]|하[시세]|됩니다|돼요|드[려립]|있[어습]|열[려리립어]|엽니다|모[여이입]|만나|받[아습고]|나[와옵]|오[시세]|옵니다|와 |내 주|보내 주|가져[와오]|\S+ 수 있)/;
/** 저희 가게는 names nothing else. In 이번 주는 the noun belongs to the time, in 문을 열어요 to the verb. */
const NOTHING_ELSE = /^(?:(?:저희|우리|제|내|이) |[문주달해날]$)/;
/** In 부부가 됐어요 and 들을 수 있어요, the word before belongs to the verb. */
const IN_VERB = /^(?:[되됩된됐돼]|수$)/;

interface Thing {
  /** Absent when the words don't tell it for sure. */
  name?: string;
  /** What the line says behind it. */
  rest: string;
}

/** Returns the things that a text names, at the places that `isNear` accepts. */
function thingsIn(text: string, isNear: (at: number, roles: readonly WordRole[]) => boolean): Thing[] {
  const words = text.split(' ');
  const roles = words.map((word, at) => roleOf(word, words[at - 1], words[at + 1]));
  return words.flatMap((word, at) => {
    const { stem, particle } = splitParticle(bareWord(word));
    const isThing = [...ABOUT, 'object'].includes(roles[at]!) || particle === '도';
    if (!isThing || !isNear(at, roles) || IN_VERB.test(words[at + 1] ?? '')) return [];
    const from = roles.slice(0, at).lastIndexOf('topic') + 1;
    const name = nameBefore(words.slice(from, at + 1).join(' '), '.', [...ABOUT, 'object']);
    const isTime = roles[at] !== 'object' && TIME.test(stem);
    const isSame = isTime || STOP_WORDS.ko!.has(stem) || NOTHING_ELSE.test(name ?? stem);
    return isSame ? [] : [{ name, rest: ` ${words.slice(at + 1).join(' ')}` }];
  });
}

/** Returns what the clause around a time is about. A topic also holds for later clauses, up to the next topic. */
function thingsAround(before: string, after: string): Thing[] {
  const told = thingsIn(
    before.trim(),
    (at, roles) => at > roles.lastIndexOf('clause') || at === roles.lastIndexOf('topic'),
  ).map(({ name }) => ({ name, rest: after }));
  // 발인은 12월 31일 오전 7시, 장지는 용인입니다.
  if (told.length > 0 && after.startsWith(',')) return told;
  const isInClause = (at: number, roles: readonly WordRole[]) => !roles.slice(0, at).includes('clause');
  return [...told, ...thingsIn(after.replace(/^\S* ?/, ''), isInClause)];
}

/** 막차는 밤 열 시 반이니까. */
const time: Find = (sentence, earlier) => {
  const [found] = [...sentence.matchAll(WHEN)]
    .filter(([words]) => SURE_TIME.test(words))
    .toSorted(([one], [other]) => other.length - one.length);
  if (!found) return [];
  const words = found[0].replace(/(?<=일)[은는의](?= )|,/g, '');
  const forms = [words, words.replace(BESIDE_DATE, '')];
  const [before, after] = [sentence.slice(0, found.index), sentence.slice(found.index + found[0].length)];
  const isNew = HOLDS.test(after) && CHANGES.test(after);
  // With such a particle the time belongs to the verb. In 1월 17일 예배 없이, it belongs to what is left out.
  const isOfVerb = /(?:부터|까지)$/.test(words) || /^에 /.test(after);
  const told = isOfVerb ? after.replace(MANNER, '') : after;
  const near = thingsAround(before, after);
  // 바자회를 엽니다. 5월 17일 오전 10시에 오세요.
  const things = near.length > 0 ? near : thingsIn(earlier, () => true);
  // 예배가 끝나면 주일 오후 1시에, 주말 밤 10시에도: alone, the time would say something else.
  const isPart = /면 /.test(before) || /^에도 /.test(after);
  const isOn = !isPart && !isDayOff(before, told) && TELLS_DAY.test(words);
  const isSure = isOn && things.length === 1 && TAKES_PLACE.test(things[0]!.rest);
  const name = ((isNew || IS_FACT.test(after)) && nameBefore(before, '.')) || (isSure && things[0]!.name);
  // Without its name, the time of a side event would seem to be that of what the film is about.
  const standsAlone = isOn && things.length === 0;
  const named = [...forms, words.replace(HOURS_OF_DATE, '')].map((form) => `${name}: ${form}`);
  return [...(name ? named : []), ...(standsAlone ? forms : [])];
};

/** 회비는 4만 5천 원. Without its name a price would say nothing, and with a condition it says something else. */
const namedPrice: Find = (sentence) => {
  const [price] = pricesIn(sentence);
  if (!price || maySayFull(sentence, price) || DENIED.test(sentence)) return [];
  const { start, end } = statedPrice(sentence, price);
  const before = sentence.slice(0, start);
  const name = !/면(?: |$)/.test(before) && nameBefore(before, sentence.slice(end));
  return name ? [`${name}: ${sentence.slice(start, end)}`] : [];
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
  (sentence) =>
    FOR_ALL.exec(sentence)
      ?.slice(1, 2)
      .map((limit) => `${limit} 누구나`) ?? [],
  namedPrice,
];

/** Returns undefined when the line tells no fact that surely stands alone. */
export function factIn(line: string, lettersMax: number): string | undefined {
  const sentences = line.split(/(?<=[.!?…])\s+/).filter((sentence) => !sentence.includes('?'));
  const earlier = sentences.map((_, at) => sentences.slice(0, at).join(' '));
  return FINDS.flatMap((find) => sentences.flatMap((sentence, at) => find(sentence, earlier[at]!))).find(
    (fact) => fact.length <= lettersMax && stillHolds(fact, line),
  );
}
