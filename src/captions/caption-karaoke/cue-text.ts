/**
 * Writes animated captions word by word in one event, with a group of tags before each word. Tags apply to all text
 * after them, so every word first sets its resting state; otherwise it would move with the word before it. Emphasised
 * words keep their own colour.
 */
import { assColorHex, colorLuminance, getAssOverrideColor } from '#ass/ass-colour.ts';
import { CAPTION_BASE_TAGS } from '#ass/ass-text.ts';
import { splitEmphasisSpans } from '#ass/emphasis-spans.ts';
import { contrastRatio, MIN_LIGHT_CONTRAST } from '#ass/light-ink.ts';
import type {
  CueAnimationOptions,
  EmphasisKeyword,
  EmphasisTarget,
  TextRange,
  WordToken,
} from '#shared/render/caption-types.ts';
import { tokenizeCueWords } from './word-timings.ts';

/** The scale of captions at rest, in percent. Every change of size returns to it. */
export const BASE_SCALE = 103;

export const scaleTags = (percent: number) => `\\fscx${percent}\\fscy${percent}`;

/** A gradual change of tags, in milliseconds after the event's start in the document. */
export const transform = (from: number, to: number, tags: string) => `\\t(${from},${to},${tags})`;

/**
 * A sudden change of tags. A change at the event's start is written without a time, because the renderer takes an end
 * of 0 for the event's end and would spread the change over the whole event.
 */
export const switchAt = (ms: number, tags: string) => (ms <= 0 ? tags : transform(ms, ms, tags));

/** The transparency of a style colour, in the form of override tags. */
export function toOverrideAlpha(assColor: string | undefined): string {
  return `&H${/^&H([\da-f]{2})[\da-f]{6}$/i.exec(assColor ?? '')?.[1]?.toUpperCase() ?? '00'}&`;
}

/** Converts a style colour to the form of override tags. Colours already in that form are accepted. */
export function toOverrideColor(color: string | undefined): string {
  const [, override, style] = /^&H(?:([\da-f]{6})&|[\da-f]{2}([\da-f]{6}))$/i.exec(color ?? '') ?? [];
  return `&H${override ?? style ?? 'FFFFFF'}&`;
}

/** The colour tag for a word on a box, when its own colour would be unreadable there: white on yellow turns dark. */
export function inkOnBox({
  baseColor,
  activeColor,
}: Pick<CueAnimationOptions, 'baseColor' | 'activeColor'>): string {
  const [text, box] = [baseColor, activeColor].map((color) => assColorHex(color ?? ''));
  if (!text || !box || contrastRatio(text, box) >= MIN_LIGHT_CONTRAST) return '';
  const ink = colorLuminance(box) > 0.4 ? 'ink' : 'white';
  return `\\c${getAssOverrideColor(ink)}`;
}

/** The last value of a transparency tag in a text of tags. */
function lastAlpha(tags: string, name: '3a' | '4a'): string | undefined {
  return [...tags.matchAll(new RegExp(`\\\\${name}(&H[\\da-f]{2}&)`, 'gi'))].at(-1)?.[1]?.toUpperCase();
}

/** The shadow's own transparency, which a word returns to. */
export const shadowAlpha = ({
  layerTags = '',
  backColor,
}: Pick<CueAnimationOptions, 'layerTags' | 'backColor'>) =>
  lastAlpha(layerTags, '4a') ?? toOverrideAlpha(backColor);

/**
 * Tags that hide a word, and tags that show it as the caption looks. Outline and shadow return to their own
 * transparency, since they would turn black if opaque. A caption's background box is drawn in the outline colour and
 * stays visible.
 */
export function visibilityTags({
  borderStyle,
  layerTags = '',
  baseColor,
  outlineColor,
  backColor,
}: Pick<CueAnimationOptions, 'borderStyle' | 'layerTags' | 'baseColor' | 'outlineColor' | 'backColor'>): {
  hide: string;
  show: string;
} {
  const text = `\\1a${toOverrideAlpha(baseColor)}`;
  if (borderStyle === 3) return { hide: '\\1a&HFF&', show: text };
  const outline = lastAlpha(layerTags, '3a') ?? toOverrideAlpha(outlineColor);
  const shadow = shadowAlpha({ layerTags, backColor });
  return { hide: '\\1a&HFF&\\3a&HFF&\\4a&HFF&', show: `${text}\\3a${outline}\\4a${shadow}` };
}

interface EmphasisMark extends TextRange {
  color: string;
}

/** The emphasised parts of a text with their colours. */
export function emphasisRanges(
  text: string,
  keywords: readonly EmphasisKeyword[] | undefined,
  target: EmphasisTarget,
): EmphasisMark[] {
  let to = 0;
  return splitEmphasisSpans(text, keywords, target).flatMap((span) => {
    const from = to;
    to += span.text.length;
    return span.color === null ? [] : [{ from, to, color: span.color }];
  });
}

export const overlaps = (one: TextRange, other: TextRange) => one.from < other.to && one.to > other.from;

interface CueWord extends WordToken {
  /** The word's position in the cue, counted across line breaks. */
  index: number;
  emphasised: boolean;
}

/** The tags of a word, or of each of its letters, without braces. */
type WordTags = string | { letters: { text: string; tags: string }[] };

export type CueTextOptions = Pick<
  CueAnimationOptions,
  'emphasisKeywords' | 'target' | 'styleName' | 'emphasisTags' | 'escapeAssText' | 'getAssOverrideColor'
>;

/**
 * Writes a cue with tags for each word. `restoreTags` are set again after an emphasised word, because the reset behind
 * it also removes the caption's first tags.
 */
export function formatCueWords(
  cueText: string,
  options: CueTextOptions,
  tagsOf: (word: CueWord) => WordTags,
  restoreTags = CAPTION_BASE_TAGS,
): string {
  if (cueText.trim() === '') return '';
  const { styleName = 'Default', target = 'caption', escapeAssText } = options;
  const marks = emphasisRanges(cueText, options.emphasisKeywords, target);
  let index = 0;
  return tokenizeCueWords(cueText)
    .map((token) => {
      if (!token.word) {
        // Spaces aren't escaped, because escaping trims the text and would join two words.
        return /[\r\n]/.test(token.text) ? escapeAssText(token.text) : token.text;
      }
      const mark = marks.find((range) => overlaps(token, range));
      const tags = tagsOf({ ...token, index: index++, emphasised: mark !== undefined });
      const letters = typeof tags === 'string' ? [{ text: token.text, tags }] : tags.letters;
      const opener = mark ? emphasisOpener(mark, options) : '';
      const written = letters.map((letter, at) => {
        const group = (at === 0 ? opener : '') + letter.tags;
        return (group && `{${group}}`) + escapeAssText(letter.text);
      });
      return written.join('') + (mark ? `{\\r${styleName}${restoreTags}}` : '');
    })
    .join('');
}

export function emphasisOpener(
  { color }: EmphasisMark,
  { getAssOverrideColor, emphasisTags = '' }: Pick<CueTextOptions, 'getAssOverrideColor' | 'emphasisTags'>,
): string {
  return `\\c${getAssOverrideColor(color)}${emphasisTags}`;
}
