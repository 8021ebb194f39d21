/** Computes a motion's box from its events. It imports no drawers, so the page can load it alone. */

import { resolveOverrides } from '#ass/ass-freeze.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import {
  alignedExtent,
  eventTextWidth,
  extentOfEvents,
  type ReadEvent,
  readEvent,
} from './kit/read-events.ts';
import { trackingWidth } from './kit/texts.ts';

/** A stronger blur belongs to a shadow or a glow. Neon tubes have less. */
const MAX_SHARP_BLUR = 3;

/** Whether an event is sharp and still visible after all its animations. */
function stays({ head, outline, text }: ReadEvent): boolean {
  const { tags } = resolveOverrides(head, Infinity, 0);
  const last = (tag: RegExp) => [...tags.matchAll(tag)].at(-1)?.[1];
  const fill = last(/\\(?:1a|alpha)&H(\w\w)/g) ?? '00';
  const hasOutline = outline > 0 && last(/\\(?:3a|alpha)&H(\w\w)/g) !== 'FF';
  // With an outline, only the outline is blurred. So opaque letters in a halo count as sharp.
  const isHaloed = text !== '' && hasOutline && fill === '00';
  const isSharp = isHaloed || Number(last(/\\blur([\d.]+)/g) ?? 0) <= MAX_SHARP_BLUR;
  return (fill !== 'FF' || hasOutline) && isSharp && last(/\\fscx([\d.]+)/g) !== '0';
}

/**
 * Returns the box of one layer's events in shares of the frame. Shadows, dark overlays and passing decorations are only
 * included when there is nothing else. Returns null when only a dark overlay is drawn.
 */
export function motionBoxOf(events: readonly string[], frame: PlayRes): Box | null {
  const endOf = (line: string) => line.split(',', 3)[2]!.padStart(12, '0');
  const end = events.map(endOf).sort().at(-1);
  const isDimmer = (drawing?: ReadEvent['drawing']) =>
    !!drawing && drawing.w >= 0.9 * frame.x && drawing.h >= 0.9 * frame.y;
  const dims = events.some((line) => isDimmer(readEvent(line)?.drawing));
  const extentOf = (event: ReadEvent) => {
    const { drawing, text, size, spacing, outline } = event;
    // Bars across a darkened frame belong to the dark overlay.
    const isLetterbox = dims && drawing !== null && drawing.w >= frame.x - 1;
    if (isDimmer(drawing) || isLetterbox) return null;
    const width = eventTextWidth(event) + trackingWidth(text, spacing, 1);
    return alignedExtent(event, drawing?.w ?? width, drawing?.h ?? size, outline);
  };
  const lasting = events.filter((line) => endOf(line) === end);
  const box =
    extentOfEvents(lasting, (event) => (stays(event) ? extentOf(event) : null)) ??
    extentOfEvents(events, extentOf);
  if (!box) return null;
  const [x, y] = [clamp(box.x0 / frame.x, 0, 1), clamp(box.y0 / frame.y, 0, 1)];
  return { x, y, w: clamp(box.x1 / frame.x, 0, 1) - x, h: clamp(box.y1 / frame.y, 0, 1) - y };
}
