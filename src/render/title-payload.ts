/**
 * Validates a clip's title and closing card for the cards and the subtitle document. Keys have a fixed order and exist
 * only for chosen values, because both objects are written to the plan file.
 */

import { normalizeCaptionTextColor } from '#ass/ass-colour.ts';
import { normalizeOverlayText } from '#ass/ass-text.ts';
import { normalizeTextPositionPreset } from '#captions/caption-chunks.ts';
import { rotatedAspect } from '#geometry/turn-mirror.ts';
import { sanitizeFontFamily } from '#shared/font-family.ts';
import { looseNumber } from '#shared/numbers.ts';
import type { Color } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { EmphasisKeyword, TitlePayload } from '#shared/render/caption-types.ts';
import type { EndingPayload } from '#shared/render/render-types.ts';
import {
  normalizeOffsetPercent,
  normalizeTitleAlign,
  normalizeTitleScale,
  normalizeTitleSize,
} from '#subtitles/style/text-style.ts';

const MAX_EMPHASIS_KEYWORDS = 10;

const filledText = (value: unknown) => (typeof value === 'string' && value ? value : undefined);
/** Returns an object with this key, or an empty one when there is no value. */
const when = <Key extends string, const Value>(key: Key, value: Value) =>
  (value ? { [key]: value } : {}) as { [Name in Key]?: Exclude<Value, null | undefined | false | ''> };

export function normalizeTitlePayload(value: unknown, rotate: unknown = 0): TitlePayload | null {
  const title = asRecord(value);
  if (!title || (title.mode !== 'intro' && title.mode !== 'fixed')) return null;
  const line1 = normalizeOverlayText(title.line1 ?? title.text);
  const line2 = normalizeOverlayText(title.line2 ?? title.accentText);
  if (!line1 && !line2) return null;

  const scale = normalizeTitleScale(title.scale);
  const sizeOf = (own: unknown) => (scale !== null && !own ? scale : normalizeTitleSize(own || title.size));
  const line2Color = filledText(title.line2Color) ?? filledText(title.accentColor) ?? 'yellow';
  const line3 = normalizeOverlayText(title.line3);
  const outline2 = asRecord(title.outline2);
  const aspect = looseNumber(title.sourceAspectRatio);
  const shadowBlur = looseNumber(title.shadowBlur);
  const boxOn = title.boxOn;

  return {
    mode: title.mode,
    line1,
    line1Color: filledText(title.line1Color) ?? 'white',
    line2,
    line2Color,
    size: scale ?? normalizeTitleSize(title.size),
    line1Size: sizeOf(title.line1Size),
    line2Size: sizeOf(title.line2Size),
    align: normalizeTitleAlign(title.align),
    positionPreset: normalizeTextPositionPreset(title.positionPreset),
    offsetX: normalizeOffsetPercent(title.offsetX),
    offsetY: normalizeOffsetPercent(title.offsetY, 50),
    emphasisKeywords: Array.isArray(title.emphasisKeywords)
      ? (title.emphasisKeywords.slice(0, MAX_EMPHASIS_KEYWORDS) as EmphasisKeyword[])
      : [],
    sourceAspectRatio: aspect > 0 ? rotatedAspect(aspect, rotate) : null,
    italic: title.italic === true,
    underline: title.underline === true,
    ...(title.letterSpacing !== undefined && { letterSpacing: title.letterSpacing }),
    ...(title.lineSpacing !== undefined && { lineSpacing: title.lineSpacing }),
    outline: title.outline ?? null,
    shadow: title.shadow ?? null,
    ...when('line1FontPreset', filledText(title.line1FontPreset)),
    ...when('line2FontPreset', filledText(title.line2FontPreset)),
    ...when('boxColor', filledText(title.boxColor)),
    ...when('fit', title.fit === true),
    ...when('fontFamily', sanitizeFontFamily(title.fontFamily)),
    ...when('bold', title.bold === true),
    ...when('outline2', outline2),
    ...when('glow', asRecord(title.glow)),
    ...when('shadowBlur', shadowBlur > 0 && shadowBlur),
    ...when('boxOn', (boxOn === 'line1' || boxOn === 'line2') && boxOn),
    ...when('line2BoxColor', filledText(title.line2BoxColor)),
    ...when('tagColor', normalizeCaptionTextColor(title.tagColor) && filledText(title.tagColor)),
    ...(line3 && {
      line3,
      line3Color: filledText(title.line3Color) ?? line2Color,
      line3Size: title.line3Size ? normalizeTitleSize(title.line3Size) : sizeOf(title.line2Size),
      ...when('line3FontPreset', filledText(title.line3FontPreset)),
    }),
    ...when('outline3', outline2 && asRecord(title.outline3)),
    ...when('boxOn', line3 && boxOn === 'line3' && boxOn),
  };
}

/** `isMarkAllowed` checks whether the logo file may be read. */
export function normalizeEndingPayload(
  value: unknown,
  isMarkAllowed: (path: string) => boolean,
): EndingPayload | null {
  const ending = asRecord(value);
  if (ending?.mode !== 'brand-info') return null;
  const brandName = normalizeOverlayText(ending.brandName);
  const message = normalizeOverlayText(ending.message);
  const contact = normalizeOverlayText(ending.contact);
  if (!brandName && !message && !contact) return null;
  const markPath = filledText(ending.markPath);
  return {
    mode: 'brand-info',
    brandName,
    message,
    contact,
    accentColor: (filledText(ending.accentColor) ?? 'yellow') as Color,
    ...(markPath &&
      isMarkAllowed(markPath) && {
        markPath,
        markPlacement: ending.markPlacement === 'left' ? 'left' : 'above',
      }),
  };
}
