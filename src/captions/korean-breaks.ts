/**
 * Rates how well a Korean text reads when it breaks between two words. Lines, captions and titles all use these rules.
 */

const BOUND_NOUN = /^(수|것|건|걸|게|날|때|데|줄|바|뿐|만큼|듯|채|리)[은는이가을를도만]?[.,!?…]*$/;
/** Bound nouns that also belong to the word after them, as in "할 수 있다". */
const TIED_NOUN = /^(수|줄|바|만큼|듯|채|리)[은는이가을를도만]?[.,!?…]*$/;
const DETERMINERS = new Set(
  '어떤 모든 무슨 온갖 여러 다른 아무 이번 지난 다음 첫째 둘째 셋째 넷째'.split(' '),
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

/** Whether the word probably describes the next noun. Some nouns and adverbs have the same endings. */
export function isAttributive(word: string): boolean {
  return ATTRIBUTIVE.test(word) || ATTRIBUTIVE_END.test(word.normalize('NFD'));
}

/** The first part of an amount, date or time: "3만 9,000원", "3분의 1", "9월 3일", "오후 2시". */
const NUMBER_PART = /(\d[만억조천]|\d분의|\d년|\d월|\d시|오전|오후|새벽|약|총|최대|최소)$/;

/** A number with its unit. Words such as "뒤에" or "이상" belong to it: "12주 뒤에", "3만 원 이상". */
const COUNTED = /\d[가-힣a-z%]{0,3}$/i;
const BEHIND_COUNT =
  /^(뒤|후|전|동안|안|이내|정도|이상|이하|미만|넘게|만에|된|넘은|지난)(에는?|부터|까지|의|이면|은|는)?[.,!?…]*$/;

/**
 * The spaces at which text may break. An amount such as "1만 9,900원" counts as one word, because it would look like two
 * amounts if it were broken.
 */
export const WORD_GAP = /(?<!\d[만억조천]) | (?![\d원])/;

/**
 * Whether a break strands a word: a bound noun belongs to the word before it, a determiner to the one after it. "다음"
 * is either: "헹군 다음", "다음 주".
 */
export function isBadKoreanBreak(firstLine: string, secondLine: string): boolean {
  const [before = '', tail = ''] = ` ${firstLine.trim()}`.split(' ').slice(-2);
  const head = secondLine.trim().split(' ')[0]!;
  if (tail === '다음' && isAttributive(before)) return false;
  return (
    BOUND_NOUN.test(head) ||
    TIED_NOUN.test(tail) ||
    (ONE_SYLLABLE.test(tail) && !BOUND_NOUN.test(tail)) ||
    DETERMINERS.has(tail) ||
    (head === '다음' && isAttributive(tail)) ||
    (NUMBER_PART.test(tail) && /^[\d원]/.test(head)) ||
    (/\d$/.test(tail) && /^원([은이을에으대짜부쯤]|[^가-힣]|$)/.test(head)) ||
    (COUNTED.test(tail) && BEHIND_COUNT.test(head))
  );
}

const CLAUSE_END = /[,.!?…]$/;
/** A verb that connects to the next clause, such as "좋아서" or "먹으면". */
const CONNECTIVE = /[가-힣](서|고|면|며|니까|[는은인한]데|지만|도록|자마자|다가|거나)$/;
/** Auxiliary verbs that belong to the verb before them: "알려 드릴게요", "확인해야 하는", "먹지 않아요". */
const CARRYING =
  /^(주[는세셨]|줘|준|줄|드[리려릴립]|보[세는고]|봐|봤|볼|본|있|버[리려렸]|하[는세고면]|해|합|한|되|돼|됩|않|못|싶)/;
const CARRIED = /(야|고|지|게|[가-힣]*[아어여려해워와켜쳐져])$/;

/** Whether a break would separate the first or the last word of a clause from the rest of the clause. */
const isStray = (words: readonly string[], at: number) =>
  !CLAUSE_END.test(words[at - 1]!) &&
  ((at > 1 && CLAUSE_END.test(words[at - 2]!)) || (at < words.length - 1 && CLAUSE_END.test(words[at]!)));

/**
 * The last syllables of particles, verbs and adverbs. A word with another ending usually belongs to the next word: "소비
 * 전력", "아빠 도시락", "케이스 없이". Some nouns have the same endings.
 */
const ENDED =
  /[은는이가을를에서로도만의와과랑고며면니데게히지요다까죠네나든록려러자야께터럼큼쯤뿐들때날뒤후전간안라어아여해워와려음씩]$/;
/** Words inside a date, as in "9월 3일 오후 6시" or "4월 첫째 주". */
const DATE_PART = /\d[월일]$|요일$/;
const MORE_OF_DATE = /^(오전|오후|새벽|아침|점심|낮|저녁|밤|첫째|둘째|셋째|넷째|마지막|초|중순|말)/;
const NAME_PART = /[A-Za-z]$/;

const isLeaning = (tail: string, head: string) =>
  (DATE_PART.test(tail) && MORE_OF_DATE.test(head)) ||
  (NAME_PART.test(tail) && /^[A-Z\d가-힣]/.test(head)) ||
  (/[가-힣]$/.test(tail) && !ENDED.test(tail) && !isAttributive(tail));

/** Whether a break would part words that are one thing. */
export const isTorn = (firstLine: string, secondLine: string) =>
  isBadKoreanBreak(firstLine, secondLine) || isLeaning(firstLine.split(' ').at(-1)!, secondLine);

const VERB = /[가-힣](요|다|죠|까|네|면|서|고|며|니까|는데|지만|도록|니|는|은)[.,!?…]*$/;
const NEAR_VERB = /[가-힣][이가을를]$/;

const PRICE = /^\d[\d,.]*[만천]?원/;
const PARTICLE = /[은는이가을를에서로도만의와과]$/;

/** Whether the second word gives a number for the first: "냉면 9,000원", "하루 8시간". */
const isCountOf = (tail: string, head: string) =>
  /^\d/.test(head) && !CONNECTIVE.test(tail) && (PRICE.test(head) || !PARTICLE.test(tail));

/** Whether a text reads well on two lines. If not, it should be shown in two parts. */
export function readsOnTwoLines([first = '', second]: readonly string[]): boolean {
  if (second === undefined) return true;
  const words = first.split(' ');
  return !isBadKoreanBreak(first, second) && !isStray([...words, ''], words.length);
}

/** The cost of a break at the end of a clause, the best place for one. */
export const BEST_BREAK = -3;

/** The cost of a break before `words[at]`. A cost of 1 equals one caption character of difference between the lines. */
export function breakCost(words: readonly string[], at: number): number {
  const [tail, head] = [words[at - 1]!, words[at]!];
  if (CLAUSE_END.test(tail)) return BEST_BREAK;
  if (isBadKoreanBreak(words.slice(Math.max(0, at - 2), at).join(' '), head)) return 10;
  if (isStray(words, at) || isCountOf(tail, head) || (CARRIED.test(tail) && CARRYING.test(head))) return 4;
  if (isLeaning(tail, head)) return 4;
  if (isAttributive(tail) || (NEAR_VERB.test(tail) && VERB.test(head))) return 2;
  return CONNECTIVE.test(tail) ? BEST_BREAK : 0;
}
