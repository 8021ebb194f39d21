import { cutAt } from '#editing/cuts/cut-commands.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { freeCaptionSpan } from '#shared/project/captions/hand-captions.ts';
import { MAX_HAND_CAPTIONS } from '#shared/project/editor-limits.ts';
import type { Clip, TextPositionPreset } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import type { TextRect } from '#subtitles/stage/stage-text-rects.ts';

export type CaptionAddBlock = 'hidden' | 'full' | 'narrow';

/** Null when the moment already has a caption, or when the clip shows none. */
type CaptionAddSpot = { block: CaptionAddBlock | null } | null;

export function captionAddSpot(
  clip: Clip | null,
  time: SourceSeconds,
  preferredCut?: string | null,
): CaptionAddSpot {
  if (!clip || !Number.isFinite(time) || clip.design.captionStyle === 'none') return null;
  const cut = cutAt(clip, time, preferredCut);
  if (!cut) return null;
  const at = time - cut.sourceStart;
  const there = cut.captions.filter(({ fromSeconds, toSeconds }) => fromSeconds <= at && at < toSeconds);
  if (there.some(({ hidden, excluded }) => !hidden && !excluded)) return null;
  if (there.length > 0) return { block: 'hidden' };
  const own = clip.segments.flatMap(({ captions }) => captions.filter(({ hand }) => hand));
  if (own.length >= MAX_HAND_CAPTIONS) return { block: 'full' };
  return { block: freeCaptionSpan(cut, time) ? null : 'narrow' };
}

/** Without a preset, captions stand low, too. */
const LOW_CAPTIONS: readonly (TextPositionPreset | undefined)[] = [
  undefined,
  'title-top-caption-bottom',
  'title-top-right-caption-bottom',
  'title-top-left-caption-bottom',
  'no-title-caption-bottom',
  'bottom-info',
];

/** Returns the box for typed lines until the document contains them. `rect` is the place of the captions, if known. */
export function pendingCaptionBox(
  rect: TextRect | null,
  { x, y }: PlayRes,
  preset?: TextPositionPreset,
): TextRect {
  const margin = Math.round(0.05 * x);
  const across = { x: margin, w: x - 2 * margin };
  if (rect) {
    const pad = Math.round(Math.max(0.12 * rect.h, 0.006 * y));
    const top = Math.max(0, rect.y - pad);
    const bottom = Math.min(y, rect.y + rect.h + pad);
    return { ...across, y: top, h: Math.max(bottom - top, Math.round(0.08 * y)) };
  }
  const down = preset === 'title-middle-caption-bottom' ? 0.44 : LOW_CAPTIONS.includes(preset) ? 0.72 : 0.1;
  return { ...across, y: Math.round(down * y), h: Math.round(0.12 * y) };
}
