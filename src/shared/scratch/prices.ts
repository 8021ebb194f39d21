/** Reads prices in a script. Both the page's price card and the cuts of the reel use this reader. */
import { amountAt, readEach, withDigits } from '../amounts.ts';

export interface Amount {
  value: number;
  /** The amount's offset in the text. `end` lies behind its last character, including a closing 원. */
  start: number;
  end: number;
  /** The amount ends in 원 (won). */
  won: boolean;
}

const WON = /^ ?원/;

const ONE_LINE_LETTERS = 10;

/** Won have no decimals, so 39.000원 is 39,000원. */
const DOTTED = /^\d{1,3}(?:\.\d{3})+(?= ?원)/;
/** 2,3만 원 is 2만 to 3만, since only thousands are parted by commas. */
const COMMA_RANGE = /^\d{1,2},(?=\d{1,2} ?[천만억])/;

function wholeAt(text: string, start: number) {
  const low = COMMA_RANGE.exec(text.slice(start))?.[0];
  if (low) return { ...amountAt(text, start + low.length), start };
  const dotted = DOTTED.exec(text.slice(start))?.[0];
  return dotted
    ? { value: Number(dotted.replaceAll('.', '')), start, end: start + dotted.length }
    : amountAt(text, start);
}

const NUMERAL_SYLLABLES = '일이삼사오육칠팔구';
const NUMBER_WORD = `[\\d${NUMERAL_SYLLABLES}십백천만억]+`;
/** What may follow 원 in a price. Other letters begin another word: 만원버스, 이천 원조, 백 원장님, 이천 원도심. */
const BEHIND_WON = '[은이을에으만과씩권입인일대쯤]|도(?!심)|부터|까지|짜리|어치|정도|가량|밖에|하[는던고]';
/**
 * What makes the words after it a part of a longer, a vague or a second number: 1.5만 오백 원, 몇 천 원, 만~이만 원. In 5+5 만원, the
 * number before it counts things.
 */
const GOES_ON = `(?<![\\p{L}\\d+])(?:(?:${NUMBER_WORD}|\\d[\\d.,]*만?|몇|수) |${NUMBER_WORD} ?[~∼〜–-] ?)`;
/** In 오늘 만 5천 원, 만 is rather a particle that was written apart. */
const APART = '(?<=(?:오늘|하루|지금) )만 \\d';
/** 구원 and 일원 are other words, so a unit such as 천 stands before 원. */
const WORD_PRICE = new RegExp(
  `(?<![\\p{L}\\d.,+]|${GOES_ON})(?!${APART})(${NUMBER_WORD}(?: ${NUMBER_WORD})*)(?<=[십백천만억]) ?원(?=\\P{L}|$|${BEHIND_WON})`,
  'gu',
);
const CROWDED = '버스|열차|전철|지하철|엘리베이터|승강기|객석|관중석?|극장|공연장|경기장|사례';
/** 만원 also means that no more people fit in. */
const FULL_HOUSE = new RegExp(`(?:${CROWDED})(?:[은는이가도])? 만원$|^만원 (?:${CROWDED})`);

/** Two numerals side by side mean "two or three", so 이삼천 원 has no single value. */
const TWO_NUMERALS = `[\\d${NUMERAL_SYLLABLES}륙][${NUMERAL_SYLLABLES}륙]`;

/** Writes 만 오천 as 1만 5천. */
const inDigits = (words: string) =>
  words
    .replace(new RegExp(`[${NUMERAL_SYLLABLES}]`, 'g'), (one) => `${NUMERAL_SYLLABLES.indexOf(one) + 1}`)
    .replace(/(?<!\d)(?=[십백천])|(?<![\d십백천])(?=[만억])/g, '1');

/** Prices that are written in words, wholly or in part: 만원, 만 오천 원, 3만 천 원. */
const wordPricesIn = (text: string): Amount[] =>
  [...text.matchAll(WORD_PRICE)].flatMap(({ 0: all, 1: words = '', index: start }) => {
    const [digits, end] = [inDigits(words), start + all.length];
    const amount = amountAt(digits, 0);
    const isFull = FULL_HOUSE.test(text.slice(0, end)) || FULL_HOUSE.test(text.slice(start));
    const isRange = new RegExp(TWO_NUMERALS).test(words);
    const isPrice = digits !== words && amount.end === digits.length && !isFull && !isRange;
    return isPrice ? [{ value: amount.value, start, end, won: true }] : [];
  });

/** All amounts in a text, each read as a whole: 1만 9,900원 is one amount. */
function amountsIn(text: string): Amount[] {
  const worded = wordPricesIn(text);
  const inFigures = readEach(text, (_, start) => {
    const amount = wholeAt(text, start);
    const won = WON.exec(text.slice(amount.end, amount.end + 2))?.[0] ?? '';
    return { ...amount, end: amount.end + won.length, won: won !== '' };
  }).filter(({ start, end }) => worded.every((price) => end <= price.start || start >= price.end));
  return [...worded, ...inFigures].sort((one, other) => one.start - other.start);
}

/** The amounts in won in a line. */
export const pricesIn = (text: string): Amount[] => amountsIn(text).filter(({ won }) => won);

/** 2만 4,900원 is the same number as 24,900원, and 두 시 as 2시. */
export const numbersIn = (line: string): readonly string[] =>
  withDigits(
    pricesIn(line).reduceRight(
      (words, { value, start, end }) => `${words.slice(0, start)} ${value} ${words.slice(end)}`,
      line,
    ),
  ).match(/\d+/g) ?? [];

/**
 * Whether a sentence may say that a place is full, as in 주차장이 만원이에요. 만원에 and 만 원 are always prices, and so are the words
 * on a price card.
 */
export const maySayFull = (sentence: string, { start, end }: Amount): boolean =>
  sentence.slice(start, end) === '만원' && /^(?:이(?!면)|[입인일]|[^\p{L}\s]|$)/u.test(sentence.slice(end));

export const saysPrice = (text: string): boolean => pricesIn(text).length > 0;

/** The price on a card's label: its first amount in won, or else its first number. */
export function priceOf(label: string): number | null {
  const amounts = amountsIn(label);
  return (amounts.find(({ won }) => won) ?? amounts[0])?.value ?? null;
}

/**
 * Words after a price that change its meaning, such as 9,900원부터 (from) or 3만 원대 (about). They have to be shown with it.
 */
const BOUND =
  /^(?:대(?!신)| ?(?:쯤|정도|가량|안팎|내외|이내|넘게|부터|이상|이하|미만|초과|아래|상당|까지|씩|꼴|~(?! ?\d)))(?:부터|까지|씩)?/;
const RANGE_SIGN = /^ ?[~∼〜–-] ?$/;

export const wonText = (value: number) => `${value.toLocaleString('ko')}원`;

/** The price with all words that belong to it: in 2~3만 원부터 the whole text. */
export function statedPrice(text: string, price: Amount): Amount {
  const amounts = amountsIn(text);
  const at = amounts.findIndex(({ start }) => start === price.start);
  const isRange = (place: number) => {
    const [one, other] = [amounts[place], amounts[place + 1]];
    return Boolean(one && other && RANGE_SIGN.test(text.slice(one.end, other.start)));
  };
  const [first, last] = [isRange(at - 1) ? amounts[at - 1]! : price, isRange(at) ? amounts[at + 1]! : price];
  const bound = BOUND.exec(text.slice(last.end))?.[0] ?? '';
  return { ...price, start: first.start, end: last.end + bound.length };
}

/** Splits a label into one or two lines for a card. It never breaks inside an amount. */
export function splitLabel(label: string): string[] {
  const letters = [...label];
  if (letters.length <= ONE_LINE_LETTERS) return label ? [label] : [];

  const amounts = amountsIn(label);
  const places = letters
    .map((letter, index) => ({ letter, index, at: letters.slice(0, index).join('').length }))
    .filter(({ at }) => !amounts.some(({ start, end }) => at > start && at < end));
  const spaces = places.filter(({ letter }) => letter === ' ');
  const middle = spaces.length ? (letters.length - 1) / 2 : Math.ceil(letters.length / 2);
  const { at } = (spaces.length ? spaces : places).reduce((best, place) =>
    Math.abs(place.index - middle) < Math.abs(best.index - middle) ? place : best,
  );
  return [label.slice(0, at).trim(), label.slice(at).trim()].filter(Boolean);
}

/** Leaves what a text is about, whatever its prices, times and counts are. */
export const withoutNumbers = (text: string): string => text.replace(/\d[\d.,:]*/g, '#');
