/**
 * Rates how well a Korean text reads when it breaks between two words. Lines, captions and titles all use these rules.
 * A reader stumbles where a break parts words that are said in one breath, so the cost of a break depends on how closely
 * the two words around it belong together.
 */
import { COUNTERS } from '#shared/amounts.ts';
import { isShortened } from '#shared/letters.ts';
import { PARTICLES } from '#shared/particles.ts';
import { CONVERB, OPENING_WORD, PLAIN_ADVERB, roleOf, type WordRole } from './korean-words.ts';

const BOUND_NOUN =
  /^((수|것|건|걸|게|날|때|데|줄|바|자|뿐|만큼|듯|채|리)[은는이가을를도만]?|거(랑|[나도만]|보다)?)[.,!?…]*$/;
/** Bound nouns that also belong to the word after them, as in "할 수 있다". */
const TIED_NOUN = /^(수|줄|바|만큼|듯|채|리)[은는이가을를도만]?[.,!?…]*$/;
export const DETERMINERS = new Set(
  '어떤 모든 무슨 온갖 여러 다른 아무 이번 지난 다음 우리 저희 첫째 둘째 셋째 넷째'.split(' '),
);
/** Words of one syllable, such as "새", "그", "안" and "더". Nearly all of them belong to the next word. */
const ONE_SYLLABLE = /^[가-힣]$/;

/** Endings of "의" and of many verbs that describe the next noun. */
const ATTRIBUTIVE = /(의|하는|되는|있는|없는|드리는)$/;
/**
 * Matches the final ㄴ or ㄹ of other verbs that describe the next noun ("드린", "쉴"), in decomposed Hangul. The particles
 * 은, 는, 을 and 를 end in the same letters, but have another vowel.
 */
const ATTRIBUTIVE_END = /[^\u1173][\u11ab\u11af]$/;

/**
 * Whether the word probably describes the next noun. Some nouns and adverbs have the same endings, and so do amounts. 면 means
 * "if".
 */
export function isAttributive(word: string): boolean {
  return ATTRIBUTIVE.test(word) || (ATTRIBUTIVE_END.test(word.normalize('NFD')) && !/면$|\d|^원$/.test(word));
}

/** The first part of an amount, date or time: "3만 9,000원", "3분의 1", "9월 3일", "1시간 40분", "오후 2시". */
const NUMBER_PART =
  /(\d[십백천만억조]+|\d분의|\d년|\d월|\d시간?|오전|오후|새벽|아침|점심|저녁|밤|낮|약|총|최대|최소)$/;

/** Matches numbers in digits and in words: 열두, 스물다섯, 두세, 삼십, 이백만. */
const NUMERAL =
  /^(?=.)(\d.*|(?=..)([이삼사오육칠팔구]?[십백천만억])+((?<=십)[일이삼사오육칠팔구])?|석|넉|몇|반|한두|두세|두어|서너|너덧|대여섯|예닐곱|스무|수십|수백|(열|스물|서른|마흔|쉰|예순|일흔|여든|아흔)?(한|두|세|네|다섯|여섯|일곱|여덟|아홉)?)$/;
/** A number with its unit. Words such as "뒤에" or "이상" belong to it: "12주 뒤에", "3년 차", "3만 원 이상". */
const COUNTED = /\d[가-힣a-z%]{0,3}$/i;
const BEHIND_COUNT =
  /^(뒤|후|전|중|차|동안|안|이내|정도|이상|이하|미만|넘게|만|된|넘은|지난)(에는?|에서|부터|까지|의|이면|은|는)?[.,!?…]*$/;

/** Whether the word is a number without its unit: "세", "12", "5만". */
const isNumber = (word: string) => NUMERAL.test(word) && !/\d[^\d,십백천만억조]/.test(word);

/** Whether the word is the unit of the number before it: "한 번", "5만 원". */
const isUnit = (word: string, before: string) => ONE_SYLLABLE.test(word) && isNumber(before);

const isCounted = (word: string, before: string) =>
  (COUNTED.test(word) && (/쯤$/.test(word) || roleOf(word) === 'bare')) ||
  (isNumber(before) && roleOf(word, before) === 'bare');

/**
 * The spaces at which text may break. An amount such as "1만 9,900원" counts as one word, because it would look like two
 * amounts if it were broken.
 */
export const WORD_GAP = /(?<!\d[십백천만억조]+) | (?![\d원])/;

/** The time that an amount is for: "월 29,900원", "주 3회". */
const PERIOD = /^[월연주일]$/;

/**
 * Whether two words are said as one: a bound noun belongs to the word before it, and a number to what it counts, as in
 * "나가는 건", "여덟 시" and "떨어질까 봐". After a noun with a particle or a finished clause, a bound noun is another word, as
 * 줄 in "점심마다 줄 서는".
 */
const isOneThing = (before: string, tail: string, head: string) =>
  (BOUND_NOUN.test(head) && !['case', 'clause'].includes(roleOf(tail, before))) ||
  (/^[가-힣]+$/.test(tail) && NUMERAL.test(tail)) ||
  (PERIOD.test(tail) && /^\d/.test(head)) ||
  (/까$/.test(tail) && /^봐/.test(head));

/** Whether the second word tells where the first one's place is: "학교 앞", "골목 끝". */
const isPlaceOf = (noun: string, place: string) =>
  /^[앞뒤옆끝](?:에서?|[은으]로|까지)?$/.test(place) && noun.length > 1 && roleOf(noun) === 'bare';

/**
 * Whether a break strands a word: a bound noun belongs to the word before it, a determiner to the one after it. "다음"
 * is either: "헹군 다음", "다음 주".
 */
export function isBadKoreanBreak(firstLine: string, secondLine: string): boolean {
  const [before = '', tail = ''] = ` ${firstLine.trim()}`.split(' ').slice(-2);
  const head = secondLine.trim().split(' ')[0]!;
  if (tail === '다음' && isAttributive(before) && !BOUND_NOUN.test(head)) return false;
  return (
    isOneThing(before, tail, head) ||
    TIED_NOUN.test(tail) ||
    isPlaceOf(tail, head) ||
    (ONE_SYLLABLE.test(tail) &&
      !BOUND_NOUN.test(tail) &&
      !isPlaceOf(before, tail) &&
      !isUnit(tail, before) &&
      !(COUNTED.test(before) && BEHIND_COUNT.test(tail)) &&
      roleOf(tail, before) === 'bare') ||
    DETERMINERS.has(tail) ||
    // 지다 and 뜨다 never follow the verb 해 as words of their own, so 해 is the sun: "해 지기 전".
    (tail === '해' && /^[지질졌뜨뜰떴]/.test(head)) ||
    (head === '다음' && isAttributive(tail)) ||
    // A person: "무릎 약하신 분도".
    (/^분들?(께서?)?[은는이가을를도만의]?$/.test(head) && roleOf(tail, before) === 'modifier') ||
    // A date parts best behind its year.
    (NUMBER_PART.test(tail) && /^[\d원]/.test(head) && !(/\d년$/.test(tail) && /^\d+월/.test(head))) ||
    (isCounted(tail, before) && BEHIND_COUNT.test(head))
  );
}

const CLAUSE_END = /[,.!?…]$/;

/** Verbs that complete the verb before them: "알려 드릴게요", "먹지 않아요", "하고 나면". */
const AUXILIARY =
  /^([주보두놓가오나][거고기는니던려며면서세셔셨시신실십자지]|[줍봅둡갑옵]니|[줄볼둘갈올][게까래]|[줘줬봐봤둬뒀놔갔왔났있않못]|달라|드[려릴립]|버[려렸리릴립]|(드린|버린|[준줄본볼둔둘간갈온올난날])$)/;
/** Verbs that say little without the word before them: "물병만 해요", "안 사셔도 돼요", "될까 싶었는데". */
const LIGHT_VERB =
  /^([하되][거고기는니던려며면서세셔셨시신실십자지]|해[도서야요]|[했합돼됐됩될싶]|[한된]다|할[게까지]|[해할된]$)/;
/** Whether the second word begins a clause of its own, although it is a light verb: "눈 뜨면 / 할 일이". */
const opensClause = (tail: string, head: string) =>
  /(니까|서|데도?|지만)$/.test(tail) || (head === '할' && /면$/.test(tail));
/** Verbs that serve as particles: "가격에 따라", "여행을 위한", "이름을 위하여", "친구와 함께". */
const AS_PARTICLE = /^(따[라른]|[대관위통의인]한|[대관위통의인비](해|하여)|같[이은])/;
/** "것" in other forms, and "때문". Both need the word before them. */
const BOUND_FORM = /^(거[예야죠라든는]|겁니|것|때문)/;
/** Short words that show that a verb is meant, and 주시기 in "챙겨 주시기 바랍니다", which ends like a noun. */
const VERBAL = /^([안못잘더덜꼭]|[주보하되두놓내가오](지|시기[를만]?)|버리지)$/;

/** Verbs of one syllable that describe the next noun, such as "딴" and "쓸", in decomposed Hangul. */
const SHORT_MODIFIER = /[\u11ab\u11af]$/;

/** A numbered part of a book, a law or a contract. It belongs to the name before it, whatever that name ends like. */
const NUMBERED_PART = /^\d+([-~–]\d+)?(장|절|편|쪽|조|항)/;
/** "4절에서 7절" is one range. */
const RANGE_START = /\d(장|절|편|쪽|조|항)(에서|부터)$/;
/** A unit that is written apart from its number: "30 cm", "25 명", "12만 송이". */
const isUnitOf = (number: string, unit: string) =>
  /^\P{L}*\d[십백천만억조]*$/u.test(number) && /^([a-z%\p{Sc}]|[가-힣])/iu.test(unit);
/** A person's full name, by the most frequent family names, and the words that follow one. */
const FULL_NAME =
  /^[김이박최정강조윤장임한오서신권황안송전홍유고문양손배백허남심노하곽성차주우구민나진지엄채원천방공현][가-힣]{2}$/;
const PERSON_TITLE = /^([가-힣]{1,4}님|씨|군|양|형제|자매|성도|청년|집사|권사|장로|목사|선생)/;
/** Titles that follow every name, written apart from it: 하늘 님께, 민지 씨가. */
const TITLE_ALONE = new RegExp(`^[님씨](?:께서?|${PARTICLES.join('|')})?(?![가-힣])`);
/** Whether the second word is the title of the person whom the first one names: 박요한 형제. */
export const isTitled = (name: string, title: string) =>
  (name !== '' && TITLE_ALONE.test(title)) || (FULL_NAME.test(name) && PERSON_TITLE.test(title));
/** Two parts of a web address that is longer than a line. */
const isInAddress = (tail: string, head: string) =>
  /[a-z\d][./:@?=&_-]+$/i.test(tail) && /^[a-z\d]/.test(head);

/** Words for a time. Those that aren't followed by a more exact time can stand alone. */
export const TIME =
  /^(오늘|어제|내일|모레|지금|요즘|올해|작년|내년|오전|오후|새벽|아침|점심|저녁|밤|낮|주말)$/;
const MORE_EXACT = /^(오늘|오전|오후|새벽|아침|점심|저녁|밤|낮|[월화수목금토일]요일|\d)/;
/** A day and its weekday are one thing, the hour is another: "16일 토요일 / 오후 5시까지". */
const WEEKDAY = /^([월화수목금토일]요일|주일)/;
/** In "수요일 저녁반", 저녁 begins another noun. */
const HOUR = new RegExp(`^(?:(?:오전|오후|새벽|아침|점심|저녁|밤|낮)(?:${PARTICLES.join('|')})?$|\\d+시)`);
/** "하루에", "3kg에" and "한 달에": the number that follows belongs to them. */
const RATE = /(\d[가-힣a-z]*|하루|[달년주해]|시간)에$/i;

/** The cost of a break at the end of a clause, the best place for one. */
export const BEST_BREAK = -3;
/** A break of this cost or more parts words that are one thing. */
export const TORN = 5;
/** A break of this cost or more parts a verb, a number or a name: "빌려 / 준 돈". */
export const SPLIT = 8;
/** The cost of a break that leaves a word without the one that it can't stand without. */
const STRANDED = 10;
/** The cost of a break inside what is said as one word. Even a very short caption reads better. */
const INSIDE = 20;

/** The cost of a break after a word, unless the next word belongs to it for another reason. */
const COSTS: Readonly<Record<WordRole, number>> = {
  clause: BEST_BREAK,
  topic: -1,
  adverb: 0,
  subject: 0,
  object: 0,
  case: 0,
  linked: 4,
  modifier: 7,
  bare: 7,
};
/** The costs that differ when the next word is a verb. */
const COSTS_BEFORE_VERB: Readonly<Record<WordRole, number>> = {
  ...COSTS,
  topic: 2,
  case: 3,
  adverb: 4,
  subject: 4,
  object: 4,
};

/** Whether the second word continues a list of amounts: "1일, 3일". */
function isSameUnit(tail: string, head: string): boolean {
  const unit = /^\d+([가-힣]+),$/.exec(tail)?.[1];
  return unit !== undefined && /^\d/.test(head) && head.replace(/^\d+/, '').startsWith(unit);
}

interface Gap {
  tail: string;
  head: string;
  role: WordRole;
  next: WordRole;
}

function costOfGap({ tail, head, role, next }: Gap): number {
  const isNoun = role === 'case' || role === 'subject' || role === 'object' || role === 'topic';
  const isVerb =
    ['clause', 'adverb', 'modifier'].includes(next) ||
    VERBAL.test(head) ||
    (head.length === 1 && SHORT_MODIFIER.test(head.normalize('NFD')) && !NUMERAL.test(head));
  if (isUnitOf(tail, head)) return STRANDED;
  if (OPENING_WORD.test(tail)) return 4;
  // A determiner begins another noun: "39,000원 / 이번 주만".
  if (role === 'bare' && next === 'bare' && DETERMINERS.has(head)) return 4;
  // "2만 원대 캠핑 의자": a price describes the whole thing.
  if (/\d.*원(?:대|짜리)$/.test(tail)) return 4;
  // Breaks between words of another language cost nothing.
  if (role === 'bare' && !/[가-힣]/.test(tail) && !/^\P{L}*[A-Z\d가-힣]/u.test(head)) return 0;
  if (isTitled(tail, head) && !TIME.test(tail.slice(0, -1))) return STRANDED;
  if (NUMBERED_PART.test(head) && role !== 'topic') return RANGE_START.test(tail) ? INSIDE : STRANDED;
  // An amount belongs to what it is about: "예금 2.8%".
  if (role === 'bare' && /^\d/.test(head) && !/\d/.test(tail)) return STRANDED;
  if (BOUND_FORM.test(head) || (/[A-Za-z]\.?$/.test(tail) && /^[A-Z\d]/.test(head))) return 8;
  if (isVerb && LIGHT_VERB.test(head) && !(role === 'clause' && opensClause(tail, head))) {
    // "하려고 하다" can be parted where nothing better is near.
    if (/려고$/.test(tail)) return TORN;
    if (!isNoun || /기[도만로]$/.test(tail)) return 8;
    if (role === 'object') return TORN;
  }
  if (isVerb && !isNoun && AUXILIARY.test(head) && (/[고지게]$/.test(tail) || CONVERB.test(tail))) return 8;
  // "쪼그려 앉아" and "썰어 넣고" are one movement.
  if (isVerb && role === 'clause' && CONVERB.test(tail) && !AS_PARTICLE.test(tail)) return TORN;
  // "하면 안 되는" forbids, "하면 / 안 되는" would do the opposite for a moment.
  if (/면$/.test(tail) && head === '안') return 8;
  if (isNoun && (AS_PARTICLE.test(head) || (head === '함께' && /([와과랑]|하고)$/.test(tail)))) return 7;
  if (/[이가]$/.test(tail) && /^(아[니닌닙]|되(?!게)|[된될됐됩돼])/.test(head)) return 7;
  if (/(부터|에서)$/.test(tail) && /(까지|로$)/.test(head)) return TORN;
  if (role === 'linked' && /^\d/.test(tail) && /^\d/.test(head)) return COSTS.bare;
  if (isNoun && role !== 'topic' && NUMERAL.test(head)) return RATE.test(tail) ? 6 : 3;
  // The noun that is described comes later: "저축하는 가장 쉬운 방법".
  if (role === 'modifier' && (next === 'modifier' || next === 'bare') && !CLAUSE_END.test(head)) return 4;
  if (TIME.test(tail) && !MORE_EXACT.test(head)) return 3;
  if (WEEKDAY.test(tail) && role === 'bare' && HOUR.test(head)) return 3;
  if (isVerb && PLAIN_ADVERB.test(tail)) return COSTS_BEFORE_VERB.adverb;
  return (isVerb ? COSTS_BEFORE_VERB : COSTS)[role];
}

/**
 * Whether a word and the next one describe the same noun, as in "크고 작은 책방". A verb with an object or an adverb of its
 * own ends a clause instead: "밥을 먹고 / 남은 음식을".
 */
const isPairOfModifiers = (words: readonly string[], roles: readonly WordRole[], at: number) =>
  /고$/.test(words[at - 1]!) &&
  roles[at - 1] === 'clause' &&
  roles[at] === 'modifier' &&
  (at === 1 || roles[at - 2] === 'topic' || isAttributive(words[at - 2]!));

/** "운전만 한 여행" and "주먹만 한 귤": after 만, 한 is a verb, unless it counts something. */
const isDone = (words: readonly string[], at: number) =>
  words[at] === '한' &&
  /.만$/.test(words[at - 1] ?? '') &&
  !new RegExp(`^(?:${COUNTERS}|사람|가지|곳|끼|입|표)`).test(words[at + 1] ?? '번');

/** Years, times and prices tell something about the verb: "오늘은 7시 / 강당에서 만나요", "두 번 / 시험을 봤어요". */
const OF_VERB = /(?:[\d시분초일월년주달번회원]|시간)$/;
const NOUNS: readonly WordRole[] = ['bare', 'linked', 'topic', 'subject', 'object', 'case'];

/**
 * Whether a word is what the number before it counts or names: "세 가지 재료", "강남역 5번 출구". In "수건 두 장 가격", the number
 * counts what stands before it.
 */
function isNumbered(words: readonly string[], roles: readonly WordRole[], at: number): boolean {
  const [tail, before = ''] = [words[at - 1]!, words[at - 2]];
  if (!NOUNS.includes(roles[at]!) || !/^\p{L}{2}/u.test(words[at]!)) return false;
  if (/^\d+번$/.test(tail)) return !RATE.test(before) && before !== '하루';
  const isOfNounBefore = roles[at - (/\d/.test(tail) ? 2 : 3)] === 'bare';
  // In "2026 여름 수련회", the number isn't one of a count.
  const isCount = isCounted(tail, /\d/.test(before) ? '' : before);
  return isCount && !OF_VERB.test(tail) && !isOfNounBefore;
}

/**
 * Before a verb that describes a noun, 안 can be the inside of the noun before it, as in "골목 안 작은 카페", or deny the verb, as
 * in "설탕 안 넣은 빵". Either way it can't begin a line, which would then say "no small café".
 */
const mayBeInside = (words: readonly string[], roles: readonly WordRole[], at: number) =>
  words[at] === '안' &&
  roles[at - 1] === 'bare' &&
  roles[at + 1] === 'modifier' &&
  !TIME.test(words[at - 1]!);

/** Whether 안 denies the verb after it: "이 3가지 안 보면". In "3일 안에" and "3일 안 도착", it tells how long something lasts. */
const isDenied = (words: readonly string[], roles: readonly WordRole[], at: number) =>
  words[at] === '안' && COUNTED.test(words[at - 1] ?? '') && /clause|modifier/.test(roles[at + 1] ?? '');

/** Whether a quotation that began before this word goes on with it. */
const isInQuotes = (words: readonly string[], at: number) =>
  (words
    .slice(0, at)
    .join('')
    .match(/["“”‘’「」『』]/g)?.length ?? 0) %
    2 ===
  1;

/** The cost of a break before each word, from `BEST_BREAK` to `INSIDE`. */
export function breakCosts(words: readonly string[]): number[] {
  const roles = words.map((word, at) =>
    isAttributive(word) && BOUND_NOUN.test(words[at + 1] ?? '')
      ? 'modifier'
      : roleOf(word, words[at - 1], words[at + 1]),
  );
  return words.map((head, at) => {
    const tail = words[at - 1];
    if (tail === undefined) return 0;
    if (isDone(words, at - 1)) return 0;
    if (isDenied(words, roles, at)) return COSTS_BEFORE_VERB.object;
    if (isDenied(words, roles, at - 1)) return STRANDED;
    if (isInAddress(tail, head)) return STRANDED;
    if (mayBeInside(words, roles, at)) return SPLIT;
    if (CLAUSE_END.test(tail) && !isShortened(tail, head)) return isSameUnit(tail, head) ? 7 : BEST_BREAK;
    const before = words[at - 2] ?? '';
    if (isBadKoreanBreak(`${before} ${tail}`, head))
      return isOneThing(before, tail, head) ? INSIDE : STRANDED;
    if (isInQuotes(words, at) && roles[at - 1] === 'bare') return STRANDED;
    if (isPairOfModifiers(words, roles, at)) return COSTS.modifier;
    const [role, next] = [roles[at - 1]!, roles[at]!];
    // One syllable is no clause of its own: "세 번만 접으면 끝."
    if (
      role === 'clause' &&
      /^[가-힣][.!?…]*$/.test(head) &&
      (CLAUSE_END.test(head) || at === words.length - 1)
    )
      return STRANDED;
    // "마른 수건 두 장": a number follows the noun that is described.
    if (role === 'modifier' && next === 'bare' && NUMERAL.test(words[at + 1] ?? '')) return COSTS.modifier;
    if (isNumbered(words, roles, at)) return STRANDED;
    const cost = costOfGap({ tail, head, role, next });
    // Whether the break would separate the first or the last word of a clause from the rest.
    const isStray =
      (at > 1 && (CLAUSE_END.test(words[at - 2]!) || roles[at - 2] === 'clause')) ||
      (at < words.length - 1 && CLAUSE_END.test(head));
    return isStray && cost > BEST_BREAK ? Math.max(cost, 4) : cost;
  });
}

/** Whether a break would part words that are one thing. */
export function isTorn(firstLine: string, secondLine: string): boolean {
  const first = firstLine.trim().split(' ');
  return breakCosts([...first, ...secondLine.trim().split(' ')])[first.length]! >= TORN;
}

const NO_BREAK_SPACE = '\u00a0';

/** Divides a text at the spaces where a line may end. What is said as one word, such as "여덟 시", stays whole. */
export function breakableParts(text: string): string[] {
  const words = text.split(WORD_GAP).filter(Boolean);
  const costs = breakCosts(words);
  const parts: string[] = [];
  for (const [at, word] of words.entries()) {
    if (costs[at]! < INSIDE) parts.push(word);
    else parts[parts.length - 1] += ` ${word}`;
  }
  return parts;
}

/** The text for the page, whose lines are broken by the browser. */
export const withTiedWords = (text: string): string =>
  text
    .split('\n')
    .map((line) =>
      breakableParts(line)
        .map((part) => part.replaceAll(' ', NO_BREAK_SPACE))
        .join(' '),
    )
    .join('\n');
