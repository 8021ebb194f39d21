/**
 * Finds the emphasised words of a title or caption. A match is extended to whole words, because Korean particles are
 * attached to the word before them, and a word in two colours would look wrong.
 * Positions count UTF-16 units. Colours have no influence on how the text is divided.
 */
import { FONT_PRESET_ORDER } from '#media/shorts-font-presets.ts';
import { drawableText, placeOfWord } from '#shared/letters.ts';
import { MAX_EMPHASIS_WORDS } from '#shared/project/editor-limits.ts';
import type {
  EmphasisKeyword,
  EmphasisSpan,
  EmphasisTarget,
  TextRange,
} from '#shared/render/caption-types.ts';

const WORD_SCALE_MIN = 0.8;
const WORD_SCALE_MAX = 1.6;
const WORD_FONT_PRESETS: readonly string[] = FONT_PRESET_ORDER;

const isInsideWord = (character: string | undefined) => character !== undefined && /\S/.test(character);

export function expandToWordBoundary(text: string, start: number, end: number): TextRange {
  let from = start;
  let to = end;
  while (isInsideWord(text[from - 1])) from -= 1;
  while (isInsideWord(text[to])) to += 1;
  return { from, to };
}

/**
 * The active keywords for titles or captions, the longest first, so that a phrase takes precedence over a single word
 * of it.
 */
function getEnabledEmphasisKeywords(
  keywords: readonly EmphasisKeyword[],
  target: EmphasisTarget,
): EmphasisKeyword[] {
  return keywords
    .filter(
      ({ enabled, applyTo = 'both' }) => enabled !== false && (applyTo === 'both' || applyTo === target),
    )
    .slice(0, MAX_EMPHASIS_WORDS)
    .map((keyword) => ({ ...keyword, text: drawableText(keyword.text) }))
    .filter(({ text }) => text.trim() !== '')
    .sort((a, b) => b.text.length - a.text.length);
}

/** The size and font that the user chose for a title word. */
function wordLookOf({ scale, fontPreset }: EmphasisKeyword): Pick<EmphasisSpan, 'scale' | 'fontPreset'> {
  const scaled = scale !== undefined && scale !== 1 && scale >= WORD_SCALE_MIN && scale <= WORD_SCALE_MAX;
  return {
    ...(scaled && { scale }),
    ...(fontPreset !== undefined && WORD_FONT_PRESETS.includes(fontPreset) && { fontPreset }),
  };
}

/** Replaces line breaks by spaces, so that a phrase is found across two lines. All positions stay the same. */
const flatten = (text: string) => text.replaceAll('\n', ' ');

/**
 * The keyword that occurs first in the text from `cursor` on. At the same position the earlier one in the list is
 * chosen.
 */
function findNext(text: string, keywords: readonly EmphasisKeyword[], cursor: number) {
  let next: { keyword: EmphasisKeyword; start: number } | null = null;
  for (const keyword of keywords) {
    const start = placeOfWord(text, flatten(keyword.text), cursor);
    if (start >= 0 && (!next || start < next.start)) next = { keyword, start };
  }
  return next;
}

/** Splits a text into plain and emphasised parts. Joined together they give the same text. */
export function splitEmphasisSpans(
  text: string,
  keywords: readonly EmphasisKeyword[] = [],
  target: EmphasisTarget,
): EmphasisSpan[] {
  const active = text.trim() === '' ? [] : getEnabledEmphasisKeywords(keywords, target);
  const spans: EmphasisSpan[] = [];
  const flat = flatten(text);
  let done = 0;
  let cursor = 0;
  for (let hit = findNext(flat, active, 0); hit; hit = findNext(flat, active, cursor)) {
    const end = hit.start + hit.keyword.text.length;
    const { from, to } = expandToWordBoundary(text, hit.start, end);
    if (from < done) {
      // A word belongs to the first keyword that matched it.
      cursor = Math.max(done, end);
      continue;
    }
    if (from > done) spans.push({ text: text.slice(done, from), color: null });
    const look = {
      color: hit.keyword.color,
      ...(target === 'title' && wordLookOf(hit.keyword)),
    };
    // Lines may be drawn separately, so each gets its own part of the phrase.
    for (const part of text.slice(from, to).split(/(\n)/)) {
      spans.push(part === '\n' ? { text: part, color: null } : { text: part, ...look });
    }
    done = to;
    cursor = to;
  }
  if (done < text.length) spans.push({ text: text.slice(done), color: null });
  return spans;
}
