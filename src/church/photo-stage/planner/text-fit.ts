/** Makes the user's texts fit. The stage never breaks a word and never cuts a text: what is too long runs over. */
import { graphemesOf } from '#media/font-coverage.ts';
import { fillLines, paragraphsOf } from '../kit/split-text.ts';
import { FLOOR, textWidth, wrap } from '../kit/text-block.ts';
import { fitVerse, verseRoom } from '../kit/verse-block.ts';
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

/** Korean is often typed without spaces. A word wider than the column gets line breaks, at even distances. */
export function breakLongWords(text: string, column: Column): string {
  return text.replace(/\S+/g, (word) => {
    const letters = graphemesOf(word);
    for (let count = 1; count < letters.length; count++) {
      const edge = (index: number) => Math.ceil((index * letters.length) / count);
      const pieces = Array.from({ length: count }, (_, index) =>
        letters.slice(edge(index), edge(index + 1)).join(''),
      );
      if (pieces.every((piece) => widthOf(piece, column) <= column.width)) return pieces.join('\n');
    }
    return letters.join('\n');
  });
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

/** A verse as one page, or as few pages of like length as hold it. */
export function versePages(
  verse: string,
  theme: ThemeTokens,
  aspect: StageAspect,
  hasReference: boolean,
): string[] {
  const room = verseRoom(theme, aspect, hasReference);
  const size = Math.round(1.5 * Math.max(FLOOR.mid, theme.sizes.mid));
  const text = breakLongWords(
    paragraphsOf(verse)
      .map((words) => words.join(' '))
      .join('\n'),
    { width: room.column, size },
  );
  const fits = (page: string) => fitVerse(page, theme, room).fits;
  if (text === '' || fits(text)) return text ? [text] : [];
  const words = paragraphsOf(text).flat();
  for (let count = 2; ; count++) {
    const longest = text.length / count + 6;
    const pages = fillLines(words, (page) => page.length <= longest);
    if (count >= words.length || (pages.length <= count && pages.every(fits))) return pages;
  }
}
