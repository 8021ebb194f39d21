import { clamp } from '#shared/numbers.ts';
import type { Box, PopoverPlacement, Size } from './place-popover.ts';

const GAP = 8;
const MARGIN = 12;
const LEAST_HEIGHT = 160;

/** Places a popover above its anchor, aligned with the anchor's left edge and no higher than the room there. */
export function placeAbove(anchor: Box, popover: Size, view: Size): PopoverPlacement & { maxHeight: number } {
  const maxHeight = Math.max(LEAST_HEIGHT, anchor.top - GAP - MARGIN);
  return {
    left: clamp(anchor.left, MARGIN, Math.max(MARGIN, view.width - MARGIN - popover.width)),
    top: anchor.top - GAP - Math.min(popover.height, maxHeight),
    maxHeight,
  };
}
