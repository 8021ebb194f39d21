/**
 * Parts the lines of a title into rows, and gives them sizes and places. Of all ways to part them, a title takes the one
 * with the largest letters, where every break that disturbs the reader counts like smaller letters. All rows then stand
 * as one block above the limit.
 */
import { splitEmphasisSpans } from '#ass/emphasis-spans.ts';
import { isUnspaced, japanesePhrases, unspacedWords } from '#captions/japanese-phrases.ts';
import { BEST_BREAK, breakCosts, SPLIT } from '#captions/korean-breaks.ts';
import { graphemesOf } from '#shared/letters.ts';
import { clamp } from '#shared/numbers.ts';
import type { EmphasisKeyword, TitleLineMeasure, TitleStyleOptions } from '#shared/render/caption-types.ts';
import { titleLinesOf, withTitleLines } from './title-block.ts';
import { blankEdgesOf, sizeForWidth, type TitleMeasures } from './title-fit.ts';
import { MIN_PITCH } from './title-style.ts';

const MAX_ROWS = 3;
/**
 * How easily a title reads, as shares of its size: what a break takes away for each unit of its cost, and what is left
 * after one that parts a verb, a number or a name.
 */
const WORTH = { perCost: 0.04, split: 0.4 };
/** The power of the narrowest row's width, relative to the widest one. A short last word looks left behind. */
const EVENNESS = 0.2;
/** The largest distance from one row's top to the next, relative to their size. */
const MAX_PITCH = 1.08;
/** How much larger than chosen the letters of a title that fills the width may be. */
const MAX_FILL = 2.4;
const MIN_SIZE = 8;

/** One way to part a line into rows. */
interface Parting {
  rows: string[];
  /** The largest size at which all rows fit the width. */
  size: number;
  /** How easily the rows read, from 0 to 1. */
  worth: number;
}

/** The parts between which a text may break, with the cost of a break before each. */
function partsOf(text: string): { parts: string[]; joint: string; costs: number[] } {
  const words = text.split(' ').filter(Boolean);
  if (words.length > 1) return { parts: words, joint: ' ', costs: breakCosts(words) };
  const phrases = japanesePhrases(text);
  const letters = isUnspaced(text) ? unspacedWords : graphemesOf;
  const parts = phrases.length > 1 ? phrases : letters(text);
  // Chinese may break before any character. Elsewhere a row that begins with a single letter has torn a word.
  const isStart = (part: string) => part.length > 1 || /^\p{Script=Han}$/u.test(part);
  return { parts, joint: '', costs: parts.map((part) => (isStart(part) ? BEST_BREAK : SPLIT)) };
}

/** All ways to divide `count` parts into `rows` rows, as the places of the breaks. Those with a long first row come first. */
function* breaksIn(count: number, rows: number, from = 1): Generator<number[]> {
  if (rows === 1) yield [];
  else
    for (let at = count - rows + 1; at >= from; at -= 1)
      for (const rest of breaksIn(count, rows - 1, at + 1)) yield [at, ...rest];
}

/** The ways to part a line of which no other one has larger letters, reads as easily and has as few rows. */
function partingsOf(line: TitleLineMeasure, available: number, spacing: number, maxRows: number): Parting[] {
  const { parts, joint, costs } = partsOf(line.text);
  const sizes = new Map<string, number>();
  const sizeOf = (text: string) => {
    const size = sizes.get(text) ?? sizeForWidth({ ...line, text }, available, spacing);
    sizes.set(text, size);
    return size;
  };
  const worthOf = (cost: number) => (cost >= SPLIT ? WORTH.split : 1 - WORTH.perCost * (cost - BEST_BREAK));
  const all = Array.from({ length: maxRows }, (_, more) => [...breaksIn(parts.length, more + 1)])
    .flat()
    .map((breaks): Parting => {
      const bounds = [0, ...breaks, parts.length];
      const rows = bounds.slice(1).map((to, row) => parts.slice(bounds[row], to).join(joint));
      const fitting = rows.map(sizeOf);
      const size = Math.min(...fitting);
      const evenness = (size / Math.max(...fitting)) ** EVENNESS;
      return { rows, size, worth: breaks.reduce((worth, at) => worth * worthOf(costs[at]!), evenness) };
    });
  const best: Parting[] = [];
  for (const next of all.sort((a, b) => b.worth - a.worth))
    if (!best.some(({ rows, size }) => rows.length <= next.rows.length && size >= next.size)) best.push(next);
  return best;
}

const bestOf = <Way>(ways: readonly Way[], meritOf: (way: Way) => number): Way =>
  ways.reduce((best, next) => (meritOf(next) > meritOf(best) ? next : best));

/** The fewest rows in which a text fits the width with letters of this size. */
export const wrapTitleRows = (
  line: TitleLineMeasure,
  letters: number,
  width: number,
  maxRows = MAX_ROWS,
): string[] =>
  bestOf(partingsOf(line, width, 0, maxRows), ({ rows, size, worth }) =>
    size < letters ? size / letters : 1 + maxRows - rows.length + worth,
  ).rows;

export interface TitleRoom {
  /** The width for letters. */
  width: number;
  /** The letter spacing. */
  spacing: number;
  /** The lowest end of the title. */
  floorY: number;
  /** By how much this limit is lower than usual, since the title was chosen large. */
  spare: number;
  /** The highest top edge that a long title may be moved to. */
  minTop: number;
  /** Whether short lines become larger until they fill the width. */
  fills: boolean;
  /** Smaller letters than those of the captions are hard to read. */
  captionSize: number;
}

/** All lists that have one item from each of these lists, in their order. */
const combined = <Item>(lists: readonly (readonly Item[])[]): Item[][] =>
  lists.reduce<Item[][]>(
    (before, items) => before.flatMap((list) => items.map((item) => [...list, item])),
    [[]],
  );

/**
 * `texts` holds an empty text for a line that isn't drawn. A line whose font can't be measured stays in one row.
 * `growOf` returns by which share of its size a row is higher for an enlarged word.
 */
export function layOutTitle(
  style: TitleStyleOptions,
  texts: readonly string[],
  measures: TitleMeasures,
  { width, spacing, floorY, spare, minTop, fills, captionSize }: TitleRoom,
  growOf: (row: string) => number = () => 0,
): TitleStyleOptions {
  const all = titleLinesOf(style);
  const lines = all.flatMap((line, index) => (texts[index] ? { ...line, index } : []));
  const [first] = lines;
  if (!first) return style;
  const { above, below } = blankEdgesOf(measures);
  const highest = Math.min(minTop, first.top + above * first.size);

  /** The height of the lines in these sizes. `gaps` are the distances from line to line, relative to their sizes. */
  const heightOf = (
    way: readonly Parting[],
    sizes: readonly number[],
    pitch: number,
    gaps: readonly number[],
  ) =>
    way.reduce((sum, { rows }, at) => {
      const height = (rows.length - 1) * pitch + (gaps[at] ?? 1 - below) - (at === 0 ? above : 0);
      return sum + sizes[at]! * rows.reduce((total, row) => total + growOf(row), height);
    }, 0);
  /** The largest sizes in which the lines fit a height. One that is small for its width leaves the others more of it. */
  const largest = (way: readonly Parting[], height: number, pitch: number, gaps: readonly number[]) => {
    const sizesAt = (share: number) => way.map(({ size }, at) => Math.min(share * lines[at]!.size, size));
    let share = 0;
    for (let step = 4; step > 1e-6; step /= 2)
      if (heightOf(way, sizesAt(share + step), pitch, gaps) <= height) share += step;
    return sizesAt(share);
  };

  const evenGaps = lines.slice(1).map(() => MAX_PITCH);
  const ways = combined(
    lines.map(({ index }): Parting[] => {
      const measure = measures[index];
      return measure
        ? partingsOf(measure, width, spacing, lines.length === 1 ? MAX_ROWS + 1 : MAX_ROWS)
        : [{ rows: [texts[index]!], size: Infinity, worth: 1 }];
    }),
  ).map((way) => {
    const sizes = largest(way, floorY - spare - highest, MAX_PITCH, evenGaps);
    /** How well the title reads when the user has chosen it this many times as large. */
    const meritAt = (scale: number) =>
      way.reduce(
        (merit, { worth }) => merit * worth,
        Math.min(
          ...lines.map(({ size: chosen }, at) => {
            const size = Math.min(sizes[at]!, scale * chosen);
            return (size / chosen) * Math.min(1, size / captionSize) ** 2;
          }),
        ),
      );
    const count = way.reduce((sum, { rows }) => sum + rows.length, 0);
    return { way, count, merit: meritAt(fills ? MAX_FILL : 1), most: meritAt(Infinity) };
  });
  // Further rows must be of use in the largest letters, too, else a title would lose them when it is made larger.
  const lasting = ways.filter(
    (more) => !ways.some(({ count, most }) => count < more.count && most > more.most),
  );
  const { way } = bestOf(lasting, ({ merit }) => merit);

  const chosenGaps = lines.slice(1).map(({ top }, at) => (top - lines[at]!.top) / lines[at]!.size);
  // Rows of one line stand no farther apart than the lines, else a line's last row would seem to belong to the next line.
  const pitch = clamp(Math.min(...chosenGaps), MIN_PITCH, MAX_PITCH);
  const gaps = fills ? evenGaps : chosenGaps;
  const sizes = largest(way, floorY - highest, pitch, gaps).map((size, at) =>
    Math.max(MIN_SIZE, Math.floor(Math.min(size, lines[at]!.size * (fills ? MAX_FILL : 1)))),
  );
  const blank = above * sizes[0]!;
  const lifted = Math.min(first.top, floorY - heightOf(way, sizes, pitch, gaps) - blank);
  let top = Math.max(highest - blank, lifted);
  let grown = 0;
  for (const [at, { index }] of lines.entries()) {
    const size = sizes[at]!;
    const rows = way[at]!.rows.map((text, row) => {
      top += row > 0 ? size * pitch : 0;
      const marginV = Math.round(top);
      grown = size * growOf(text);
      top += grown;
      return { text, marginV };
    });
    all[index] = { size, top: rows[0]!.marginV, rows };
    top += size * (gaps[at] ?? 0);
  }
  return { ...withTitleLines(style, all), ...(grown > 0 && { wordGrowBottom: Math.round(grown) }) };
}

/** The scale of the largest word in a text, relative to its line. */
export function tallestWord(text: string, keywords: readonly EmphasisKeyword[] | undefined): number {
  return Math.max(1, ...splitEmphasisSpans(text, keywords, 'title').map(({ scale }) => scale ?? 1));
}
