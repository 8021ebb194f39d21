// The visible part of the frame on a zoomed stage, and moving new layers into it.
import type { Box } from '#geometry/crop-framing.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { Aspect, Layer } from '#shared/project/project-types.ts';
import { layerFrameRect } from './layer-boxes.ts';

const WHOLE_VIEW: Box = { x: 0, y: 0, w: 1, h: 1 };

/** The area in which the frame is visible. Parts of a zoomed frame are hidden behind the stage's header and the timeline. */
export function stageBounds(frame: Element): DOMRect {
  const own = frame.getBoundingClientRect();
  const pane = frame.closest('[data-stage-pane]')?.getBoundingClientRect() ?? own;
  const [left, top] = [Math.max(own.left, pane.left), Math.max(own.top, pane.top)];
  return new DOMRect(
    left,
    top,
    Math.min(own.right, pane.right) - left,
    Math.min(own.bottom, pane.bottom) - top,
  );
}

/** Returns the visible part in shares of the frame. */
export function stageView(): Box {
  const frame = globalThis.document?.querySelector('[data-stage-frame]');
  if (!frame) return WHOLE_VIEW;
  const { left, top, width, height } = frame.getBoundingClientRect();
  const seen = stageBounds(frame);
  if (!(seen.width > 0 && seen.height > 0)) return WHOLE_VIEW;
  return {
    x: (seen.x - left) / width,
    y: (seen.y - top) / height,
    w: seen.width / width,
    h: seen.height / height,
  };
}

/** Returns how far a box must move along one axis to be visible. It stays in the frame if it fits. */
function wayIntoView(start: number, length: number, seenStart: number, seenLength: number): number {
  const middle = (Math.max(0, start) + Math.min(1, start + length)) / 2;
  if (seenStart <= middle && middle <= seenStart + seenLength) return 0;
  return clamp(seenStart + (seenLength - length) / 2, 0, Math.max(0, 1 - length)) - start;
}

/**
 * Moves a layer to the middle of the visible part if its own middle would be hidden. `ratio` is its height divided by
 * its width.
 */
export function intoView<New extends Layer>(layer: New, aspect: Aspect, view: Box, ratio?: number): New {
  const box = layerFrameRect(layer, aspect, { ratio });
  const across = wayIntoView(box.x, box.w, view.x, view.w);
  const down = wayIntoView(box.y, box.h, view.y, view.h);
  if (across === 0 && down === 0) return layer;
  const share = (value: number) => roundTo(clamp(value, 0, 1), 4);
  return { ...layer, x: share(layer.x + across), y: share(layer.y + down) };
}
