/** Breaks and reads the lines of a motion. */

import { breakableParts } from '#captions/korean-breaks.ts';
import { graphemesOf } from '#shared/letters.ts';
import { clamp } from '#shared/numbers.ts';

/** Returns the width that letter spacing adds to a text. `track` is a share of the font size. */
export const trackingWidth = (text: string, px: number, track: number) =>
  Math.max(0, graphemesOf(text).length - 1) * px * track;

/** Breaks between words that can stand apart, and inside a word only when it is wider than a row. */
export function wrapRows(text: string, maxWidth: number, widthOf: (text: string) => number): string[] {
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

/** Returns the text unchanged if it fits, else the part that fits with "…" at its end. */
export function cutToWidth(text: string, maxWidth: number, widthOf: (text: string) => number): string {
  if (widthOf(text) <= maxWidth) return text;
  const signs = graphemesOf(text);
  const cut = () => `${signs.join('').trimEnd()}…`;
  while (signs.length > 1 && widthOf(cut()) > maxWidth) signs.pop();
  return cut();
}

const SCALES: Record<string, number> = { 천만: 1e7, 백만: 1e6, 천: 1e3, 만: 1e4, 억: 1e8 };
const PART = String.raw`\d[\d,]*(?:\.\d+)?`;
const SCALE = String.raw`\s*(?:${Object.keys(SCALES).join('|')})`;
const UNIT =
  '[%명개원회점배건편곳잔분초°℃표살세골번승권장병층팀]|시간|마리|달러|[kcm]?m|[km]?g|m?[lL]|kcal|톤';
const TRAILING_NUMBER = new RegExp(
  String.raw`(-?(?:${PART}${SCALE}\s*)*${PART}(?:${SCALE})?)\s*(${UNIT})?\s*$`,
);

/**
 * Returns 92 for "김치찌개 92", 1234 for "1,234명", 23000 for "2만 3천원", and null when the line doesn't end with a number.
 */
export function trailingNumber(line = ''): number | null {
  const number = TRAILING_NUMBER.exec(line)?.[1];
  if (!number) return null;
  let value = 0;
  for (const [, digits, scale = ''] of number.matchAll(/([\d,.]+)\s*([^\d\s]*)/g))
    value += Number(digits!.replaceAll(',', '')) * (SCALES[scale] ?? 1);
  if (!Number.isFinite(value)) return null;
  return number.startsWith('-') ? -value : value;
}

const NUMBER = String.raw`(\d+(?:\.\d+)?)`;
/** Matches the last percentage. */
const PERCENT = new RegExp(String.raw`${NUMBER}\s*%(?!.*%)`);
const PART_OF = new RegExp(String.raw`${NUMBER}[^\d/]*중(?:에서?)?\s*${NUMBER}|${NUMBER}\s*/\s*${NUMBER}`);

/** Returns 10 and 7 for "10명 중 7명" and "7/10", 100 and 70 for "70%" and "1,000명 중 70%", and null for other texts. */
export function wholeAndPart(text: string): [whole: number, part: number] | null {
  const plain = text.replaceAll(',', '');
  const percent = PERCENT.exec(plain)?.[1];
  if (percent) return [100, Number(percent)];
  const [all, some, part, whole] = PART_OF.exec(plain)?.slice(1).map(Number) ?? [];
  if (all) return [all, some!];
  return whole ? [whole, part!] : null;
}

export function percentOf(text: string, fallback: number): number {
  const [whole, part] = wholeAndPart(text) ?? [100, trailingNumber(text) ?? fallback];
  return clamp((100 * part) / whole, 0, 100);
}

/** Returns the number at the end of a line as it is written, with its unit. */
export const trailingText = (line: string) =>
  TRAILING_NUMBER.exec(line)
    ?.slice(1)
    .map((part = '') => part.trim())
    .join('') ?? '';

/** Returns the line without the number at its end and the separator before it. */
export function labelOf(line = ''): string {
  return line
    .replace(TRAILING_NUMBER, '')
    .replace(/[\s:·,-]+$/, '')
    .trim();
}

interface ChatTurn {
  mine: boolean;
  /** Empty for the user, and for the other person without a name. */
  name: string;
  text: string;
}

const MY_NAMES = ['나', '내', '저', 'me', 'Me', 'ME'];

/** Times and links also contain a colon, but name no speaker. */
function taggedLine(line: string): { name: string; text: string } | null {
  const [, name, text] = /^([^\s:：]{1,10})\s*[:：]\s*(\S.*)$/u.exec(line) ?? [];
  return name && text && !/^(?:\d+|https?)$/i.test(name) ? { name, text } : null;
}

/**
 * A line "name: text" changes the speaker. When there is no such line, the two sides alternate, starting with the other
 * person.
 */
export function chatTurns(lines: readonly string[]): ChatTurn[] {
  const tagged = lines.map(taggedLine);
  if (!tagged.some(Boolean)) return lines.map((text, index) => ({ mine: index % 2 === 1, name: '', text }));
  let speaker = '';
  return lines.map((line, index) => {
    speaker = tagged[index]?.name ?? speaker;
    const mine = MY_NAMES.includes(speaker);
    return { mine, name: mine ? '' : speaker, text: tagged[index]?.text ?? line };
  });
}
