/**
 * A clip's title and closing card with their defaults. Keys have a fixed order and exist only for chosen values, because
 * both objects are written to the plan file.
 */

import { rotatedAspect } from '#geometry/turn-mirror.ts';
import type { Rotation } from '#shared/project/project-types.ts';
import type { TitlePayload } from '#shared/render/caption-types.ts';
import type { PayloadEnding, PayloadTitle } from '#shared/render/render-payload.ts';
import type { EndingPayload } from '#shared/render/render-types.ts';

/** Returns an object with this key, or an empty one when there is no value. */
const when = <Key extends string, const Value>(key: Key, value: Value) =>
  (value ? { [key]: value } : {}) as { [Name in Key]?: Exclude<Value, null | undefined | false | ''> };

export function drawnTitle(title: PayloadTitle | undefined, rotate?: Rotation): TitlePayload | null {
  if (!title) return null;
  const { scale, size = 'normal', line2Color = 'yellow', line3, outline2, boxOn } = title;
  const sizeOf = (own: PayloadTitle['size']) => own ?? scale ?? size;
  return {
    mode: title.mode,
    line1: title.line1 ?? '',
    line1Color: title.line1Color ?? 'white',
    line2: title.line2 ?? '',
    line2Color,
    size: scale ?? size,
    line1Size: sizeOf(title.line1Size),
    line2Size: sizeOf(title.line2Size),
    align: title.align ?? 'center',
    positionPreset: title.positionPreset ?? 'title-top-caption-bottom',
    offsetX: title.offsetX ?? 0,
    offsetY: title.offsetY ?? 0,
    emphasisKeywords: title.emphasisKeywords ?? [],
    sourceAspectRatio: rotatedAspect(title.sourceAspectRatio ?? null, rotate),
    italic: title.italic === true,
    underline: title.underline === true,
    ...(title.letterSpacing !== undefined && { letterSpacing: title.letterSpacing }),
    ...(title.lineSpacing !== undefined && { lineSpacing: title.lineSpacing }),
    outline: title.outline ?? null,
    shadow: title.shadow ?? null,
    ...when('line1FontPreset', title.line1FontPreset),
    ...when('line2FontPreset', title.line2FontPreset),
    ...when('boxColor', title.boxColor),
    ...when('fit', title.fit),
    ...when('fontFamily', title.fontFamily),
    ...when('bold', title.bold),
    ...when('outline2', outline2),
    ...when('glow', title.glow),
    ...when('shadowBlur', title.shadowBlur),
    ...when('boxOn', boxOn !== 'line3' && boxOn),
    ...when('line2BoxColor', title.line2BoxColor),
    ...when('tagColor', title.tagColor),
    ...when('room', title.room),
    ...(line3 && {
      line3,
      line3Color: title.line3Color ?? line2Color,
      line3Size: sizeOf(title.line3Size ?? title.line2Size),
      ...when('line3FontPreset', title.line3FontPreset),
    }),
    ...when('outline3', outline2 && title.outline3),
    ...when('boxOn', line3 && boxOn === 'line3' && boxOn),
  };
}

/** `isMarkAllowed` checks whether the logo file may be read. */
export function drawnEnding(
  ending: PayloadEnding | undefined,
  isMarkAllowed: (path: string) => boolean,
): EndingPayload | null {
  if (!ending) return null;
  const { mode, brandName = '', message = '', contact = '', accentColor = 'yellow', markPath } = ending;
  return {
    mode,
    brandName,
    message,
    contact,
    accentColor,
    ...(markPath && isMarkAllowed(markPath) && { markPath, markPlacement: ending.markPlacement ?? 'above' }),
  };
}
