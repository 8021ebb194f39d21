/** Divides a text into fragments that appear one after another. */
import type { TextUnit } from '../plan/stage-plan.ts';

const UNITS: readonly TextUnit[] = ['line', 'word', 'char'];

/** Korean never appears letter by letter, because incomplete syllables would show. */
export const HANGUL = /\p{Script=Hangul}/u;

export const lengthOf = (text: string) => [...text].length;

/** Returns the words of each paragraph that has any. */
export function paragraphsOf(text: unknown): string[][] {
  return String(text ?? '')
    .normalize('NFC')
    .split(/\r?\n/)
    .map((paragraph) => paragraph.match(/\S+/g) ?? [])
    .filter((words) => words.length > 0);
}

/** Fills each line with words as long as they fit. The first word of a line is always taken, whatever its length. */
export function fillLines(words: readonly string[], fits: (line: string) => boolean): string[] {
  const lines: string[] = [];
  for (const word of words) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && fits(longer)) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}

/** Returns lines of at most `maxChars` code points, each as a list of fragments. */
export function splitText(text: unknown, unit: TextUnit, maxChars: number): string[][] {
  if (!UNITS.includes(unit)) throw new Error(`unit:${unit}`);
  if (!Number.isInteger(maxChars) || maxChars < 1) throw new Error(`maxChars:${maxChars}`);
  const lines = paragraphsOf(text).flatMap((words) => fillLines(words, (line) => lengthOf(line) <= maxChars));
  if (unit === 'char' && lines.some((line) => HANGUL.test(line))) throw new Error('hangul-char');
  if (unit === 'line') return lines.map((line) => [line]);
  return lines.map((line) => (unit === 'word' ? line.split(' ') : [...line]));
}
