/** The one reader of prices in a script, for the page's price card and for the cuts of the reel. */
import { roundTo } from '../numbers.ts';

interface Amount {
  value: number;
  /** Where it stands in the text. `end` lies behind the last character, a closing 원 included. */
  start: number;
  end: number;
  /** It ends in 원. */
  won: boolean;
}

/** Units that close a group of four digits, and those inside a group. */
const GROUP_UNITS: Readonly<Record<string, number>> = { 억: 1e8, 만: 1e4, 万: 1e4 };
const INNER_UNITS: Readonly<Record<string, number>> = { 천: 1000, 백: 100, 십: 10, 千: 1000 };

/** One number with the units behind it: 9,900 or 1.5만 or 2천만. */
const TERM = /(\d+(?:,\d+)*(?:\.\d+)?)(?: ?([천백십千]))?(?: ?([억만万]))?/y;
const WON = /^ ?원/;
/** Of these the won is part of the amount already. */
const CURRENCY_MARKS = /[₩$]|(?<![a-z])(?:won|krw)(?![a-z])/gi;

const ONE_LINE_LETTERS = 10;
/** A number this much smaller than the old price counts pieces or days. */
const SALE_SHARE_MIN = 0.05;

/** The amount that begins at a digit. A further number belongs to it while it is smaller than the unit before it. */
function amountAt(text: string, start: number): Amount {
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
  const won = WON.exec(text.slice(end, end + 2))?.[0] ?? '';
  return { value: roundTo(closed + open, 2), start, end: end + won.length, won: won !== '' };
}

/** Every number of a text, each read whole: 1만 9,900원 is one amount. */
function amountsIn(text: string): Amount[] {
  const amounts: Amount[] = [];
  const digit = /\d/g;
  for (let found = digit.exec(text); found; found = digit.exec(text)) {
    const amount = amountAt(text, found.index);
    amounts.push(amount);
    digit.lastIndex = Math.max(amount.end, found.index + 1);
  }
  return amounts;
}

/** The amounts in won that a line says. */
export const pricesIn = (text: string): Amount[] => amountsIn(text).filter(({ won }) => won);

export const saysPrice = (text: string): boolean => pricesIn(text).length > 0;

/** The first price of a line as a card shows it, without spaces. */
export function priceLabelOf(text: string): string | null {
  const [price] = pricesIn(text);
  return price ? text.slice(price.start, price.end).replaceAll(' ', '') : null;
}

/** What a card's label costs: its first amount in won, else its first number. */
export function priceOf(label: string): number | null {
  const amounts = amountsIn(label);
  return (amounts.find(({ won }) => won) ?? amounts[0])?.value ?? null;
}

/** The words of a label: spaces stand where its amounts and currency marks were. */
export function withoutAmounts(label: string): string {
  return amountsIn(label)
    .reduceRight((rest, { start, end }) => `${rest.slice(0, start)} ${rest.slice(end)}`, label)
    .replace(CURRENCY_MARKS, ' ');
}

/** What a price is for: other numbers stay, as in 2인 세트. */
export const withoutPrices = (label: string): string =>
  pricesIn(label).reduceRight((rest, { start, end }) => `${rest.slice(0, start)} ${rest.slice(end)}`, label);

/** A label as one or two lines of a card. No break falls inside an amount. */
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

/** The second of the reel at which a line turns from the label's price to another, the sale price. */
export function priceTurnAt(
  line: string,
  label: string,
  { voiceAt, voiceSeconds }: { voiceAt: number; voiceSeconds: number },
): number | null {
  const price = priceOf(label);
  if (!price || !(voiceSeconds > 0)) return null;

  const amounts = amountsIn(line);
  const old = amounts.find(({ value }) => value === price);
  const sale = amounts.find(
    ({ value, start, end, won }) =>
      old &&
      start > old.start &&
      value !== price &&
      (won || (line[end] !== '%' && value >= price * SALE_SHARE_MIN)),
  );
  if (!old || !sale) return null;

  const before = line.slice(0, sale.start);
  const wordStart = before.trimEnd().search(/\S*$/);
  const turn = Math.max(before.lastIndexOf(','), wordStart, Math.min(old.end + 1, sale.start));
  return roundTo(voiceAt + (voiceSeconds * turn) / line.length, 3);
}
