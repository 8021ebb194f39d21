/**
 * Divides a caption's text into the pieces (chunks) that appear one after another, and breaks each piece into lines.
 * Render, stage, caption panel and the page's design sample all use this module, so that they break at the same places.
 */
import { isChurch } from '#shared/edition.ts';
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
  getCaptionLineMeasure,
  getVisibleCaptionLength,
  layoutPhraseLines,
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

import { BEST_BREAK, breakCost, readsOnTwoLines, WORD_GAP } from './korean-breaks.ts';

export { isBadKoreanBreak } from './korean-breaks.ts';

/** Marks such as "." and ":" end a phrase only before white space, so that 11:00, 29,900 and 3.5 stay whole. */
const PHRASE_ENDS = /[.!?…,;:](?=\s|$)|[。！？]+|[，；：]/g;
const CHURCH_PHRASE_ENDS = /[.!?。！？…]+|[,，;；:：]/g;

export function splitCaptionTextIntoPhrases(text: unknown): string[] {
  const clean = normalizeCaptionText(text);
  const phrases: string[] = [];
  let from = 0;
  for (const mark of clean.matchAll(isChurch() ? CHURCH_PHRASE_ENDS : PHRASE_ENDS)) {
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
 * The cost of the line break inside a chunk. It is lower than that of a break between chunks, since both lines are
 * visible together.
 */
function lineBreakCost(words: readonly string[], budget: number): number {
  const [first = ''] = layoutPhraseLines(words.join(' '), budget, 2, true) ?? [];
  const at = first.split(WORD_GAP).length;
  return at < words.length ? Math.max(0, breakCost(words, at)) ** 2 : 0;
}

/** Moves words between chunks until the chunks are as even as possible. Their number stays the same. */
export function rebalanceCaptionRenderChunks(
  chunks: readonly string[],
  budget: number,
  maxLines: number,
): string[] {
  const words = collapse(chunks.join(' ')).split(WORD_GAP).filter(Boolean);
  const count = words.length;
  if (chunks.length < 2 || count < chunks.length) return [...chunks];
  const ideal = getCaptionLineMeasure(words.join(' ')) / chunks.length;

  /**
   * The cost of each possible chunk, by its first word and its number of words. It grows with the squared distance from
   * the ideal length.
   */
  const misses = words.map((_, start) => {
    const fill = createLineFill(budget, maxLines);
    const row: number[] = [];
    let measure = 0;
    for (let end = start; end < count && fill.add(words[end]!); end++) {
      measure = extendMeasure(measure, ` ${words[end]}`);
      const broken = end + 1 < count ? (breakCost(words, end + 1) - BEST_BREAK) ** 2 : 0;
      const torn = fill.lines.length > 1 ? lineBreakCost(words.slice(start, end + 1), budget) : 0;
      row.push((measure - ideal) ** 2 + broken + torn);
    }
    return row;
  });

  let costs = new Float64Array(count + 1).fill(Number.POSITIVE_INFINITY);
  costs[0] = 0;
  const cuts = chunks.map(() => new Int32Array(count + 1));
  for (const cut of cuts) {
    const next = new Float64Array(count + 1).fill(Number.POSITIVE_INFINITY);
    for (let start = 0; start < count; start++) {
      const cost = costs[start]!;
      if (cost === Number.POSITIVE_INFINITY) continue;
      const row = misses[start]!;
      for (let taken = 0; taken < row.length; taken++) {
        const end = start + taken + 1;
        if (cost + row[taken]! < next[end]!) {
          next[end] = cost + row[taken]!;
          cut[end] = start;
        }
      }
    }
    costs = next;
  }
  if (costs[count] === Number.POSITIVE_INFINITY) return [...chunks];

  const balanced: string[] = [];
  let end = count;
  for (const cut of cuts.toReversed()) {
    balanced.push(words.slice(cut[end], end).join(' '));
    end = cut[end]!;
  }
  return balanced.reverse();
}

const flatten = (text: unknown) => collapse(normalizeCaptionText(text));

/** Divides a caption into cue texts with their line breaks. Every word appears in exactly one cue. */
export function splitCaptionTextIntoRenderChunks(
  text: unknown,
  layout: string | undefined,
  options: CaptionTextOptions = {},
): string[] {
  const budget = getCaptionRenderMaxLineChars(layout, options);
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

  const merged = mergeShortCaptionRenderChunks(chunks, budget, maxLines).flatMap((chunk) => {
    const lines = layoutPhraseLines(chunk, budget, maxLines, true);
    return !lines || readsOnTwoLines(lines) ? chunk : rebalanceCaptionRenderChunks(lines, budget, maxLines);
  });
  return rebalanceCaptionRenderChunks(merged, budget, maxLines)
    .map((chunk) => wrapEditedCaptionTextForRender(chunk, layout, options))
    .filter(Boolean);
}

/**
 * The text as one cue of at most two lines. When the text doesn't fit, only its first chunk is returned, so callers
 * must compare the visible lengths.
 */
export function wrapEditedCaptionTextForRender(
  text: unknown,
  layout: string | undefined,
  options: CaptionTextOptions = {},
): string {
  const flat = flatten(text);
  const budget = getCaptionRenderMaxLineChars(layout, options);
  if (shouldPreferSingleLineCaption(layout, options) && getVisibleCaptionLength(flat) <= budget) return flat;
  const lines =
    layoutPhraseLines(flat, budget, 2, shouldBalanceCaptionLines(text, options)) ??
    splitPhraseIntoLines(splitCaptionPhraseIntoRenderChunks(flat, budget)[0]!, budget, 2)!;
  return lines.join('\n');
}
