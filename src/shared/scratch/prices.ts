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

/** All amounts in a text, each read as a whole: 1만 9,900원 is one amount. */
const amountsIn = (text: string): Amount[] =>
  readEach(text, (_, start) => {
    const amount = amountAt(text, start);
    const won = WON.exec(text.slice(amount.end, amount.end + 2))?.[0] ?? '';
    return { ...amount, end: amount.end + won.length, won: won !== '' };
  });

/** The amounts in won in a line. */
export const pricesIn = (text: string): Amount[] => amountsIn(text).filter(({ won }) => won);

export const saysPrice = (text: string): boolean => pricesIn(text).length > 0;

/** The price on a card's label: its first amount in won, or else its first number. */
export function priceOf(label: string): number | null {
  const amounts = amountsIn(label);
  return (amounts.find(({ won }) => won) ?? amounts[0])?.value ?? null;
}

/** A label's words, with its amounts and currency marks replaced by spaces. */
export function withoutAmounts(label: string): string {
  return amountsIn(label)
    .reduceRight((rest, { start, end }) => `${rest.slice(0, start)} ${rest.slice(end)}`, label)
    .replace(CURRENCY_MARKS, ' ');
}

/**
 * Words after a price that change its meaning, such as 9,900원부터 (from) or 3만 원대 (about). They have to be shown with it.
 */
const BOUND = /^(?:대| ?(?:부터|이상|이하|미만|까지|씩|꼴|~(?! ?\d)))/;
const RANGE_SIGN = /^ ?[~∼〜–-] ?$/;

export const wonText = (value: number) => `${value.toLocaleString('ko')}원`;

/** The price with all words that belong to it: in 2~3만 원부터 the whole text. */
function statedPrice(text: string, price: Amount): Amount & { isRange: boolean } {
  const amounts = amountsIn(text);
  const at = amounts.findIndex(({ start }) => start === price.start);
  const isRange = (place: number) => {
    const [one, other] = [amounts[place], amounts[place + 1]];
    return Boolean(one && other && RANGE_SIGN.test(text.slice(one.end, other.start)));
  };
  const [first, last] = [isRange(at - 1) ? amounts[at - 1]! : price, isRange(at) ? amounts[at + 1]! : price];
  const bound = BOUND.exec(text.slice(last.end))?.[0] ?? '';
  return { ...price, start: first.start, end: last.end + bound.length, isRange: first !== last };
}

/**
 * The first price of a label as the price graphic shows it, and the name of the thing it belongs to. The price is
 * written in digits only, because the graphic would read 1만 9,900원 as 1.
 */
export function statedPriceOf(label: string): { text: string; name: string } | null {
  const prices = pricesIn(label);
  if (!prices[0]) return null;
  const { value, start, end, isRange } = statedPrice(label, prices[0]);
  const isAlone = prices.every((price) => price.end <= end);
  const bound = label.slice(prices[0].end, end);
  return {
    text: (isRange ? label.slice(start, end) : wonText(value) + bound).replaceAll(' ', ''),
    // The text behind the price may belong to the next thing, as in 갈비 18,000원, 냉면 9,000원.
    name: isAlone ? `${label.slice(0, start)} ${label.slice(end)}` : label.slice(0, start),
  };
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
