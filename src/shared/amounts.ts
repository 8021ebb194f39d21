/**
 * Reads numbers as people write them: 1만 9,900, 3억 5천만, 120대, 2시간 30분 and 3~5일. Prices, charts and counting cards all use
 * this reader.
 */
import { roundTo } from './numbers.ts';

interface Amount {
  value: number;
  /** Offsets in the text. `end` lies behind the last digit or 만. */
  start: number;
  end: number;
}

/** Korean units that close a group of four digits, and those inside a group. */
const GROUP_UNITS: Readonly<Record<string, number>> = { 경: 1e16, 조: 1e12, 억: 1e8, 만: 1e4, 万: 1e4 };
const INNER_UNITS: Readonly<Record<string, number>> = { 천: 1000, 백: 100, 십: 10, 千: 1000 };
const SMALLEST_GROUP = 1e4;

/** Numerals that stand before what they count: 세 가지, 스무 명. */
export const NATIVE_NUMERALS: Readonly<Record<string, number>> = {
  ...{ 한: 1, 두: 2, 세: 3, 네: 4, 다섯: 5, 여섯: 6, 일곱: 7, 여덟: 8, 아홉: 9 },
  ...{ 열: 10, 스무: 20, 스물: 20, 서른: 30, 마흔: 40, 쉰: 50, 예순: 60, 일흔: 70, 여든: 80, 아흔: 90 },
};
/** Words that count things, in a pattern. */
export const COUNTERS =
  '큰술|작은술|숟갈|스푼|개월|개|명|인분|인|분|잔|병|컵|캔|팩|통|봉지|봉|박스|상자|세트|장|권|켤레|벌|대|마리|송이|다발|판|조각|줄|접시|그릇|근|포기|달|주|해|시간|번|회';
/** Without a space or a counter behind them, they begin other words: 한국, 세일, 네이버. */
const NATIVE_NUMBER = new RegExp(
  `(?<![가-힣])(?:${Object.keys(NATIVE_NUMERALS).join('|')})+(?= [가-힣]|시|가지|${COUNTERS})`,
  'g',
);
const NATIVE_PARTS = new RegExp(Object.keys(NATIVE_NUMERALS).join('|'), 'g');

/** Writes these numerals in digits: 세 가지 is 3 가지, 열두 명 is 12 명. */
export const withDigits = (text: string): string =>
  text.replace(
    NATIVE_NUMBER,
    (word) => `${word.match(NATIVE_PARTS)!.reduce((sum, part) => sum + NATIVE_NUMERALS[part]!, 0)}`,
  );

/**
 * Matches one number with its units: 9,900 or 1.5만 or 2천만. The syllables 조 and 경 also begin other words, as in 2조각.
 */
const TERM =
  /(\d+(?:,\d+)*(?:\.\d+)?)(?: ?([천백십千]))?(?: ?([억만万]|[조경](?=[^\p{L}]|$|원|달러|엔|위안|유로)))?/uy;

/** Reads the amount that begins at a digit. Another number belongs to it when it is smaller than the unit before it. */
export function amountAt(text: string, start: number): Amount {
  let [closed, open, end, next] = [0, 0, start, start];
  let [room, groupRoom] = [Infinity, Infinity];
  for (;;) {
    TERM.lastIndex = next;
    const [term, digits = '', inner = '', group = ''] = TERM.exec(text) ?? [];
    const part = Number(digits.replaceAll(',', '')) * (INNER_UNITS[inner] ?? 1);
    const unit = GROUP_UNITS[group];
    if (!term || part >= room || (unit && unit >= groupRoom)) break;

    open += part;
    end = next + term.length;
    if (unit) [closed, open, groupRoom] = [closed + open * unit, 0, unit];
    if (!unit && !inner) break;
    room = unit ?? INNER_UNITS[inner]!;
    next = text[end] === ' ' ? end + 1 : end;
  }
  // People leave out the last unit: 3억 5천 is 3억 5천만.
  const isShort = open > 0 && groupRoom < Infinity && groupRoom > SMALLEST_GROUP;
  const value = closed + (isShort ? (open * groupRoom) / SMALLEST_GROUP : open);
  return { value: roundTo(value, 2), start, end };
}

/** Calls `read` at each digit that isn't part of the result before it. */
export function readEach<Found extends { start: number; end: number }>(
  text: string,
  read: (text: string, start: number) => Found,
): Found[] {
  const found: Found[] = [];
  const digit = /\d/g;
  for (let next = digit.exec(text); next; next = digit.exec(text)) {
    const one = read(text, next.index);
    found.push(one);
    digit.lastIndex = Math.max(one.end, next.index + 1);
  }
  return found;
}

/** An amount with the unit of what it counts. */
export interface Quantity extends Amount {
  /** Empty for a number alone. */
  unit: string;
}

/** Units of one kind and their sizes. Only these can be added and compared: 1시간 30분, 800m and 1.2km. */
const SCALES: readonly Readonly<Record<string, number>>[] = [
  { '': 1, k: 1000, K: 1000, M: 1e6, B: 1e9 },
  { 초: 1, 분: 60, 시간: 3600, 일: 86_400, 주: 604_800, 개월: 2_592_000, 달: 2_592_000, 년: 31_536_000 },
  { mm: 1, cm: 10, m: 1000, km: 1e6 },
  { mg: 1, g: 1000, kg: 1e6, 톤: 1e9, t: 1e9 },
  { ml: 1, l: 1000 },
  { kb: 1, mb: 1e3, gb: 1e6, tb: 1e9 },
];

/** Returns how many of the second unit the first one is, or null when they aren't of one kind. */
function ratioOf(unit: string, other: string): number | null {
  for (const sizes of SCALES) {
    const [one, two] = [unit, other].map((name) => sizes[name] ?? sizes[name.toLowerCase()]);
    if (one && two) return one / two;
  }
  return null;
}

/** Returns the value in another unit. Units of different kinds are compared by their numbers alone. */
export const valueIn = ({ value, unit }: Quantity, other: string): number =>
  value * (ratioOf(unit, other) ?? 1);

/** Any letters and signs directly behind a number are its unit. */
const JOINED_UNIT = /^(?:[^\s\d.,:;!?~∼〜–()+/-]|\/(?=\p{L}))+/u;
/** After a space, only a counter or a measure is a unit: 80 명, 1.5 kg, 13.2 %. Other words belong to the line. */
const SPACED_UNIT =
  /^ (?:[가-힣%]|시간|개월|인분|마리|달러|그램|킬로|미터|퍼센트|[kcm]?m|[km]?g|m?l|[kmgt]b|kcal|km\/h|k?wh?|원대)(?![\p{L}\d])/iu;
/** What may follow an amount: 30분 이내, 100만+, 80,000원~, 9,900원 (평일). */
const BOUND =
  /^ ?(?:[+~∼〜]|\([^()\d]*\)|(?:이상|이하|이내|미만|초과|정도|가량|내외|안팎|넘게|부터|까지|쯤)(?!\p{L}))/u;

function quantityAt(text: string, start: number): Quantity {
  const amount = amountAt(text, start);
  const rest = text.slice(amount.end);
  const unit = (JOINED_UNIT.exec(rest) ?? SPACED_UNIT.exec(rest))?.[0] ?? '';
  return { ...amount, unit: unit.trim(), end: amount.end + unit.length };
}

/** A hyphen with a space on one side alone is a minus. */
const RANGE_SIGN = /^(?: ?[~∼〜] ?|[–-]| [–-] )$/;
/** Signs and words that belong to the number behind them. A hyphen after a digit is a range or a date. */
const BEFORE_NUMBER = /(?:(?<!\p{L})약 ?)?(영하 ?|마이너스 ?|(?<!\d)[-−])?[+▲▼]?[₩$€£¥]?$/u;

/** Returns two neighbours as one quantity, or null when they are two: 2시간 30분, 24:30, 8/10 and 3~5일 are one. */
function joined(first: Quantity, between: string, last: Quantity): Quantity | null {
  const whole = { ...last, start: first.start };
  if (RANGE_SIGN.test(between)) return whole;
  if (between === ':') return { ...whole, value: first.value + last.value / 60 };
  if (between === '/' && last.value > 0) return { ...whole, value: first.value / last.value };
  const ratio = last.unit && /^ ?$/.test(between) ? ratioOf(last.unit, first.unit) : null;
  return ratio !== null && ratio < 1
    ? { ...whole, value: first.value + last.value * ratio, unit: first.unit }
    : null;
}

/** Whether a number is the day of a date, as in 3월 2일. `after` begins with what stands behind its digits. */
const isDayOfMonth = (before: string, after: string) => /^일/.test(after) && /월 ?$/.test(before);

/**
 * Returns the quantity at the end of a line, from its sign to its last word. Null when other words or numbers follow it. A
 * range has the value of its upper end.
 */
export function quantityAtEnd(line: string): Quantity | null {
  const all = readEach(line, quantityAt);
  let last = all.pop();
  if (!last) return null;
  const end = last.end + (BOUND.exec(line.slice(last.end))?.[0].length ?? 0);
  if (/[\p{L}\p{N}]/u.test(line.slice(end))) return null;

  for (const before of all.reverse()) {
    if (isDayOfMonth(line.slice(0, before.start), before.unit)) break;
    const both = joined(before, line.slice(before.end, last.start), last);
    if (!both) break;
    last = both;
  }
  const ahead = line.slice(0, last.start);
  // The digits of S26 and of 2026.12.25 are no amounts.
  if (/[a-z]$|\d\. ?$/i.test(ahead)) return null;
  const [prefix = '', minus] = BEFORE_NUMBER.exec(ahead) ?? [];
  return { ...last, value: minus ? -last.value : last.value, start: last.start - prefix.length, end };
}

/** Texts after the digits of dates, times, telephone numbers, ranges, rooms, floors, exits and ranks. */
const AFTER_NAME =
  /^(?: ?[-./:~] ?\d| ?(?:월|시(?!간)|호|층|위|등|분기|번째|주차|회차|학년|교시|번지|번길|번 (?:출구|버스|게이트)))/;
/** Texts before the digits of models, ordinal numbers and lists, as in S26, D-14, No. 7, 제3회 and TOP 5. */
const BEFORE_NAME = /(?:[a-z#]|[a-z][-.] ?|(?:제|top|best|베스트) ?)$/i;

/** Whether a number names something, as in 3월, 2026년 and S26, and counts nothing. `before` and `after` are its neighbours. */
export function isNameNumber(before: string, digits: string, after: string): boolean {
  const isYear = /^(?:19|20)\d\d$/.test(digits) && (/^년/.test(after) || !(after + before).trim());
  return isYear || isDayOfMonth(before, after) || AFTER_NAME.test(after) || BEFORE_NAME.test(before);
}
