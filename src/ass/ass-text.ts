/**
 * What every line of the subtitle document goes through: text made safe, emphasised words with their colours,
 * times in the forms of the subtitle formats, and lengths moved from the 1080×1920 grid to the frame's.
 */

import {
  boldTagValue,
  type FontPresetConfig,
  getShortsFontConfig,
  heavierFontTags,
  sanitizeFontFamily,
} from '#media/shorts-font-presets.ts';
import { drawableText } from '#shared/letters.ts';
import { clamp, looseNumber, positiveOr } from '#shared/numbers.ts';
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

/** The look of every caption; set again after each reset, or the words behind it come out 3 % smaller. */
export const CAPTION_BASE_TAGS = `\\fscx103\\fscy103${CAPTION_BASE_BLUR}`;
const CAPTION_HEAD = `{\\fad(18,28)${CAPTION_BASE_TAGS}}`;

/** The most a caption may stand there before the speech it shows. */
export const MAX_CAPTION_LEAD_SECONDS = 0.08;

// ---- Times ------------------------------------------------------------------------------------------------

const digits = (value: number, length: number) => String(Math.floor(value)).padStart(length, '0');

/**
 * Hours, minutes, seconds and fraction, all taken from one rounded count of the smallest unit: a fraction
 * rounded by itself could come out as a whole second.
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

/** An event with its times in seconds. */
export function dialogueLine(
  event: Omit<AssEvent, 'start' | 'end'> & { start: number; end: number },
): string {
  return eventLine({ ...event, start: formatAssTime(event.start), end: formatAssTime(event.end) });
}

/** For SRT files. */
export function formatSrtSubtitleTime(seconds: unknown): string {
  return timeText(seconds, 1000, ',', 2);
}

/** For WebVTT files. */
export function formatSrtTime(seconds: unknown): string {
  return timeText(seconds, 1000, '.', 2);
}

// ---- Text -------------------------------------------------------------------------------------------------

/** Text for the document; the white space at its ends stays. */
export function escapeAssSpan(value: unknown): string {
  return drawableText(String(value || ''))
    .replace(/[{}]/g, '')
    .replaceAll('\\', '\\\\')
    .replace(/\r\n?|\n/g, '\\N');
}

export function escapeAssText(value: unknown): string {
  return escapeAssSpan(value).trim();
}

/** One line of plain text for titles, cards and overlays; empty means that the line isn't there. */
export function normalizeOverlayText(value: unknown): string {
  return drawableText(String(value || ''))
    .replace(/[{}\\]/g, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** The size and font of a title word that has its own. */
function wordLookTags({ scale, fontPreset }: Pick<EmphasisSpan, 'scale' | 'fontPreset'>): string {
  const percent = Math.round((scale ?? 1) * 100);
  const scaleTags = (scale ?? 1) === 1 ? '' : `\\fscx${percent}\\fscy${percent}`;
  if (typeof fontPreset !== 'string') return scaleTags;
  const { titleFamily, titleBold } = getShortsFontConfig(fontPreset);
  return `${scaleTags}\\fn${titleFamily}\\b${boldTagValue(titleBold)}`;
}

/** Whether title lines have to be measured word by word. */
export function titleWordLooks(keywords: unknown): boolean {
  return (
    Array.isArray(keywords) &&
    keywords.some((keyword) => keyword?.scale !== undefined || keyword?.fontPreset !== undefined)
  );
}

interface EmphasisTextOptions {
  target: EmphasisTarget;
  /** The ASS style the text is drawn with; each emphasised word ends by returning to it. */
  styleName: string;
  /** Tags of the line's head that this return would drop. */
  restoreTags?: string;
  /** Tags for every emphasised word. */
  emphasisTags?: string;
  /** Further tags by the word's colour. */
  spanTags?: ((color: string) => string) | null;
}

export function formatAssTextWithEmphasis(
  value: unknown,
  keywords: unknown,
  { target, styleName, restoreTags = '', emphasisTags = '', spanTags }: EmphasisTextOptions,
): string {
  // Trimmed as a whole: trimming each span would glue an emphasised word to its neighbours.
  return splitEmphasisSpans(String(value || '').trim(), keywords, target)
    .map((span) => {
      const text = escapeAssSpan(span.text);
      if (!span.color) return text;
      const color = `\\c${getAssOverrideColor(span.color)}`;
      const tags = color + emphasisTags + (spanTags?.(span.color) ?? '') + wordLookTags(span);
      return `{${tags}}${text}{\\r${styleName}${restoreTags}}`;
    })
    .join('');
}

/** The text of one caption event; empty for a blank caption. */
export function formatCaptionAssText(
  value: unknown,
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
  const family = sanitizeFontFamily(options.captionFontFamily);
  // A font of the user's has one weight, which libass would thicken.
  return family ? { ...config, family, captionBold: 0 } : config;
}

/** Tags that draw emphasised caption words heavier, when the user wants that and the font can. */
export function captionEmphasisTags(
  options: CaptionFontChoice & Pick<CaptionRenderOptions, 'emphasisBold'>,
): string {
  return options.emphasisBold === true ? heavierFontTags(resolveCaptionFontConfig(options).family) : '';
}

// ---- Caption times ----------------------------------------------------------------------------------------

/** Older projects wrote caption times in source seconds: they lie far behind the end of the clip. */
export function isSourceCaptionSeconds(seconds: number, clipStart: number, clipEnd: number): boolean {
  return seconds > Math.max(0.5, clipEnd - clipStart) + 5 && seconds >= clipStart;
}

/** Seconds from the clip's start, not clamped: the words of a line that begins early keep their place. */
export function captionSecondsInClip(value: unknown, clipStart: number, clipEnd: number): number {
  const seconds = looseNumber(value);
  return isSourceCaptionSeconds(seconds, clipStart, clipEnd) ? seconds - clipStart : seconds;
}

/** The user's shift of all captions: steps of 0.05 s, earlier when negative. */
export function normalizeCaptionOffsetSeconds(value: unknown): number {
  const seconds = looseNumber(value);
  return Number.isFinite(seconds) ? clamp(Math.round(seconds * 20) / 20, -1, 1) + 0 : 0;
}

// ---- Lengths ----------------------------------------------------------------------------------------------

/** From the 1080×1920 grid, on which every length is set, to the frame's. */
export { playResScale as getPlayResScale } from '#geometry/aspects.ts';

export function scalePlayResPx(value: number, scale: number): number {
  return Math.round(value * scale);
}

/**
 * The padding of a caption box. libass draws one box per line; above a tenth of the font size the boxes of two
 * lines overlap and show a darker band.
 */
export function getSafeCaptionBoxOutline(fontSize: number, desired: number): number {
  return Math.max(4, Math.min(desired, Math.round(positiveOr(fontSize, 74) * 0.1)));
}
