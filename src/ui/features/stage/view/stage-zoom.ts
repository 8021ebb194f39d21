// The zoom of the stage and the visible part of the frame. The frame element itself grows, so everything inside is
// positioned in shares of the frame.
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import { createStore } from '#ui/kit/state/store.ts';

interface StageZoom {
  /** At 1, the whole frame fits the pane. */
  zoom: number;
  /** The point of the frame in the middle of the pane, in shares of the frame. */
  x: number;
  y: number;
}

/** How many frames at zoom 1 would fit the pane horizontally and vertically. One of the two is 1. */
export type Room = Size;

const STEPS = [1, 1.5, 2, 3, 4];
export const MAX_STAGE_ZOOM = STEPS.at(-1)!;
export const WHOLE_FRAME: StageZoom = { zoom: 1, x: 0.5, y: 0.5 };

export const stageZoom = createStore(WHOLE_FRAME);

export function roomOf(pane: Size, aspect: number): Room {
  const wider = pane.width / pane.height / aspect;
  if (!(wider > 0 && Number.isFinite(wider))) return { width: 1, height: 1 };
  return { width: Math.max(1, wider), height: Math.max(1, 1 / wider) };
}

/** Returns the visible part of the frame, which never extends outside the frame. */
export function seenPart({ zoom, x, y }: StageZoom, room: Room): Box {
  const w = Math.min(1, room.width / zoom);
  const h = Math.min(1, room.height / zoom);
  return { x: clamp(x - w / 2, 0, 1 - w), y: clamp(y - h / 2, 0, 1 - h), w, h };
}

export function heldZoom(view: StageZoom, room: Room): StageZoom {
  const { x, y, w, h } = seenPart(view, room);
  return { zoom: view.zoom, x: x + w / 2, y: y + h / 2 };
}

/** `anchor` is the point of the frame that stays under the pointer. */
export function zoomedTo(view: StageZoom, wanted: number, room: Room, anchor: Point = view): StageZoom {
  const zoom = clamp(wanted, 1, MAX_STAGE_ZOOM);
  const kept = view.zoom / zoom;
  const x = anchor.x + (view.x - anchor.x) * kept;
  const y = anchor.y + (view.y - anchor.y) * kept;
  return heldZoom({ zoom, x, y }, room);
}

export const nextZoom = (zoom: number, direction: 1 | -1): number =>
  direction > 0
    ? (STEPS.find((step) => step > zoom + 0.01) ?? MAX_STAGE_ZOOM)
    : (STEPS.findLast((step) => step < zoom - 0.01) ?? 1);

const ARROWS: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** Returns the new middle of the view after a key press on the minimap; null for an unrelated key. */
export function minimapKey({ x, y, w, h }: Box, key: string, shift: boolean): Point | null {
  if (key === 'Home') return { x: 0.5, y: 0.5 };
  const arrow = ARROWS[key];
  if (!arrow) return null;
  const step = shift ? 0.5 : 0.15;
  return { x: x + w / 2 + arrow.x * w * step, y: y + h / 2 + arrow.y * h * step };
}
