/**
 * How every animated caption is written: word by word in one event, each word behind a tag group of its own.
 * Tags hold to the end of the line, so a word states its resting state before it moves; one that stated nothing
 * would move with the word before it. Emphasis wins: an emphasised word keeps its own colour.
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

/** Percent at which captions rest; every change of size returns to it. */
export const BASE_SCALE = 103;

export const scaleTags = (percent: number) => `\\fscx${percent}\\fscy${percent}`;

/** A change of tags over a stretch of milliseconds after the event's written start. */
export const transform = (from: number, to: number, tags: string) => `\\t(${from},${to},${tags})`;

/**
 * A change at one moment. One that is due when the event appears is written plainly: the renderer reads an end of
 * 0 as the end of the event and would spread the change over all of it.
 */
export const switchAt = (ms: number, tags: string) => (ms <= 0 ? tags : transform(ms, ms, tags));

/** The alpha of a style colour for override tags. */
export function toOverrideAlpha(assColor: string | undefined): string {
  return `&H${/^&H([\da-f]{2})[\da-f]{6}$/i.exec(assColor ?? '')?.[1]?.toUpperCase() ?? '00'}&`;
}

/** A style colour for override tags, which may also be given in their own form. */
export function toOverrideColor(color: string | undefined): string {
  const [, override, style] = /^&H(?:([\da-f]{6})&|[\da-f]{2}([\da-f]{6}))$/i.exec(color ?? '') ?? [];
  return `&H${override ?? style ?? 'FFFFFF'}&`;
}

/** The colour tag of a word on its box, where its own colour can't be read there: white on yellow turns dark. */
export function inkOnBox({
  baseColor,
  activeColor,
}: Pick<CueAnimationOptions, 'baseColor' | 'activeColor'>): string {
  const [text, box] = [baseColor, activeColor].map((color) => assColorHex(color ?? ''));
  if (!text || !box || contrastRatio(text, box) >= MIN_LIGHT_CONTRAST) return '';
  const ink = colorLuminance(box) > 0.4 ? 'ink' : 'white';
  return `\\c${getAssOverrideColor(ink)}`;
}

/** The last value of an alpha tag in a run of tags. */
function lastAlpha(tags: string, name: '3a' | '4a'): string | undefined {
  return [...tags.matchAll(new RegExp(`\\\\${name}(&H[\\da-f]{2}&)`, 'gi'))].at(-1)?.[1]?.toUpperCase();
}

/**
 * Tags that hide a word and show it as the caption is. Outline and shadow are mostly translucent, so showing them
 * opaque would turn them black. The box of a boxed caption is painted in the outline colour and stays.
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
  const shadow = lastAlpha(layerTags, '4a') ?? toOverrideAlpha(backColor);
  return { hide: '\\1a&HFF&\\3a&HFF&\\4a&HFF&', show: `${text}\\3a${outline}\\4a${shadow}` };
}

interface EmphasisMark extends TextRange {
  color: string;
}

/** Where a text is emphasised, and in which colour. */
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
  /** Its place among the cue's words, line breaks notwithstanding. */
  index: number;
  emphasised: boolean;
}

/** A word's tags without braces, or those of each of its letters. */
type WordTags = string | { letters: { text: string; tags: string }[] };

export type CueTextOptions = Pick<
  CueAnimationOptions,
  'emphasisKeywords' | 'target' | 'styleName' | 'emphasisTags' | 'escapeAssText' | 'getAssOverrideColor'
>;

/** `restoreTags` follow the reset behind an emphasised word, which drops what the caption's head has set. */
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
        // The escape trims, so a lone space would vanish and glue two words together.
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
