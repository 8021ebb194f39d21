/**
 * Which words of a title or caption stand out. A match is widened to whole words: Korean particles hang on to
 * the word before them, and a word that is half in one colour and half in another looks broken.
 *
 * Positions count UTF-16 units. The cut depends on the keywords' texts, order, switches and targets, never on
 * their colours.
 */
import { FONT_PRESET_ORDER } from '#media/shorts-font-presets.ts';
import { drawableText } from '#shared/letters.ts';
import type {
  EmphasisKeyword,
  EmphasisSpan,
  EmphasisTarget,
  TextRange,
} from '#shared/render/caption-types.ts';

const WORD_SCALE_MIN = 0.8;
const WORD_SCALE_MAX = 1.6;
const WORD_FONT_PRESETS: readonly string[] = FONT_PRESET_ORDER;

const MAX_KEYWORDS = 10;

const isInsideWord = (character: string | undefined) => character !== undefined && /\S/.test(character);

export function expandToWordBoundary(text: string, start: number, end: number): TextRange {
  let from = start;
  let to = end;
  while (isInsideWord(text[from - 1])) from -= 1;
  while (isInsideWord(text[to])) to += 1;
  return { from, to };
}

/** The keywords that take part for a target, longest first, so that a phrase wins over a word of it. */
function getEnabledEmphasisKeywords(keywords: unknown, target: EmphasisTarget): EmphasisKeyword[] {
  if (!Array.isArray(keywords)) return [];
  return keywords
    .filter(
      (keyword: Partial<EmphasisKeyword> | null): keyword is EmphasisKeyword =>
        typeof keyword?.text === 'string' &&
        keyword.text.trim() !== '' &&
        keyword.enabled !== false &&
        [target, 'both'].includes(keyword.applyTo ?? 'both'),
    )
    .slice(0, MAX_KEYWORDS)
    .map((keyword) => ({ ...keyword, text: drawableText(keyword.text) }))
    .filter(({ text }) => text.trim() !== '')
    .sort((a, b) => b.text.length - a.text.length);
}

/** The size and font a title word has of its own. */
function wordLookOf({ scale, fontPreset }: EmphasisKeyword): Pick<EmphasisSpan, 'scale' | 'fontPreset'> {
  const scaled =
    typeof scale === 'number' && scale !== 1 && scale >= WORD_SCALE_MIN && scale <= WORD_SCALE_MAX;
  return {
    ...(scaled && { scale }),
    ...(fontPreset !== undefined && WORD_FONT_PRESETS.includes(fontPreset) && { fontPreset }),
  };
}

/** A phrase is the same phrase when a caption's line breaks in the middle of it. Every position stays. */
const flatten = (text: string) => text.replaceAll('\n', ' ');

/** The first keyword to occur in a flattened text from `cursor` on; at the same place the first of the list. */
function findNext(text: string, keywords: readonly EmphasisKeyword[], cursor: number) {
  let next: { keyword: EmphasisKeyword; start: number } | null = null;
  for (const keyword of keywords) {
    const start = text.indexOf(flatten(keyword.text), cursor);
    if (start >= 0 && (!next || start < next.start)) next = { keyword, start };
  }
  return next;
}

/** Cuts a text into plain and emphasised spans that join to the text exactly. */
export function splitEmphasisSpans(
  value: unknown,
  keywords: unknown,
  target: EmphasisTarget,
): EmphasisSpan[] {
  const text = String(value ?? '');
  const active = text.trim() === '' ? [] : getEnabledEmphasisKeywords(keywords, target);
  const spans: EmphasisSpan[] = [];
  const flat = flatten(text);
  let done = 0;
  let cursor = 0;
  for (let hit = findNext(flat, active, 0); hit; hit = findNext(flat, active, cursor)) {
    const end = hit.start + hit.keyword.text.length;
    const { from, to } = expandToWordBoundary(text, hit.start, end);
    if (from < done) {
      // The first match of a word has it.
      cursor = Math.max(done, end);
      continue;
    }
    if (from > done) spans.push({ text: text.slice(done, from), color: null });
    const look = {
      color: hit.keyword.color ?? null,
      ...(target === 'title' && wordLookOf(hit.keyword)),
    };
    // Lines may be drawn apart, so each has its own part of the phrase.
    for (const part of text.slice(from, to).split(/(\n)/)) {
      spans.push(part === '\n' ? { text: part, color: null } : { text: part, ...look });
    }
    done = to;
    cursor = to;
  }
  if (done < text.length) spans.push({ text: text.slice(done), color: null });
  return spans;
}
