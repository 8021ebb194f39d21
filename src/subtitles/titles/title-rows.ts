/**
 * Wraps title lines that are too long for one row, and makes room for enlarged words. The rows of all lines form one
 * block. To end above the limit, the block first moves up and then shrinks.
 */
import { splitEmphasisSpans } from '#ass/emphasis-spans.ts';
import { japanesePhrases } from '#captions/japanese-phrases.ts';
import { breakCosts, SPLIT, TORN } from '#captions/korean-breaks.ts';
import { graphemesOf } from '#shared/letters.ts';
import type { EmphasisKeyword, TitleLineMeasure, TitleStyleOptions } from '#shared/render/caption-types.ts';
import { drawnRows, hasLine3, type TitleLine, titleLinesOf, withTitleLines } from './title-block.ts';
import {
  blankEdgesOf,
  fitSize,
  lineWidth,
  MAX_PITCH,
  rowPitch,
  shrinkRatio,
  shrinkSize,
  type TitleMeasures,
  type TitleWidth,
  usableWidth,
} from './title-fit.ts';
import { MIN_PITCH } from './title-style.ts';

const TITLE_MAX_ROWS = 3;
/**
 * A title of one line gets as many rows as one of two lines, where its letters would otherwise be smaller than the least
 * size.
 */
const SOLE_MAX_ROWS = 4;
/** Two ways to wrap a line count as equally wide when their widest rows differ by at most this share. */
const ROW_TIE = 0.04;
/**
 * A title that is too tall for its room is shown in fewer rows when its letters then have at least this share of their
 * size: whole phrases read better than slightly larger letters.
 */
const WORTH_A_ROW = 0.85;
/**
 * Letters in rows with a fault count with these shares of their size, so that slightly smaller letters without the fault
 * are preferred.
 */
const LONE_WORTH = 0.85;
const SPLIT_WORTH = 0.75;
/** A word that has a row of its own looks left behind when it is narrower than this share of the widest row. */
const LONE_WORD = 0.55;
/** After so many steps, lines that still don't fit shrink together. */
const SHRINK_STEPS = 6;
/** The least gap between the outlines of two rows, as a share of their size. */
const ROW_GAP = 0.25;
/** The share of an enlarged word's extra height by which the rows below it move down. */
const WORD_GROW_ASCENT = 1;

interface BlockLimits {
  /** The lowest end of the block. Null or absent when there is no limit. */
  floorY?: number | null;
  /** The highest top edge that the block may be moved to. */
  minTop: number;
}

/** The smallest factor to which enlarged words may shrink a block. */
const MIN_GROWN_RATIO = 0.3;

const liftOf = (bottom: number, top: number, { floorY, minTop }: BlockLimits) =>
  Number.isFinite(floorY) && bottom > floorY! ? Math.min(bottom - floorY!, Math.max(0, top - minTop)) : 0;

// ---- Folding one line -------------------------------------------------------------------------------------

/** All ways to divide `count` words into `rows` rows, beginning with the shortest first rows. */
function* cutPositions(count: number, rows: number, from = 1): Generator<number[]> {
  if (rows === 1) yield [];
  else {
    for (let cut = from; cut <= count - rows + 1; cut += 1) {
      for (const rest of cutPositions(count, rows - 1, cut + 1)) yield [cut, ...rest];
    }
  }
}

interface Folded {
  rows: string[];
  first: number;
  widest: number;
  narrowest: number;
  fits: boolean;
  /** The cost of the breaks that part words which belong together. */
  torn: number;
  /** Whether a short word stands alone. */
  isLone: boolean;
  /** Whether a verb, a number or a name is parted. */
  isSplit: boolean;
}

function isBetter(a: Folded, b: Folded, endsLong = false): boolean {
  if (a.fits !== b.fits) return a.fits;
  if (a.fits && a.torn !== b.torn) return a.torn < b.torn;
  if (Math.abs(a.widest - b.widest) > ROW_TIE * b.widest) return a.widest < b.widest;
  if (a.isLone !== b.isLone) return b.isLone;
  return a.first === b.first ? a.narrowest > b.narrowest : a.first > b.first !== endsLong;
}

/** The parts between which a line without spaces may break: Japanese phrases, or else single letters. */
function partsOfWord(text: string, count: number): string[] {
  const phrases = japanesePhrases(text);
  return phrases.length < count ? graphemesOf(text) : phrases;
}

/** Chinese may break before any character. Elsewhere a row that begins with a single letter has torn a word. */
const isWordStart = (part: string) => part.length > 1 || /^\p{Script=Han}$/u.test(part);

/** The best way to wrap a line into this many rows; null when it has fewer parts. */
function foldInto(
  count: number,
  line: TitleLineMeasure,
  size: number,
  available: number,
  spacing: number,
): Folded | null {
  if (count === 1) {
    const width = lineWidth(line, size, spacing);
    const widths = { first: width, widest: width, narrowest: width };
    return { rows: [line.text], ...widths, fits: width <= available, torn: 0, isLone: false, isSplit: false };
  }
  const words = line.text.split(' ').filter(Boolean);
  const joint = words.length > 1 ? ' ' : '';
  const tokens = joint ? words : partsOfWord(line.text, count);
  if (count > tokens.length) return null;

  const costs = joint ? breakCosts(words) : tokens.map((part) => (isWordStart(part) ? 0 : SPLIT));
  const widths = new Map<string, number>();
  const widthOf = (text: string) => {
    const width = widths.get(text) ?? lineWidth({ ...line, text }, size, spacing);
    widths.set(text, width);
    return width;
  };
  const fold = (cuts: number[]): Folded => {
    const bounds = [0, ...cuts, tokens.length];
    const rows = bounds.slice(1).map((to, row) => tokens.slice(bounds[row], to).join(joint));
    const all = rows.map(widthOf);
    const [narrowest, widest] = [Math.min(...all), Math.max(...all)];
    return {
      rows,
      first: all[0]!,
      widest,
      narrowest,
      isLone: joint !== '' && rows.some((row, at) => !row.includes(joint) && all[at]! < LONE_WORD * widest),
      isSplit: cuts.some((cut) => costs[cut]! >= SPLIT),
      fits: widest <= available,
      torn: cuts.reduce((sum, cut) => sum + (costs[cut]! < TORN ? 0 : costs[cut]!), 0),
    };
  };

  let best: Folded | null = null;
  for (const cuts of cutPositions(tokens.length, count)) {
    const folded = fold(cuts);
    if (!best || isBetter(folded, best, line.endsLong)) best = folded;
  }
  return best;
}

/**
 * Wraps a title line into as few rows as possible, without separating words that belong together, and with the longest
 * row as short as possible. Of equally good ways, it chooses the one with a longer first row and no very short row
 * below it.
 */
function foldLine(
  line: TitleLineMeasure,
  size: number,
  available: number,
  spacing: number,
  maxRows = TITLE_MAX_ROWS,
): Folded {
  let least = foldInto(1, line, size, available, spacing)!;
  for (let count = 2; count <= maxRows && !least.fits; count += 1) {
    const best = foldInto(count, line, size, available, spacing);
    if (best && (best.fits || best.widest < least.widest)) least = best;
  }
  return least;
}

/** The ways to wrap a line into this many rows, from the best one to the one with the largest letters. */
function foldings(count: number, line: TitleLineMeasure, size: number, spacing: number): Folded[] {
  const found: Folded[] = [];
  let next = foldInto(count, line, size, Infinity, spacing);
  while (next?.fits) {
    found.push(next);
    next = count > 1 ? foldInto(count, line, size, next.widest * (1 - ROW_TIE), spacing) : null;
  }
  return found;
}

/** The rows of a line, without a limit for its height. */
export const wrapTitleRows = (
  line: TitleLineMeasure | null,
  size: number,
  available: number,
  spacing = 0,
  maxRows = TITLE_MAX_ROWS,
): string[] => (line ? foldLine(line, size, available, spacing, maxRows).rows : []);

// ---- The block --------------------------------------------------------------------------------------------

/**
 * Places the rows of all lines, with the distances between lines that the style defines. The limits hold for the
 * letters, so fonts with small letters may be larger.
 */
export function layoutTitleRows(
  style: TitleStyleOptions,
  rows1: readonly string[],
  rows2: readonly string[],
  limits: BlockLimits,
  rows3: readonly string[] = [],
  { above: blankAbove, below: blankBelow } = blankEdgesOf([]),
  /** The least distance from one row's top to the next, relative to a row of this size. */
  leastPitch: (size: number) => number = () => 0,
): TitleStyleOptions {
  // The third line is placed even when it can't be measured. The other two then keep their places.
  const lines = titleLinesOf(style).map((line, index) => {
    const texts = [rows1, rows2, rows3][index]!;
    return { ...line, texts, count: index === 2 ? Math.max(1, texts.length) : texts.length };
  });

  const gapBetween = (upper: TitleLine, lower: TitleLine) =>
    upper.size > 0 ? Math.max(leastPitch(upper.size), (lower.top - upper.top) / upper.size) : 0;
  // Rows of one line stand no farther apart than the lines, else a line's last row would seem to belong to the next line.
  const shown = lines.filter(({ count }) => count > 0);
  const gaps = shown.slice(1).map((line, at) => gapBetween(shown[at]!, line));
  const pitch = Math.max(MIN_PITCH, Math.min(MAX_PITCH, ...gaps));

  const place = (top: number, ratio: number) => {
    const placed: { size: number; tops: number[] }[] = [];
    let above = -1;
    for (const [index, line] of lines.entries()) {
      const size = shrinkSize(line.size, ratio);
      let start = top;
      const upper = lines[above];
      if (upper) {
        start = placed[above]!.tops.at(-1)! + Math.round(placed[above]!.size * gapBetween(upper, line));
      }
      placed.push({
        size,
        tops: Array.from({ length: line.count }, (_, row) => start + rowPitch(size, row, pitch)),
      });
      if (line.count > 0) above = index;
    }
    const lowest = placed[above];
    return { placed, bottom: lowest ? lowest.tops.at(-1)! + lowest.size * (1 - blankBelow) : top };
  };

  const { top: start = 0, size = 0 } = lines.find((line) => line.count > 0) ?? {};
  const blank = size * blankAbove;
  const lift = Math.ceil(liftOf(place(start, 1).bottom, start + blank, limits));
  const inkTop = start - lift + blank;
  const ratio = shrinkRatio(inkTop, place(start - lift, 1).bottom, limits.floorY ?? null);
  const { placed } = place(Math.floor(inkTop - blank * ratio), ratio);
  return withTitleLines(
    style,
    lines.map(({ texts, top: ownTop }, index) => {
      const { size, tops } = placed[index]!;
      const rows = texts.map((text, row) => ({ text, marginV: tops[row]! }));
      return { size, top: tops[0] ?? ownTop, ...((index < 2 || rows.length > 0) && { rows }) };
    }),
  );
}

interface WrapOptions {
  fit?: boolean;
  /** A line gets another row only when its letters would otherwise be smaller than this. */
  leastSize?: number;
  /** Fewer rows aren't worth letters that become smaller than this. */
  captionSize?: number;
}

type Wrapped = Pick<Folded, 'rows' | 'widest' | 'torn' | 'isLone' | 'isSplit'>;
const UNMEASURED: Wrapped = { rows: [], widest: 0, torn: 0, isLone: false, isSplit: false };

function worthOf({ isLone, isSplit }: Wrapped): number {
  if (isSplit) return SPLIT_WORTH;
  return isLone ? LONE_WORTH : 1;
}

/** All lists that have one item from each of these lists, in their order. */
const combined = <Item>(lists: readonly (readonly Item[])[]): Item[][] =>
  lists.reduce<Item[][]>(
    (before, items) => before.flatMap((list) => items.map((item) => [...list, item])),
    [[]],
  );

/**
 * Null when the title fits as it is. Titles of three lines are always placed again, so that they end above the limit.
 */
export function wrapTitleStyle(
  style: TitleStyleOptions,
  measures: TitleMeasures,
  {
    fit = false,
    leastSize = Infinity,
    captionSize = 0,
    floorY,
    minTop,
    ...width
  }: TitleWidth & BlockLimits & WrapOptions,
): TitleStyleOptions | null {
  const three = hasLine3(style);
  const reversed = style.line2MarginV < style.line1MarginV;
  if (!measures.some(Boolean) || (reversed && (three || (measures[0] && measures[1])))) return null;

  const available = usableWidth(width);
  const spacing = width.spacing ?? 0;
  const lines = titleLinesOf(style);
  const isSole = leastSize < Infinity && measures.filter(Boolean).length === 1;
  const foldedIn = (maxRows = isSole ? SOLE_MAX_ROWS : TITLE_MAX_ROWS) =>
    lines.map(({ size }, index) => {
      const measure = measures[index];
      return measure ? foldLine(measure, Math.min(size, leastSize), available, spacing, maxRows) : UNMEASURED;
    });
  const folded = foldedIn();
  const blanks = blankEdgesOf(measures);
  const bottom = Math.max(
    ...lines.map(({ top, size }, index) =>
      folded[index]!.rows.length > 0 ? top + size * (1 - blanks.below) : 0,
    ),
  );
  const staysAbove = !Number.isFinite(floorY) || bottom <= floorY!;
  const isWhole = ({ rows, widest }: Wrapped, index: number) =>
    rows.length <= 1 &&
    (lines[index]!.size <= leastSize || widest * lines[index]!.size <= available * leastSize);
  if (!three && staysAbove && folded.every(isWhole)) return null;

  // Outlines are as wide around small letters as around large ones, so they would fill the gap between the small rows of a
  // wide frame.
  const ink = Math.max(
    ...measures.map((measure) => (measure?.ink ? measure.ink.bottom - measure.ink.top : 0)),
  );
  const leastPitch = (size: number) =>
    leastSize < Infinity && ink > 0 ? ink + ROW_GAP + (2 * (width.outline ?? 0)) / size : 0;

  /** `share` limits the lines to this share of their sizes. A line that is smaller for lack of width keeps its own. */
  const layOutAt = (way: readonly Wrapped[], share: number) => {
    const rowsOf = way.map(({ rows }) => rows);
    const sized = lines.map((line, index): TitleLine => {
      const measure = measures[index];
      if (!measure) return { ...line };
      const rows = rowsOf[index]!.map((text) => ({ ...measure, text }));
      const widest = rows.reduce((best, row) =>
        lineWidth(row, line.size, spacing) > lineWidth(best, line.size, spacing) ? row : best,
      );
      // The size has no lower limit here, since even a title that the user made large must stay inside the frame.
      const filled = fitSize(widest, line.size, available, spacing, 0);
      return { ...line, size: fit ? filled : Math.min(Math.round(share * line.size), filled) };
    });
    const [upper, lower] = sized as [TitleLine, TitleLine];
    if (leastSize < Infinity && measures[0] && measures[1]) {
      // A line that was wrapped would otherwise stand larger over one that was made smaller.
      upper.size = Math.min(
        upper.size,
        Math.round(lower.size * Math.max(1, lines[0]!.size / lines[1]!.size)),
      );
    }
    // Lines that kept their distance would stand farther apart than their rows. On a wide frame, where titles lie on the
    // video, it would show between their boxes.
    const apart = leastSize < Infinity ? 0 : MAX_PITCH;
    for (let at = 1; at < lines.length; at += 1) {
      const [above, own] = [lines[at - 1]!, sized[at - 1]!];
      const usual = lines[at]!.top - above.top;
      const closest = Math.min(usual, apart * own.size);
      sized[at]!.top = own.top + Math.round(Math.max(closest, (usual * own.size) / above.size));
    }
    if (fit) {
      const [first, second, third] = sized as [TitleLine, TitleLine, TitleLine?];
      const line2On = rowsOf[1]!.length > 0;
      second.top = first.top + rowPitch(first.size);
      if (third) third.top = line2On ? second.top + rowPitch(second.size) : first.top + rowPitch(first.size);
    }
    const [rows1, rows2, rows3] = rowsOf as [string[], string[], string[]?];
    const block = layoutTitleRows(
      withTitleLines(style, sized),
      rows1,
      rows2,
      { floorY, minTop },
      rows3,
      blanks,
      leastPitch,
    );
    const sizes = titleLinesOf(block).map(({ size }) => size);
    const ratios = sizes.map((size, index) => size / sized[index]!.size);
    return {
      block,
      sizes: sizes.filter((_, index) => measures[index]),
      ratio: Math.min(...ratios),
      isNarrowed: sized.some(({ size }, index) => size < Math.round(share * lines[index]!.size)),
    };
  };

  /** In a low room the larger lines shrink first, since one that is already small for its length would be hard to read. */
  const layOut = (way: readonly Wrapped[]) => {
    const whole = layOutAt(way, 1);
    let [laid, share] = [whole, 1];
    for (let step = 0; step < SHRINK_STEPS && !fit && laid.isNarrowed && laid.ratio < 1; step += 1) {
      share *= laid.ratio;
      laid = layOutAt(way, share);
    }
    return {
      ...laid,
      way,
      isShrunk: whole.ratio < 1,
      worth: Math.min(...way.map(worthOf)),
      torn: way.reduce((sum, line) => sum + line.torn, 0),
    };
  };

  const wrapped = layOut(folded);
  // Where the room is too low for so many rows, lines that aren't wrapped may keep larger letters.
  const flat = wrapped.isShrunk ? layOut(foldedIn(1)) : wrapped;
  const smallestOf = ({ sizes }: typeof flat) => Math.min(...sizes);
  const isWorthFewer = (fewer: typeof flat, more: typeof flat) =>
    smallestOf(fewer) >= WORTH_A_ROW * smallestOf(more) &&
    (smallestOf(fewer) >= captionSize || smallestOf(more) < captionSize);
  const even = isWorthFewer(flat, wrapped) ? flat : wrapped;
  // The rows were counted for letters that the room is too low for. Fewer of them may have letters as large.
  const others = wrapped.isShrunk
    ? combined(
        folded.map(({ rows }, index) =>
          rows.length === 0
            ? [UNMEASURED]
            : rows.map((_, at) => foldInto(at + 1, measures[index]!, lines[index]!.size, Infinity, spacing)!),
        ),
      )
    : [];
  const rowCount = ({ way }: typeof even) => way.reduce((sum, { rows }) => sum + rows.length, 0);
  const usual = others
    .map(layOut)
    .filter(({ worth, torn }) => worth >= even.worth && torn <= even.torn)
    .reduce((best, next) => {
      const isBetter = rowCount(next) < rowCount(best) ? isWorthFewer(next, best) : !isWorthFewer(best, next);
      return isBetter ? next : best;
    }, even);
  if (usual.worth === 1) return usual.block;

  // Only rows with a fault give way to others, so that titles of finished projects stay as they were. No other words may
  // be torn for it. A title of one line may get another row, since its letters would have to be small without it.
  const choices = usual.way.map(({ rows }, index) => {
    const most = isSole ? SOLE_MAX_ROWS : rows.length;
    return rows.length === 0
      ? [UNMEASURED]
      : Array.from({ length: most }, (_, at) =>
          foldings(at + 1, measures[index]!, lines[index]!.size, spacing),
        ).flat();
  });
  /**
   * How well the rows read, multiplied by the size of the letters that lose most. That loss counts less where the largest
   * line keeps its size, since a small line beside a large one looks intended. No letters need more than the least size
   * for which another row is made.
   */
  const merit = ({ worth, sizes }: typeof usual) => {
    const kept = sizes.map((size, index) => size / Math.min(leastSize, usual.sizes[index]!));
    const smallest = Math.min(1, ...kept);
    const ofLargest = kept[sizes.indexOf(Math.max(...sizes))]!;
    return worth * (ofLargest > 1 - ROW_TIE ? Math.sqrt(smallest) : smallest);
  };
  return combined(choices)
    .map(layOut)
    .filter(({ worth, torn }) => worth > usual.worth && torn <= usual.torn)
    .reduce((best, next) => (merit(next) > merit(best) ? next : best), usual).block;
}

// ---- Enlarged words ---------------------------------------------------------------------------------------

/** The scale of the largest word in a text, relative to its line. */
export function tallestWord(text: string, keywords: readonly EmphasisKeyword[] | undefined): number {
  return Math.max(1, ...splitEmphasisSpans(text, keywords, 'title').map(({ scale }) => scale ?? 1));
}

/** Moves rows down that lie below an enlarged word. `growOf` returns the word's scale minus 1. */
export function growTitleRows(
  style: TitleStyleOptions,
  texts: { line1?: string | null; line2?: string | null; line3?: string | null },
  growOf: (text: string) => number,
  { floorY = null, minTop = 0 }: Partial<BlockLimits> = {},
): TitleStyleOptions {
  const lines = titleLinesOf(style);
  const rows = [texts.line1, texts.line2, texts.line3]
    .flatMap((text, index) => {
      const line = lines[index];
      if (!text || !line) return [];
      return drawnRows(line, text).map((row, at) => ({
        index,
        at,
        size: line.size,
        top: row.marginV,
        grow: Math.max(0, growOf(row.text)),
      }));
    })
    .sort((a, b) => a.top - b.top);
  if (!rows.some((row) => row.grow > 0)) return style;

  let shift = 0;
  for (const row of rows) {
    row.top += shift;
    shift += Math.round(row.grow * row.size * WORD_GROW_ASCENT);
  }
  const top = rows[0]!.top;
  const sizeAt = (size: number, ratio: number) => Math.max(8, Math.round(size * ratio));
  const bottomAt = (ratio: number, up: number, grown = true) =>
    Math.max(
      ...rows.map((row) => {
        const height = sizeAt(row.size, ratio) * (grown ? 1 + row.grow : 1);
        return top - up + Math.round((row.top - top) * ratio) + Math.round(height);
      }),
    );

  const up = liftOf(bottomAt(1, 0), top, { floorY, minTop });
  let ratio = 1;
  if (floorY !== null && bottomAt(1, up) > floorY) {
    const span = bottomAt(1, up) - (top - up);
    ratio = Math.max(MIN_GROWN_RATIO, (floorY - (top - up)) / span);
    // Rounding can leave the block a few pixels too tall, so it shrinks in small steps until it fits.
    for (let step = 0; step < 64 && ratio > MIN_GROWN_RATIO && bottomAt(ratio, up) > floorY; step += 1) {
      ratio -= 1 / span;
    }
  }

  const wordGrowBottom = bottomAt(ratio, up) - bottomAt(ratio, up, false);
  const grown = lines.map((line, index): TitleLine => {
    const own = rows.filter((row) => row.index === index).sort((a, b) => a.at - b.at);
    const [first] = own;
    if (!first) return line;
    const tops = own.map((row) => top - up + Math.round((row.top - top) * ratio));
    return {
      size: ratio === 1 ? line.size : sizeAt(line.size, ratio),
      top: tops[0]!,
      ...(line.rows && { rows: line.rows.map((row, at) => ({ ...row, marginV: tops[at]! })) }),
    };
  });
  return { ...withTitleLines(style, grown), ...(wordGrowBottom > 0 && { wordGrowBottom }) };
}
