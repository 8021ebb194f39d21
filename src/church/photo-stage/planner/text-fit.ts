/** Makes the user's texts fit. The stage never breaks a word and never cuts a text: what is too long runs over. */
import { graphemesOf } from '#media/font-coverage.ts';
import { paragraphsOf } from '../kit/split-text.ts';
import { FLOOR, textWidth, wrap } from '../kit/text-block.ts';
import { fitVerse, largestVerseSize, verseRoom } from '../kit/verse-block.ts';
import type { StageAspect, ThemeTokens } from '../plan/stage-plan.ts';

export interface Column {
  width: number;
  size: number;
  tracking?: number;
}

export const oneLine = (text: string | undefined) => paragraphsOf(text).flat().join(' ');

const widthOf = (text: string, { size, tracking }: Column) => textWidth(text, size, tracking);

export const linesOf = (text: string, { size, width, tracking }: Column) =>
  wrap(text, size, width, 'line', tracking).length;

/** On as few lines of like length as fit, broken between any two letters. */
function brokenAnywhere(text: string, column: Column): string {
  if (widthOf(text, column) <= column.width) return text;
  const letters = graphemesOf(text);
  for (let count = 2; count < letters.length; count++) {
    const lines = dealt(letters, count, '');
    if (lines.every((line) => widthOf(line, column) <= column.width)) return lines.join('\n');
  }
  return letters.join('\n');
}

/**
 * Korean is often typed without spaces, so a word wider than the column gets line breaks. Where whole words would need
 * more than `maxLines`, any word may be broken.
 */
export function breakLongWords(text: string, column: Column, maxLines = Infinity): string {
  const byWords = text.replace(/\S+/g, (word) => brokenAnywhere(word, column));
  return linesOf(byWords, column) > maxLines ? brokenAnywhere(text, column) : byWords;
}

/** One line, with an ellipsis where it had to end. Only for texts that the film shows whole elsewhere. */
export function shortened(text: string, column: Column): string {
  if (widthOf(text, column) <= column.width) return text;
  const letters = graphemesOf(text);
  while (letters.length > 0 && widthOf(`${letters.join('')}……`, column) > column.width) letters.pop();
  return `${letters.join('').trimEnd()}…`;
}

/** The largest big size, from `size` down, at which each text keeps its words whole and has at most its lines. */
export function bigSizeFor(size: number, texts: { text: string; width: number; lines: number }[]): number {
  const fitsAt = (size: number) =>
    texts.every(({ text, width, lines }) => {
      const column = { width, size };
      return breakLongWords(text, column) === text && linesOf(text, column) <= lines;
    });
  while (size > FLOOR.big && !fitsAt(size)) size = Math.max(FLOOR.big, size - 4);
  return size;
}

/** Pieces in their order, on at most `count` pages of like length. */
function dealt(pieces: string[], count: number, between: string): string[] {
  const total = pieces.join('').length;
  const pages: string[][] = [];
  let before = 0;
  for (const piece of pieces) {
    const page = Math.floor((count * (before + piece.length / 2)) / total);
    pages[page] = [...(pages[page] ?? []), piece];
    before += piece.length;
  }
  return pages.flatMap((page) => page.join(between));
}

/** A verse as one page, or as few pages of like length as hold it. They turn at the user's own line breaks if they can. */
export function versePages(
  verse: string,
  theme: ThemeTokens,
  aspect: StageAspect,
  hasReference: boolean,
): string[] {
  const room = verseRoom(theme, aspect, hasReference);
  const column = { width: room.column, size: largestVerseSize(theme) };
  const lines = paragraphsOf(breakLongWords(verse, column));
  const words = lines.flat();
  const fits = (page: string) => fitVerse(page, theme, room).fits;
  for (let count = 1; count <= words.length; count++) {
    const choices = [
      dealt(
        lines.map((line) => line.join(' ')),
        count,
        '\n',
      ),
      dealt(words, count, ' '),
    ];
    const pages = choices.find((each) => each.every(fits));
    if (pages) return pages;
  }
  return words;
}
