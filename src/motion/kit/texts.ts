/** Breaks and reads the lines of a motion. */

import { isUnspaced } from '#captions/japanese-phrases.ts';
import { breakableParts, isTorn } from '#captions/korean-breaks.ts';
import { amountAt, quantityAtEnd, readEach } from '#shared/amounts.ts';
import { graphemesOf } from '#shared/letters.ts';
import { clamp, decimalText, roundTo } from '#shared/numbers.ts';

/** Returns the width that letter spacing adds to a text. `track` is a share of the font size. */
export const trackingWidth = (text: string, px: number, track: number) =>
  Math.max(0, graphemesOf(text).length - 1) * px * track;

/** Breaks between words that can stand apart, and inside a word only when it is wider than a row. */
export function wrapRows(text: string, maxWidth: number, widthOf: (text: string) => number): string[] {
  const rows = filledRows(text, maxWidth, widthOf);
  const [first = '', second = ''] = rows;
  if (rows.length !== 2 || !isTorn(first, second)) return rows;
  // The first row ends earlier where that keeps words together: 부모님과 / 여수 2박 3일.
  const words = first.split(' ');
  for (let at = words.length - 1; at > 0; at -= 1) {
    const [upper, lower] = [words.slice(0, at).join(' '), [...words.slice(at), second].join(' ')];
    if (widthOf(lower) > maxWidth) break;
    if (!isTorn(upper, lower)) return [upper, lower];
  }
  return rows;
}

function filledRows(text: string, maxWidth: number, widthOf: (text: string) => number): string[] {
  const line = text.split(' ').filter(Boolean).join(' ');
  if (widthOf(line) <= maxWidth) return line ? [line] : [];
  const rows: string[] = [];
  let row = '';
  const words = breakableParts(line).flatMap((part) => (widthOf(part) > maxWidth ? part.split(' ') : part));
  for (const word of words) {
    const joined = row ? `${row} ${word}` : word;
    if (widthOf(joined) <= maxWidth) {
      row = joined;
      continue;
    }
    if (row) rows.push(row);
    row = '';
    for (const sign of graphemesOf(word)) {
      if (row && widthOf(row + sign) > maxWidth) {
        rows.push(row);
        row = '';
      }
      row += sign;
    }
  }
  return row ? [...rows, row] : rows;
}

/** Whether a text has no spaces between its words. Korean has them, also beside Chinese characters: 은혜(恩惠)를 기억하며. */
export const lacksSpaces = (text: string): boolean => isUnspaced(text) && !/[가-힣]/.test(text);

/** Whether a word is divided between two rows, because it is wider than one. */
export const tearsWord = (text: string, rows: readonly string[]): boolean =>
  rows.join(' ') !== text.split(' ').filter(Boolean).join(' ');

/** Whether an amount is divided between two rows, so that it would read as two: 12만 / 4천 원. */
export const tearsAmount = (rows: readonly string[]): boolean =>
  rows
    .slice(1)
    .some((row, index) => /\d[천백십만억조]*,?$/.test(rows[index]!) && /^(?:[\d,.천백만억조%]|원)/.test(row));

/** Returns the text unchanged if it fits, else the part that fits with "…" at its end. */
export function cutToWidth(text: string, maxWidth: number, widthOf: (text: string) => number): string {
  if (widthOf(text) <= maxWidth) return text;
  const signs = graphemesOf(text);
  const cut = () => `${signs.join('').trimEnd()}…`;
  while (signs.length > 1 && widthOf(cut()) > maxWidth) signs.pop();
  return cut();
}

/** Returns 92 for "김치찌개 92", 2.5 for "운동 2시간 30분", and null when the line doesn't end with a number. */
export const trailingNumber = (line = ''): number | null => quantityAtEnd(line)?.value ?? null;

/** Matches the last percentage. */
const PERCENT = /(\d+(?:\.\d+)?)\s*%(?!.*%)/;

/** Returns 10 and 7 for "10명 중 7명" and "7/10", 100 and 70 for "70%" and "1,000명 중 70%", and null for other texts. */
export function wholeAndPart(text: string): [whole: number, part: number] | null {
  const percent = PERCENT.exec(text)?.[1];
  if (percent) return [100, Number(percent)];
  const amounts = readEach(text, amountAt);
  for (const [index, second] of amounts.slice(1).entries()) {
    const first = amounts[index]!;
    const between = text.slice(first.end, second.start);
    if (first.value > 0 && /^[^/]*중(?:에서?)?\s*$/.test(between)) return [first.value, second.value];
    if (second.value > 0 && /^\s*\p{L}*\s*\/\s*$/u.test(between)) return [second.value, first.value];
  }
  return null;
}

/** Larger numbers are typing errors. */
const MAX_PERCENT = 1e15;

/**
 * Returns how much of a chart is full, from 0 to 100, and what is written on it: the whole percentage, as in 120%, and an
 * amount in another unit as it is typed, as in 120km/h and 3만.
 */
export function percentOf(text: string): { percent: number; told: string } {
  const [told, typed] = [wholeAndPart(text), trailingText(text)];
  const [whole, part] = told ?? [100, trailingNumber(text) ?? 0];
  const percent = Math.min(MAX_PERCENT, whole === 100 ? part : roundTo((100 * part) / whole, 1));
  return {
    percent: clamp(percent, 0, 100),
    told: told || /^[-\d.,]*$/.test(typed) ? `${decimalText(percent)}%` : typed,
  };
}

/** Returns the number at the end of a line as it is written, with its sign and its unit joined to it. */
export function trailingText(line: string): string {
  const { start, end } = quantityAtEnd(line) ?? { start: 0, end: 0 };
  return line.slice(start, end).replace(/(?<=\d[천백십만억조경]?) (?=[^\s\d])/g, '');
}

/** Returns the line without the number at its end and the separator before it. */
export function labelOf(line = ''): string {
  return line
    .slice(0, quantityAtEnd(line)?.start)
    .replace(/[\s:·,-]+$/, '')
    .trim();
}

/** Returns the name of a speaker without the dash before it, since quotations draw one. */
export const speakerOf = (line = ''): string => line.replace(/^[-–—―]\s*(?=\S)/, '');

interface ChatTurn {
  mine: boolean;
  /** Empty for the user, and for the other person without a name. */
  name: string;
  text: string;
}

const MY_NAMES = ['나', '내', '저', 'me', 'Me', 'ME'];

/** Divides "name: text". Times and links also contain a colon, but name no speaker. */
export function taggedLine(line: string, longestName = 10): { name: string; text: string } | null {
  const [, name = '', text] = /^([^:：]+?)\s*[:：](?!(?<=\d.)\d|\/\/)\s*(\S.*)$/u.exec(line) ?? [];
  return text && name.trim() && name.length <= longestName ? { name: name.trim(), text: text.trim() } : null;
}

/**
 * A line "name: text" changes the speaker. When there is no such line, the two sides alternate, starting with the other
 * person.
 */
export function chatTurns(lines: readonly string[]): ChatTurn[] {
  const tagged = lines.map((line) => {
    const turn = taggedLine(line);
    return turn && !/\s|^\d+$/.test(turn.name) ? turn : null;
  });
  if (!tagged.some(Boolean)) return lines.map((text, index) => ({ mine: index % 2 === 1, name: '', text }));
  let speaker = '';
  return lines.map((line, index) => {
    speaker = tagged[index]?.name ?? speaker;
    const mine = MY_NAMES.includes(speaker);
    return { mine, name: mine ? '' : speaker, text: tagged[index]?.text ?? line };
  });
}
