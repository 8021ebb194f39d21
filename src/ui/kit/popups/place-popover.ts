import { clamp } from '#shared/numbers.ts';

export interface Box {
  top: number;
  bottom: number;
  left: number;
  right: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface PopoverPlacement {
  left: number;
  top: number;
}

/** Pixels between the popover and its anchor, and at least to the edges of the window. */
const GAP = 8;

/** Places the popover below its anchor when it fits there, otherwise on the side with more room. */
export function placePopover(anchor: Box, popover: Size, view: Size): PopoverPlacement {
  const { top, bottom } = anchor;
  const below = view.height - bottom - GAP;
  const above = below < popover.height && top - GAP > below;
  const wanted = above ? top - GAP - popover.height : bottom + GAP;
  const centred = (anchor.left + anchor.right - popover.width) / 2;
  return {
    top: Math.max(GAP, Math.min(wanted, view.height - GAP - popover.height)),
    left: clamp(centred, GAP, Math.max(GAP, view.width - GAP - popover.width)),
  };
}
