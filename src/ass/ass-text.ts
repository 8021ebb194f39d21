/**
 * Helpers for every line of a subtitle document: escaping text, colouring emphasised words, writing times in the
 * subtitle formats, and scaling lengths from the 1080×1920 grid to the frame.
 */

import { presentFamily } from '#media/font-coverage.ts';
import {
  boldTagValue,
  type FontPresetConfig,
  getShortsFontConfig,
  heavierFontTags,
} from '#media/shorts-font-presets.ts';
import { drawableText } from '#shared/letters.ts';
import { looseNumber, positiveOr } from '#shared/numbers.ts';
import type {
  CaptionRenderOptions,
  EmphasisKeyword,
  EmphasisSpan,
  EmphasisTarget,
} from '#shared/render/caption-types.ts';
import { getAssOverrideColor } from './ass-colour.ts';
import { type AssEvent, eventLine } from './ass-lines.ts';
import { CAPTION_BASE_BLUR } from './caption-decoration.ts';
import { splitEmphasisSpans } from './emphasis-spans.ts';

/** The tags of every caption. They must be repeated after each reset, or the following words would be 3 % smaller. */
export const CAPTION_BASE_TAGS = `\\fscx103\\fscy103${CAPTION_BASE_BLUR}`;
const CAPTION_HEAD = `{\\fad(18,28)${CAPTION_BASE_TAGS}}`;

/** The longest time for which a caption may be visible before its speech. */
export const MAX_CAPTION_LEAD_SECONDS = 0.08;

// ---- Times ------------------------------------------------------------------------------------------------

const digits = (value: number, length: number) => String(Math.floor(value)).padStart(length, '0');

/**
 * Writes a time with hours, minutes, seconds and a fraction. All parts come from one rounded number, because a fraction
 * rounded separately could become a whole second.
 */
function timeText(seconds: unknown, unitsPerSecond: number, separator: string, hourDigits: number): string {
  const count = Math.round(Math.max(0, looseNumber(seconds) || 0) * unitsPerSecond);
  const whole = Math.floor(count / unitsPerSecond);
  const clock = [digits(whole / 3600, hourDigits), digits((whole / 60) % 60, 2), digits(whole % 60, 2)];
  return clock.join(':') + separator + digits(count % unitsPerSecond, String(unitsPerSecond - 1).length);
}

export function formatAssTime(seconds: unknown): string {
  return timeText(seconds, 100, '.', 1);
}

/** Writes an ASS event with its times in seconds. */
export function dialogueLine(
  event: Omit<AssEvent, 'start' | 'end'> & { start: number; end: number },
): string {
  return eventLine({ ...event, start: formatAssTime(event.start), end: formatAssTime(event.end) });
}

/** Writes a time in the form of SRT files. */
export function formatSrtSubtitleTime(seconds: unknown): string {
  return timeText(seconds, 1000, ',', 2);
}

/** Writes a time in the form of WebVTT files. */
export function formatSrtTime(seconds: unknown): string {
  return timeText(seconds, 1000, '.', 2);
}

// ---- Text -------------------------------------------------------------------------------------------------

/**
 * Escapes text for the document. White space at its ends is kept. libass can escape braces, but no backslash: a double
 * one is shown twice, and still turns a following N into a line break or a following block of tags into text. So an
 * invisible word joiner is added after a single backslash.
 */
export function escapeAssSpan(value: unknown): string {
  return drawableText(String(value || ''))
    .replace(/[\\{}]/g, (sign) => (sign === '\\' ? '\\\u2060' : `\\${sign}`))
    .replace(/\r\n?|\n/g, '\\N');
}

export function escapeAssText(value: unknown): string {
  return escapeAssSpan(value).trim();
}

/** The tags for a title word with its own size or font. */
function wordLookTags({ scale, fontPreset }: Pick<EmphasisSpan, 'scale' | 'fontPreset'>): string {
  const percent = Math.round((scale ?? 1) * 100);
  const scaleTags = (scale ?? 1) === 1 ? '' : `\\fscx${percent}\\fscy${percent}`;
  if (!fontPreset) return scaleTags;
  const { titleFamily, titleBold } = getShortsFontConfig(fontPreset);
  return `${scaleTags}\\fn${titleFamily}\\b${boldTagValue(titleBold)}`;
}

/** Whether some title words have their own size or font, so that lines must be measured word by word. */
export function titleWordLooks(keywords: readonly EmphasisKeyword[] = []): boolean {
  return keywords.some(({ scale, fontPreset }) => scale !== undefined || fontPreset !== undefined);
}

interface EmphasisTextOptions {
  target: EmphasisTarget;
  /** The ASS style of the text. Each emphasised word ends with a reset to it. */
  styleName: string;
  /** Tags that have to be set again after that reset. */
  restoreTags?: string;
  /** Tags for every emphasised word. */
  emphasisTags?: string;
  /** Returns additional tags for an emphasised word by its colour. */
  spanTags?: ((color: string) => string) | null;
}

export function formatAssTextWithEmphasis(
  value: string | undefined,
  keywords: readonly EmphasisKeyword[] | undefined,
  { target, styleName, restoreTags = '', emphasisTags = '', spanTags }: EmphasisTextOptions,
): string {
  // Only the whole text is trimmed. Trimming every part would remove the spaces around emphasised words.
  return splitEmphasisSpans((value ?? '').trim(), keywords, target)
    .map((span) => {
      const text = escapeAssSpan(span.text);
      if (!span.color) return text;
      const color = `\\c${getAssOverrideColor(span.color)}`;
      const tags = color + emphasisTags + (spanTags?.(span.color) ?? '') + wordLookTags(span);
      return `{${tags}}${text}{\\r${styleName}${restoreTags}}`;
    })
    .join('');
}

/** The text of one caption event. Empty for a caption without visible text. */
export function formatCaptionAssText(
  value: string,
  emphasisKeywords?: readonly EmphasisKeyword[],
  emphasisTags = '',
): string {
  const text = formatAssTextWithEmphasis(value, emphasisKeywords, {
    target: 'caption',
    styleName: 'Default',
    restoreTags: CAPTION_BASE_TAGS,
    emphasisTags,
  });
  return text && CAPTION_HEAD + text;
}

// ---- Caption font -----------------------------------------------------------------------------------------

type CaptionFontChoice = Pick<CaptionRenderOptions, 'captionFontPreset' | 'fontPreset' | 'captionFontFamily'>;

export function resolveCaptionFontConfig(options: CaptionFontChoice): FontPresetConfig {
  const config = getShortsFontConfig(options.captionFontPreset ?? options.fontPreset);
  const family = presentFamily(options.captionFontFamily);
  // A font that the user installed has a single weight, so libass must not make it bold.
  return family ? { ...config, family, captionBold: 0 } : config;
}

/**
 * The tags that draw emphasised caption words in a heavier font. Empty when the user didn't choose that or the font has
 * none.
 */
export function captionEmphasisTags(
  options: CaptionFontChoice & Pick<CaptionRenderOptions, 'emphasisBold'>,
): string {
  return options.emphasisBold ? heavierFontTags(resolveCaptionFontConfig(options).family) : '';
}

// ---- Caption times ----------------------------------------------------------------------------------------

/** Whether a caption time is in source seconds, as in older projects. Such a time lies far behind the clip's end. */
export function isSourceCaptionSeconds(seconds: number, clipStart: number, clipEnd: number): boolean {
  return seconds > Math.max(0.5, clipEnd - clipStart) + 5 && seconds >= clipStart;
}

/**
 * A caption time in seconds since the clip's start. It isn't limited to the clip, so that the words of a line that
 * begins earlier keep their times.
 */
export function captionSecondsInClip(value: unknown, clipStart: number, clipEnd: number): number {
  const seconds = looseNumber(value);
  return isSourceCaptionSeconds(seconds, clipStart, clipEnd) ? seconds - clipStart : seconds;
}

// ---- Lengths ----------------------------------------------------------------------------------------------

/** The factor from the 1080×1920 grid, on which all lengths are defined, to the frame. */
export { playResScale as getPlayResScale } from '#geometry/aspects.ts';

export function scalePlayResPx(value: number, scale: number): number {
  return Math.round(value * scale);
}

/**
 * The padding of a caption's background box. libass draws one box per line; with a padding of more than a tenth of the
 * font size, the boxes of two lines would overlap and show a darker stripe.
 */
export function getSafeCaptionBoxOutline(fontSize: number, desired: number): number {
  return Math.max(4, Math.min(desired, Math.round(positiveOr(fontSize, 74) * 0.1)));
}
