// How pointer and keys change the things on the stage, and where the toolbar of a selected one is placed.

import type { Box } from '#geometry/crop-framing.ts';
import { playResScale } from '#geometry/render-geometry.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { alignFor } from '#shared/orientation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  ALIGN_SNAP_PX,
  FRAMING_BIG_STEP,
  FRAMING_STEP,
  FRAMING_ZOOM_STEP,
} from '#shared/project/editor-limits.ts';
import {
  type Design,
  type FramePart,
  MAX_VIDEO_ZOOM,
  MIN_VIDEO_ZOOM,
  type TitleBlock,
} from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { CAPTION_NUDGE_PX } from '#subtitles/style/caption-style.ts';
import { TITLE_NUDGE_PX } from '#subtitles/titles/title-style.ts';

// ── The window that is shown of the source ──────────────────────────────────────────────────────────────

/** The visible part of the source, in shares of the source. */
export type SourceWindow = Box;

export const ARROWS: Readonly<Record<string, readonly [across: number, down: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};
const ZOOMS: Readonly<Record<string, number>> = { '+': 1, '=': 1, '-': -1, _: -1 };
/** Smaller values count as no room. */
const LEAST_ROOM = 1e-6;

const alignOf = (value: number | undefined) => value ?? 50;
const heldZoom = (zoom: number) => roundTo(clamp(zoom, MIN_VIDEO_ZOOM, MAX_VIDEO_ZOOM), 2);

/** Moves the alignment by steps, only in directions in which the window can move. */
function movedAligns(frame: FramePart, { w, h }: SourceWindow, across: number, down: number): FramePart {
  const move = (align: number, size: number, step: number) =>
    1 - size > LEAST_ROOM ? clamp(align + step, 0, 100) : align;
  const alignX = move(alignOf(frame.alignX), w, across);
  const alignY = move(alignOf(frame.alignY), h, down);
  const isSame = alignX === alignOf(frame.alignX) && alignY === alignOf(frame.alignY);
  return isSame ? frame : { ...frame, alignX, alignY };
}

/** Windows are rounded to whole pixels, so less room than this counts as none. */
export const ROUNDED_ROOM = 0.015;

/** A point in shares of the source. */
type FacePoint = { cx: number; cy: number } | null;

/**
 * Returns the framing with another zoom. A visible face keeps its place in the window, or else the middle does. With the
 * same alignment, the window would move towards an edge and lose the speaker.
 */
export function zoomedFrame(
  frame: FramePart,
  { x, y, w, h }: SourceWindow,
  zoom: number,
  face: FacePoint,
): FramePart {
  const isSeen = face && face.cx > x && face.cx < x + w && face.cy > y && face.cy < y + h;
  const alignFor = (align: number, start: number, size: number, point = start + size / 2) => {
    const newSize = (size * (frame.zoom ?? 1)) / zoom;
    // Where the whole axis is visible, the alignment is kept for later.
    if (newSize > 1 - ROUNDED_ROOM) return align;
    const isWhole = size > 1 - ROUNDED_ROOM;
    if (isWhole && (!isSeen || align !== 50)) return align;
    const newStart = point - ((point - start) / size) * newSize;
    return Math.round(100 * clamp(newStart / (1 - newSize), 0, 1));
  };
  return {
    zoom,
    alignX: alignFor(alignOf(frame.alignX), x, w, isSeen ? face.cx : undefined),
    alignY: alignFor(alignOf(frame.alignY), y, h, isSeen ? face.cy : undefined),
  };
}

/** Returns the framing after a key press, the same one at an edge, or null for an unrelated key. */
export function nudgeSegmentFrame(
  frame: FramePart,
  window: SourceWindow,
  key: string,
  shift: boolean,
): FramePart | null {
  const arrow = ARROWS[key];
  const turn = ZOOMS[key];
  if (arrow) {
    const step = shift ? FRAMING_BIG_STEP : FRAMING_STEP;
    return movedAligns(frame, window, arrow[0] * step, arrow[1] * step);
  }
  if (turn === undefined) return null;
  const zoom = heldZoom((frame.zoom ?? 1) + turn * FRAMING_ZOOM_STEP);
  return zoom === (frame.zoom ?? 1) ? frame : { ...frame, zoom };
}

/** Returns the framing after the picture was dragged by a share of the whole source. */
export function draggedFrame(frame: FramePart, { w, h }: SourceWindow, dx: number, dy: number): FramePart {
  const aligned = (align: number | undefined, size: number, travel: number) =>
    1 - size > LEAST_ROOM ? clamp(alignOf(align) - (travel / (1 - size)) * 100, 0, 100) : alignOf(align);
  return { ...frame, alignX: aligned(frame.alignX, w, dx), alignY: aligned(frame.alignY, h, dy) };
}

/** Returns the framing after a corner was dragged towards the middle or away from it. */
export const pulledFrame = (frame: FramePart, growth: number): FramePart => ({
  ...frame,
  zoom: heldZoom((frame.zoom ?? 1) * growth),
});

export interface SnappedAlign {
  alignX: number;
  alignY: number;
  snapped: 'face' | 'center' | null;
}

/** Snaps the window to the middle of the source or of a face. */
export function snapFrameAlign(
  { alignX, alignY }: { alignX: number; alignY: number },
  { w, h }: Pick<SourceWindow, 'w' | 'h'>,
  face: FacePoint,
): SnappedAlign {
  const near = (align: number, size: number, centre: number | undefined) => {
    const room = 1 - size;
    if (!(room > LEAST_ROOM)) return { align, to: null };
    const onFace = centre === undefined ? null : Math.round(clamp((centre - size / 2) / room, 0, 1) * 100);
    if (onFace !== null && Math.abs(align - onFace) <= ALIGN_SNAP_PX) return { align: onFace, to: 'face' };
    return Math.abs(align - 50) <= ALIGN_SNAP_PX ? { align: 50, to: 'center' } : { align, to: null };
  };
  const across = near(alignX, w, face?.cx);
  const down = near(alignY, h, face?.cy);
  const to = [across.to, down.to];
  return {
    alignX: across.align,
    alignY: down.align,
    snapped: to.includes('face') ? 'face' : to.includes('center') ? 'center' : null,
  };
}

/** `frame` is the framing as displayed. `shown` and `clip` state whether the cut and the clip are mirrored. */
export function frameCommandFor(
  clipId: string,
  segmentId: string,
  scope: 'cut' | 'clip',
  frame: FramePart,
  { shown, clip }: { shown: boolean; clip: boolean },
): EditCommand {
  if (scope === 'cut') return { type: 'set-segment-frame', clipId, segmentId, frame };
  const { zoom, alignX, alignY } = alignFor(frame, shown, clip);
  const design = {
    ...(zoom !== undefined && { videoZoom: zoom }),
    ...(alignX !== undefined && { videoAlignX: alignX }),
    ...(alignY !== undefined && { videoAlignY: alignY }),
  };
  return { type: 'set-design', clipId, design };
}

// ── Texts that are moved ────────────────────────────────────────────────────────────────────────────────

/** The maximum offset of a title to either side, in steps of the user's settings. */
const MAX_ACROSS = 20;
/** A title this close to its default place snaps back to it. */
const HOME_STEPS = 1.5;

interface TextMove<Moved> {
  offsets: Moved;
  /** The resulting horizontal movement, in pixels of the document's grid. */
  dx: number;
  dy: number;
}

/** The lowest and highest vertical offset at which the text still moves. */
interface Offsets {
  min: number;
  max: number;
}

function movedOffset(stored: number, { min, max }: Offsets, steps: number): { offset: number; by: number } {
  const from = clamp(stored, min, max);
  const offset = roundTo(clamp(from + steps, min, max));
  return { offset, by: offset - from };
}

/** `dx` and `dy` are the dragged distances, in pixels of the document's grid. */
export function movedTitle(
  { offsetX: x = 0, offsetY = 0 }: Pick<TitleBlock, 'offsetX' | 'offsetY'>,
  offsets: Offsets,
  playRes: PlayRes,
  dx: number,
  dy: number,
): TextMove<{ offsetX: number; offsetY: number }> {
  const across = playRes.x / 100;
  const down = TITLE_NUDGE_PX * playResScale(playRes);
  const wanted = roundTo(clamp(x + dx / across, -MAX_ACROSS, MAX_ACROSS));
  const offsetX = Math.abs(wanted) <= HOME_STEPS ? 0 : wanted;
  const moved = movedOffset(offsetY, offsets, dy / down);
  return { offsets: { offsetX, offsetY: moved.offset }, dx: (offsetX - x) * across, dy: moved.by * down };
}

/** Captions stay centred and move only up and down. */
export function movedCaption(
  { captionOffsetY = 0 }: Pick<Design, 'captionOffsetY'>,
  offsets: Offsets,
  playRes: PlayRes,
  dy: number,
): TextMove<{ captionOffsetY: number }> {
  const down = CAPTION_NUDGE_PX * playResScale(playRes);
  const { offset, by } = movedOffset(captionOffsetY, offsets, dy / down);
  return { offsets: { captionOffsetY: offset }, dx: 0, dy: by * down };
}

// ── The toolbar of what is picked ───────────────────────────────────────────────────────────────────────

interface Rect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

type Corner = Pick<Rect, 'left' | 'top'>;
type Size = { width: number; height: number };

const GAP_PX = 10;

const overlaps = (rect: Rect, { left, top }: Corner, { width, height }: Size) =>
  top < rect.bottom && top + height > rect.top && left < rect.right && left + width > rect.left;

/** Returns the part of an item that its frame shows. */
export function heldIn({ left, top, right, bottom }: Rect, frame: Rect): Rect {
  const across = (x: number) => clamp(x, frame.left, frame.right);
  const down = (y: number) => clamp(y, frame.top, frame.bottom);
  return { left: across(left), right: across(right), top: down(top), bottom: down(bottom) };
}

/** The size of a toolbar whose buttons are arranged in a grid. */
export interface ToolbarShape extends Size {
  rows: number;
  columns: number;
}

/** A toolbar gets another row only if that brings it this much closer, in pixels. */
const ROW_PX = 40;
/** The right side is preferred by this many pixels, so that a centred text keeps its toolbar while its size changes. */
const RIGHT_PX = 24;

/**
 * Returns the place in the area that is closest to the anchor and covers none of the obstacles. Returns null when there
 * is none.
 */
export function freeToolbarPlace(
  anchor: Rect,
  shapes: readonly ToolbarShape[],
  area: Rect,
  obstacles: readonly Rect[],
): (Corner & { shape: ToolbarShape }) | null {
  const taken = obstacles.map(({ left, top, right, bottom }) => ({
    left: left - GAP_PX,
    top: top - GAP_PX,
    right: right + GAP_PX,
    bottom: bottom + GAP_PX,
  }));
  let best: { left: number; top: number; shape: ToolbarShape; cost: number; offset: number } | null = null;
  for (const shape of shapes) {
    const { width, height, rows } = shape;
    const rowCost = ROW_PX * (rows - 1);
    if (best && best.cost <= rowCost) break;
    const x = (anchor.left + anchor.right - width) / 2;
    const y = (anchor.top + anchor.bottom - height) / 2;
    // In the closest free place, each side of the toolbar follows the anchor or an obstacle.
    const lefts = taken.flatMap(({ left, right }) => [right, left - width]);
    const tops = taken.flatMap(({ top, bottom }) => [bottom, top - height]);
    for (const left of within(area.left, area.right - width, x, lefts)) {
      for (const top of within(area.top, area.bottom - height, y, tops)) {
        const across = Math.max(0, anchor.left - left - width, left - anchor.right);
        const down = Math.max(0, anchor.top - top - height, top - anchor.bottom);
        const cost = Math.hypot(across, down) + rowCost + (left < x ? RIGHT_PX : 0);
        const offset = Math.hypot(left - x, top - y);
        if (best && (cost > best.cost || (cost === best.cost && offset >= best.offset))) continue;
        if (!taken.some((rect) => overlaps(rect, { left, top }, shape)))
          best = { left, top, shape, cost, offset };
      }
    }
  }
  return best;
}

/** Returns the different values between two limits. The wanted one is moved there if necessary. */
function within(least: number, most: number, wanted: number, others: readonly number[]): number[] {
  if (most < least) return [];
  return [...new Set([clamp(wanted, least, most), ...others])].filter((at) => at >= least && at <= most);
}
