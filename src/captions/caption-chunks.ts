/**
 * Divides a caption's text into the pieces (chunks) that appear one after another, and breaks each piece into lines.
 * Render, stage, caption panel and the page's design sample all use this module, so that they break at the same places.
 */
import { isShortened } from '#shared/letters.ts';
import type { CaptionTextOptions } from '#shared/render/caption-types.ts';
import {
  getCaptionRenderMaxLineChars,
  shouldBalanceCaptionLines,
  shouldPreferSingleLineCaption,
} from './caption-line-budget.ts';
import {
  collapse,
  createLineFill,
  extendMeasure,
  findLineBreak,
  getCaptionLineMeasure,
  getVisibleCaptionLength,
  layoutPhraseLines,
  measureWords,
  missingWidth,
  normalizeCaptionText,
  splitLongToken,
  splitPhraseIntoLines,
} from './caption-lines.ts';

export {
  getCaptionAspectFontBoost,
  getCaptionEventMarginV,
  getCaptionRenderMaxLineChars,
  shouldBalanceCaptionLines,
  shouldPreferSingleLineCaption,
} from './caption-line-budget.ts';
export {
  countCaptionTextLines,
  getCaptionLineMeasure,
  getVisibleCaptionLength,
  layoutPhraseLines,
  normalizeCaptionText,
  splitPhraseIntoLines,
} from './caption-lines.ts';

import { BEST_BREAK, TORN, WORD_GAP } from './korean-breaks.ts';

export { isBadKoreanBreak } from './korean-breaks.ts';

/** Marks such as "." and ":" end a phrase only before white space, so that 11:00, 29,900 and 3.5 stay whole. */
const PHRASE_ENDS = /[.!?…,;:](?=\s|$)|[。！？]+|[，；：]/g;

export function splitCaptionTextIntoPhrases(text: string): string[] {
  const clean = normalizeCaptionText(text);
  const phrases: string[] = [];
  let from = 0;
  for (const mark of clean.matchAll(PHRASE_ENDS)) {
    const to = mark.index + mark[0].length;
    phrases.push(clean.slice(from, to));
    from = to;
  }
  phrases.push(clean.slice(from));
  return phrases.map((phrase) => phrase.trim()).filter(Boolean);
}

const joinWords = (first: string, second: string) => (first ? `${first} ${second}` : second);

/** Divides a phrase that is too long for one chunk. */
function splitCaptionPhraseIntoRenderChunks(text: string, budget: number, maxLines = 2): string[] {
  const words = text
    .split(WORD_GAP)
    .flatMap((word) => (getCaptionLineMeasure(word) > budget ? splitLongToken(word, budget) : word))
    .filter(Boolean);
  const chunks: string[] = [];
  let fill = createLineFill(budget, maxLines);
  let chunk = '';
  for (const word of words) {
    if (!fill.add(word)) {
      chunks.push(chunk);
      chunk = '';
      fill = createLineFill(budget, maxLines);
      fill.add(word);
    }
    chunk = joinWords(chunk, word);
  }
  return chunk ? [...chunks, chunk] : chunks;
}

/** Joins a very short chunk to the one before it, when both fit together. */
export function mergeShortCaptionRenderChunks(
  chunks: readonly string[],
  budget: number,
  maxLines = 2,
): string[] {
  const short = Math.max(7, Math.min(11, budget - 2));
  const merged: string[] = [];
  for (const chunk of chunks) {
    const last = merged.at(-1);
    const joined = collapse(`${last} ${chunk}`);
    if (
      last !== undefined &&
      (getVisibleCaptionLength(chunk) < short || getVisibleCaptionLength(last) < short) &&
      splitPhraseIntoLines(joined, budget, maxLines)
    ) {
      merged[merged.length - 1] = joined;
    } else {
      merged.push(chunk);
    }
  }
  return merged;
}

/**
 * Weights of the disadvantages of a division into chunks. The squared costs of the breaks between chunks are added to
 * them.
 */
const PENALTIES = {
  /** Weight of a chunk's squared difference from the average length. */
  uneven: 0.25,
  /** Weight of the squared number of characters that a chunk lacks to `SHORT_CHUNK`. */
  short: 8,
  /** Added for each chunk. */
  chunk: 12,
  /** Weight of the squared cost of a line break inside a chunk. */
  line: 1.5,
  /** Weight of the characters that a line inside a chunk lacks, such as one with a single short word. */
  lone: 5,
  /** Added for a chunk with a sentence, or the end of one, and the beginning of the next. */
  straddling: 400,
};
/** Matches the last word of a sentence. A number with a full stop counts the steps of a list. */
export const SENTENCE_END = /[^\d\s][.!?。！？]+["'”’)\]」』]*$/;
/** Caption characters. A shorter chunk would be visible too briefly. */
const SHORT_CHUNK = 7;
/** Caption characters. A sentence as short as "끝." may stand with the end of the one before it. */
const SHORT_SENTENCE = 3;

/**
 * Moves words between chunks until the chunks are even, end where a reader pauses, and begin with a sentence where one
 * begins. Up to `spare` chunks are added where that keeps together what belongs together.
 */
export function rebalanceCaptionRenderChunks(
  chunks: readonly string[],
  budget: number,
  maxLines: number,
  spare = 0,
): string[] {
  const measured = measureWords(collapse(chunks.join(' ')), budget);
  const { words, costs: breaks } = measured;
  const count = words.length;
  const endsSentence = words.map(
    (word, at) =>
      at === count - 1 ||
      (SENTENCE_END.test(word) && !isShortened(word, words[at + 1]!) && breaks[at + 1]! < TORN),
  );
  const sentences = endsSentence.filter(Boolean).length;
  const most = Math.min(count, chunks.length + (spare > 0 ? spare + sentences - 1 : 0));
  if (most < 2 || count < chunks.length) return [...chunks];

  /**
   * The costs of the breaks between chunks. Two rows are visible together, but 올해의 at the end of a chunk would wait for its
   * noun.
   */
  const gaps = breaks.map((cost, at) => (/의$/.test(words[at - 1] ?? '') ? Math.max(cost, TORN) : cost));

  /** The cost of each possible chunk, by its first word and its number of words. */
  const costs = words.map((_, start) => {
    const fill = createLineFill(budget, maxLines);
    const row: number[] = [];
    const isBegun = start > 0 && !endsSentence[start - 1];
    let measure = 0;
    /** The first word of the next sentence, once the chunk reaches it. */
    let next: number | null = null;
    for (let end = start + 1; end <= count && fill.add(words[end - 1]!); end++) {
      if (end > start + 1 && endsSentence[end - 2]) next ??= end - 1;
      const isWhole = next !== null && endsSentence[end - 1]!;
      const isShort = isWhole && getCaptionLineMeasure(words.slice(next!, end).join(' ')) < SHORT_SENTENCE;
      measure = extendMeasure(measure, ` ${words[end - 1]}`);
      const line = fill.lines.length > 1 ? findLineBreak(measured, start, end) : null;
      row.push(
        PENALTIES.uneven * measure ** 2 +
          PENALTIES.short * Math.max(0, SHORT_CHUNK - measure) ** 2 +
          (end < count ? (gaps[end]! - BEST_BREAK) ** 2 : 0) +
          // Both lines are visible together, so a good break between them costs nothing.
          (line === null ? 0 : PENALTIES.line * Math.max(0, breaks[line]!) ** 2) +
          (line === null ? 0 : PENALTIES.lone * missingWidth(measured, start, line, end)) +
          (next !== null && (isBegun ? !isShort : !isWhole) ? PENALTIES.straddling : 0),
      );
    }
    return row;
  });

  const whole = getCaptionLineMeasure(words.join(' '));
  const cuts: Int32Array[] = [];
  let sums = new Float64Array(count + 1).fill(Number.POSITIVE_INFINITY);
  sums[0] = 0;
  let lowest = Number.POSITIVE_INFINITY;
  let best = 0;
  for (let made = 1; made <= most; made++) {
    const cut = new Int32Array(count + 1);
    const next = new Float64Array(count + 1).fill(Number.POSITIVE_INFINITY);
    for (let start = 0; start < count; start++) {
      const sum = sums[start]!;
      if (sum === Number.POSITIVE_INFINITY) continue;
      const row = costs[start]!;
      for (let taken = 0; taken < row.length; taken++) {
        const end = start + taken + 1;
        if (sum + row[taken]! < next[end]!) {
          next[end] = sum + row[taken]!;
          cut[end] = start;
        }
      }
    }
    sums = next;
    cuts.push(cut);
    // Subtracting this share turns the sum of squared lengths into the sum of squared differences from the average
    // length.
    const sum = sums[count]! - (PENALTIES.uneven * whole ** 2) / made + PENALTIES.chunk * made;
    if (made >= chunks.length && sum < lowest) {
      lowest = sum;
      best = made;
    }
  }
  if (best === 0) return [...chunks];

  const balanced: string[] = [];
  let end = count;
  for (const cut of cuts.slice(0, best).toReversed()) {
    balanced.push(words.slice(cut[end], end).join(' '));
    end = cut[end]!;
  }
  return balanced.reverse();
}

const flatten = (text: string) => collapse(normalizeCaptionText(text));

/**
 * Lays a text out with the usual number of characters per line. While a line is wider than the frame, because of large
 * letters, their spacing or many capitals, it is laid out again with fewer.
 */
export function layOutInFrame<Laid extends readonly string[] | null>(
  layout: string | undefined,
  options: CaptionTextOptions,
  layOut: (budget: number) => Laid,
): Laid {
  const { widthShare = () => 0 } = options;
  let budget = getCaptionRenderMaxLineChars(layout, options);
  for (;;) {
    const laid = layOut(budget);
    const tooWide = (laid ?? []).flatMap((text) => text.split('\n')).filter((line) => widthShare(line) > 1);
    if (tooWide.length === 0 || budget === 1) return laid;
    const fitting = tooWide.map((line) => Math.floor(getCaptionLineMeasure(line) / widthShare(line)));
    budget = Math.max(1, Math.min(budget - 1, ...fitting));
  }
}

/** Divides a caption into cue texts with their line breaks. Every word appears in exactly one cue. */
export const splitCaptionTextIntoRenderChunks = (
  text: string,
  layout: string | undefined,
  options: CaptionTextOptions = {},
): string[] => layOutInFrame(layout, options, (budget) => splitIntoChunks(text, budget, layout, options));

/** The same with as few cues as possible, for speech that leaves no time for more. */
export const splitCaptionTextIntoFewestChunks = (
  text: string,
  layout: string | undefined,
  options: CaptionTextOptions = {},
): string[] =>
  layOutInFrame(layout, options, (budget) => {
    const maxLines = shouldPreferSingleLineCaption(layout, options) ? 1 : 2;
    const chunks = splitCaptionPhraseIntoRenderChunks(flatten(text), budget, maxLines);
    return rebalanceCaptionRenderChunks(chunks, budget, maxLines).map((chunk) =>
      wrapChunk(chunk, budget, layout, options),
    );
  });

function splitIntoChunks(
  text: string,
  budget: number,
  layout: string | undefined,
  options: CaptionTextOptions,
): string[] {
  const maxLines = shouldPreferSingleLineCaption(layout, options) ? 1 : 2;
  const fits = (piece: string) => splitPhraseIntoLines(piece, budget, maxLines) !== null;

  const chunks: string[] = [];
  let pending = '';
  for (const phrase of splitCaptionTextIntoPhrases(flatten(text))) {
    if (fits(joinWords(pending, phrase))) {
      pending = joinWords(pending, phrase);
      continue;
    }
    if (pending) chunks.push(pending);
    pending = '';
    if (fits(phrase)) pending = phrase;
    else chunks.push(...splitCaptionPhraseIntoRenderChunks(phrase, budget, maxLines));
  }
  if (pending) chunks.push(pending);

  const merged = mergeShortCaptionRenderChunks(chunks, budget, maxLines);
  return rebalanceCaptionRenderChunks(merged, budget, maxLines, Math.ceil(merged.length / 3))
    .map((chunk) => wrapChunk(chunk, budget, layout, options))
    .filter(Boolean);
}

/**
 * The text as one cue of at most two lines. When the text doesn't fit, only its first chunk is returned, so callers
 * must compare the visible lengths.
 */
export const wrapEditedCaptionTextForRender = (
  text: string,
  layout: string | undefined,
  options: CaptionTextOptions = {},
): string => layOutInFrame(layout, options, (budget) => [wrapChunk(text, budget, layout, options)])[0]!;

/** Chinese and Japanese marks are as wide as a letter, so no space follows them. */
const withoutWideGaps = (text: string) =>
  text.replace(/(?<=[。！？，；：]) (?=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])/gu, '');

function wrapChunk(
  text: string,
  budget: number,
  layout: string | undefined,
  options: CaptionTextOptions,
): string {
  const flat = flatten(text);
  if (shouldPreferSingleLineCaption(layout, options) && getVisibleCaptionLength(flat) <= budget)
    return withoutWideGaps(flat);
  const lines =
    layoutPhraseLines(flat, budget, 2, shouldBalanceCaptionLines(text, options)) ??
    splitPhraseIntoLines(splitCaptionPhraseIntoRenderChunks(flat, budget)[0]!, budget, 2)!;
  return withoutWideGaps(lines.join('\n'));
}
