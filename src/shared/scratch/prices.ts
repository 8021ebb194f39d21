/** Reads prices in a script. Both the page's price card and the cuts of the reel use this reader. */
import { amountAt, readEach } from '../amounts.ts';

export interface Amount {
  value: number;
  /** The amount's offset in the text. `end` lies behind its last character, including a closing 원. */
  start: number;
  end: number;
  /** The amount ends in 원 (won). */
  won: boolean;
}

const WON = /^ ?원/;
/** Other marks of a currency. The 원 after a number is already part of the amount. */
const CURRENCY_MARKS = /[₩$]|(?<![a-z])(?:won|krw)(?![a-z])/gi;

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

/** 2만 4,900원 is the same number as 24,900원. */
export const numbersIn = (line: string): readonly string[] =>
  pricesIn(line)
    .reduceRight(
      (words, { value, start, end }) => `${words.slice(0, start)} ${value} ${words.slice(end)}`,
      line,
    )
    .match(/\d+/g) ?? [];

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

/** Words that count things, in a pattern. */
export const COUNTERS =
  '큰술|작은술|숟갈|스푼|개월|개|명|인분|인|분|잔|병|컵|캔|팩|통|봉지|봉|박스|상자|세트|장|권|켤레|벌|대|마리|송이|다발|판|조각|줄|접시|그릇|근|포기|달|주|해|시간|번|회';
const NUMERALS = '(?:한|두|세|네|다섯|열)';
/** 세 in 세트 is no numeral, so a word of its own or a known counter must follow it. */
const COUNT = new RegExp(
  `(?<![\\p{L}\\d+,.])((?:첫 ?[가-힣]{1,2}?|매?월간?|매달|매년|연간?|하루|일주일|\\d+ ?\\+ ?\\d+|\\d+ ?[가-힣a-z]{1,3}?|${NUMERALS}(?: [가-힣]{1,3}?|${COUNTERS}))당?)(?:에는?|은|는|가|(?<=[잔병장통팩캔판번명권벌근분개])이)? ?$`,
  'iu',
);

/**
 * Returns what a price pays for, such as 2개, 1+1 or 월, from the words before it. Without that, a card would promise the
 * price for another quantity.
 */
export const countBefore = (words: string): string => COUNT.exec(words)?.[1] ?? '';

const ARROW = '(?:→|➔|➜|➡|⇒|▶|▷|►|->|=>|>)';
const BESIDE_ARROW = [new RegExp(`^ ?${ARROW}`, 'u'), new RegExp(`${ARROW}\ufe0f? ?$`, 'u')] as const;
const ARROW_ONLY = new RegExp(`^ ?${ARROW}\ufe0f? ?$`, 'u');
const WORDS_BEFORE_ARROW = new RegExp(
  `(?<![\\p{L}\\d.,])(?:${NUMBER_WORD} )*${NUMBER_WORD}(?<=[십백천만억])(?= ?${ARROW})`,
  'gu',
);
/** In 만 → 오천 원, the first price lacks its 원. In 에코 백 → 만 원, 백 is a bag, and 이천 → 일산 1,500원 names towns. */
const withOldWon = (label: string) =>
  label.replace(WORDS_BEFORE_ARROW, (words, at: number) => {
    const priced = `${words}원`;
    const rest = priced + label.slice(at + words.length);
    const [old, sale] = pricesIn(rest);
    const isCut = old?.start === 0 && sale && sale.value < old.value;
    return isCut && ARROW_ONLY.test(rest.slice(old.end, sale.start)) ? priced : words;
  });
const RANGE_TO = /^ ?[~∼〜–-] ?\d/;
const PRICE_RANGE = /\d[만천원 ]*[~∼〜–-] ?\d[\d,.]*[만천 ]*원/;
const ANY_ARROW = new RegExp(ARROW, 'u');
/** Whether a label tells a cut from or to a range. It is shown as it is written, since no two prices say that. */
export const hasRangeInCut = (label: string): boolean => ANY_ARROW.test(label) && PRICE_RANGE.test(label);
const PRICE_DIGITS = /,\d{3}|^\d{5}/;

/**
 * A price card's label with 원 behind every price: 39,000 → 19,900 and ₩9,900 name prices, too. A number with another unit
 * is none.
 */
export function withWon(label: string): string {
  const plain = withOldWon(label.replace(/₩ ?(?=\d)/g, ''));
  const saysWon = pricesIn(plain).length > 0;
  return amountsIn(plain).reduceRight((text, { start, end, won }) => {
    const [before, after] = [plain.slice(0, start), plain.slice(end)];
    const isTied = BESIDE_ARROW[0].test(after) || BESIDE_ARROW[1].test(before);
    const isPrice = isTied || (!saysWon && PRICE_DIGITS.test(plain.slice(start, end)));
    const isLowEnd = RANGE_TO.test(after);
    const hasOther = won || /^[\p{L}%]/u.test(after) || /[$€¥£]$/.test(before);
    return isPrice && !hasOther && !isLowEnd ? `${text.slice(0, end)}원${text.slice(end)}` : text;
  }, plain);
}

/** Endings that belong to the price before them, not to the thing behind it: 만 원짜리 세트, 만 원어치 과일, 만 원에 세 개. */
const OF_PRICE = /^(?: ?짜리|어치|권|에)(?=\P{L}|$)/u;
const behindPrice = (text: string, end: number) => text.slice(end).replace(OF_PRICE, '');
/** A price with another particle, or before a verb, belongs to a clause that may say anything: 만 원도 안 하는 접시, 2만 원 더 싼 의자. */
const IN_CLAUSE = /^(?:\p{L}| (?:\S+ )?\S*[는한된싼낀] \S)/u;
/** Endings of the price of a single thing, and words that tell how many there are: 만 원짜리 양말 두 켤레. */
const OF_ONE = /^(?: ?짜리|권)/;
const HOW_MANY = /\d|(?<!\p{L})(?:[한두세네열]|다섯|여섯|일곱|여덟|아홉) /u;

/** A label's words, with its amounts and currency marks replaced by spaces. */
export function withoutAmounts(label: string): string {
  return amountsIn(label)
    .reduceRight(
      (rest, { start, end, won }) =>
        `${rest.slice(0, start)} ${won ? behindPrice(rest, end) : rest.slice(end)}`,
      label,
    )
    .replace(CURRENCY_MARKS, ' ');
}

/**
 * Words after a price that change its meaning, such as 9,900원부터 (from) or 3만 원대 (about). They have to be shown with it.
 */
const BOUND =
  /^(?:대(?!신)| ?(?:쯤|정도|가량|안팎|내외|이내|넘게|부터|이상|이하|미만|초과|아래|상당|까지|씩|꼴|~(?! ?\d)))(?:부터|까지|씩)?/;
const RANGE_SIGN = /^ ?[~∼〜–-] ?$/;

export const wonText = (value: number) => `${value.toLocaleString('ko')}원`;

/** The price with all words that belong to it: in 2~3만 원부터 the whole text. */
export function statedPrice(text: string, price: Amount): Amount & { isRange: boolean } {
  const amounts = amountsIn(text);
  const at = amounts.findIndex(({ start }) => start === price.start);
  const isRange = (place: number) => {
    const [one, other] = [amounts[place], amounts[place + 1]];
    return Boolean(one && other && RANGE_SIGN.test(text.slice(one.end, other.start)));
  };
  const [first, last] = [isRange(at - 1) ? amounts[at - 1]! : price, isRange(at) ? amounts[at + 1]! : price];
  const bound = BOUND.exec(text.slice(last.end))?.[0] ?? '';
  const isOneRange = first !== last || COMMA_RANGE.test(text.slice(price.start));
  return { ...price, start: first.start, end: last.end + bound.length, isRange: isOneRange };
}

const IN_WORDS = `[\\d${NUMERAL_SYLLABLES}륙십백천만억 ]*`;
const RANGE_IN_WORDS = new RegExp(`(?<!\\p{L})(?! )${IN_WORDS}${TWO_NUMERALS}[십백천만억]${IN_WORDS}원`, 'u');
/** What looks like a price to people among the words that no reader took for one. */
const UNREAD_PRICE = new RegExp(
  `(?<!\\p{L})${IN_WORDS}[십백천만억] ?(?:원(?=\\P{L}|$|${BEHIND_WON})|${ARROW})`,
  'u',
);

/** A range such as 이삼만 원 in its own words. */
function statedRange(label: string): { text: string; name: string } | null {
  const { 0: range, index: start } = RANGE_IN_WORDS.exec(label) ?? { 0: '', index: 0 };
  const end = start + range.length;
  const bound = BOUND.exec(label.slice(end))?.[0] ?? '';
  const name = `${label.slice(0, start)} ${label.slice(end + bound.length)}`;
  return range && !UNREAD_PRICE.test(name) ? { text: range + bound, name } : null;
}

/**
 * The first price of a label as the price graphic shows it, and the name of the thing it belongs to. The price is
 * written in digits only, because the graphic would read 1만 9,900원 as 1. Null for a label that is shown as it is written.
 */
export function statedPriceOf(label: string): { text: string; name: string } | null {
  const prices = pricesIn(label);
  if (hasRangeInCut(label)) return null;
  if (!prices[0]) return statedRange(label);
  // In 이삼만 원 → 만 오천 원, the first price would stand there as the thing's name.
  if (UNREAD_PRICE.test(withoutAmounts(label))) return null;
  const { value, start, end, isRange } = statedPrice(label, prices[0]);
  const isAlone = prices.every((price) => price.end <= end);
  if (isAlone && IN_CLAUSE.test(behindPrice(label, end))) return null;
  const bound = label.slice(prices[0].end, end);
  // The graphic would read 2,3만 원 as 23.
  const range = label.slice(start, end).replace(COMMA_RANGE, (low) => low.replace(',', '~'));
  // The text behind the price may belong to the next thing, as in 갈비 18,000원, 냉면 9,000원.
  const name = isAlone ? `${label.slice(0, start)} ${behindPrice(label, end)}` : label.slice(0, start);
  // Beside the price, such a name would promise all of them for it.
  if (OF_ONE.test(label.slice(end)) && HOW_MANY.test(name)) return null;
  return { text: (isRange ? range : wonText(value) + bound).replaceAll(' ', ''), name };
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
