/**
 * Adapts the user's texts to the available space. The stage itself never breaks words or shortens texts, so longer ones
 * would leave their place.
 */
import { graphemesOf } from '#shared/letters.ts';
import { paragraphsOf } from '../kit/split-text.ts';
import { FLOOR } from '../kit/text-block.ts';
import { fitVerse, largestVerseSize, verseRoom } from '../kit/verse-block.ts';
import type { StageAspect, ThemeTokens } from '../plan/stage-plan.ts';
import { brokenBySense, CLAUSE_END, type Column, linesOf, widthOf } from './line-breaks.ts';

/** A page of a verse has at most as many lines as can be read at a glance. */
const PAGE_LINES: Record<StageAspect, number> = { '9:16': 6, '16:9': 4 };

export const oneLine = (text: string | undefined) => paragraphsOf(text).flat().join(' ');

/** Uses as few lines as possible, of similar length, and breaks them between any two letters. */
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
 * Breaks words that are wider than the column, because Korean is often typed without spaces. When whole words would
 * need more than `maxLines`, any word may be broken.
 */
export function breakLongWords(text: string, column: Column, maxLines = Infinity): string {
  const byWords = text.replace(/\S+/g, (word) => brokenAnywhere(word, column));
  return linesOf(byWords, column) > maxLines ? brokenAnywhere(text, column) : byWords;
}

/** Returns a caption with its line breaks. With `maxLines`, words may be broken to stay within that number. */
export const captionLines = (caption: string, column: Column, maxLines?: number) =>
  brokenBySense(breakLongWords(caption, column, maxLines), column).text;

/** Shortens a text to one line that ends with an ellipsis. Only for texts that the film shows completely elsewhere. */
export function shortened(text: string, column: Column): string {
  if (widthOf(text, column) <= column.width) return text;
  const letters = graphemesOf(text);
  while (letters.length > 0 && widthOf(`${letters.join('')}……`, column) > column.width) letters.pop();
  return `${letters.join('').trimEnd()}…`;
}

/** Returns the largest font size, from `size` down, at which every text fits its lines without breaking words. */
export function bigSizeFor(size: number, texts: { text: string; width: number; lines: number }[]): number {
  const fitsAt = (size: number) =>
    texts.every(({ text, width, lines }) => {
      const column = { width, size };
      return breakLongWords(text, column) === text && linesOf(text, column) <= lines;
    });
  while (size > FLOOR.big && !fitsAt(size)) size = Math.max(FLOOR.big, size - 4);
  return size;
}

/** Returns the font size, from `largest` down, at which the title reads best. */
export function titleSizeFor(largest: number, title: string, width: number, lines: number): number {
  let best = { size: largest, cost: Infinity };
  for (let size = largest; size >= Math.max(FLOOR.big, 0.8 * largest); size -= 4) {
    const column = { width, size };
    const cost = brokenBySense(breakLongWords(title, column), column, lines).cost + 1 - size / largest;
    if (cost < best.cost) best = { size, cost };
  }
  return best.size;
}

/** Divides pieces in order among at most `count` pages of similar length. */
function dealt(pieces: string[], count: number, between: string): string[] {
  const total = pieces.join('').length;
  const pages: string[][] = [];
  let before = 0;
  for (const piece of pieces) {
    const page = Math.ceil((count * (before + piece.length / 2)) / total) - 1;
    pages[page] = [...(pages[page] ?? []), piece];
    before += piece.length;
  }
  return pages.flatMap((page) => page.join(between));
}

function clausesOf(words: string[]): string[] {
  const clauses: string[][] = [[]];
  for (const word of words) {
    clauses.at(-1)!.push(word);
    if (CLAUSE_END.test(word)) clauses.push([]);
  }
  return clauses.filter((clause) => clause.length > 0).map((clause) => clause.join(' '));
}

/** Returns the smallest number of pages of similar length that all fit. */
function pagesOf(
  pieces: string[],
  between: string,
  fits: (page: string, isLast: boolean) => boolean,
): string[] | null {
  for (let count = 1; count <= pieces.length; count++) {
    const pages = dealt(pieces, count, between);
    if (pages.every((page, index) => fits(page, index === pages.length - 1))) return pages;
  }
  return null;
}

/**
 * Divides a verse into pages. One more page is accepted when pages can then change at the user's own line break, or
 * else between two clauses.
 */
export function versePages(
  verse: string,
  theme: ThemeTokens,
  aspect: StageAspect,
  hasReference: boolean,
): string[] {
  const column = { width: verseRoom(theme, aspect, hasReference).column, size: largestVerseSize(theme) };
  const lines = paragraphsOf(breakLongWords(verse, column));
  const words = lines.flat();
  function isReadable(page: string, isLast: boolean): boolean {
    const { fits, lines } = fitVerse(page, theme, verseRoom(theme, aspect, hasReference && isLast));
    return fits && lines <= PAGE_LINES[aspect];
  }
  const ownLines = lines.map((line) => line.join(' '));
  const ways = [
    pagesOf(ownLines, '\n', isReadable),
    pagesOf(clausesOf(words), ' ', isReadable),
    pagesOf(words, ' ', isReadable),
  ].filter((pages) => pages !== null);
  const fewest = Math.min(...ways.map((pages) => pages.length));
  const pages = ways.find((pages) => pages.length <= fewest + 1) ?? words;
  return pages.map((page, index) => {
    const space = verseRoom(theme, aspect, hasReference && index === pages.length - 1);
    const { size } = fitVerse(page, theme, space);
    const column = { width: space.column, size };
    const { text } = brokenBySense(page, column, PAGE_LINES[aspect]);
    const drawn = fitVerse(text, theme, space);
    return drawn.fits && drawn.size === size ? text : brokenBySense(page, column).text;
  });
}
