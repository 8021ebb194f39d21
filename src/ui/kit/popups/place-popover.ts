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

export interface PlaceOptions {
  /** Another element that the popover must not cover. */
  keep?: Box | null;
  prefer?: 'down' | 'up';
  margin?: number;
}

const GAP = 8;

/** Uses the preferred side when the popover fits there, otherwise the side with more room. */
function goesAbove(
  band: { top: number; bottom: number },
  height: number,
  view: number,
  prefer: 'down' | 'up',
) {
  const above = band.top;
  const below = view - band.bottom;
  if (prefer === 'up' ? above >= height : below >= height) return prefer === 'up';
  return above > below;
}

export function placePopover(
  anchor: Box,
  popover: Size,
  view: Size,
  { keep = null, prefer = 'down', margin = 8 }: PlaceOptions = {},
): PopoverPlacement {
  const top = Math.min(anchor.top, keep?.top ?? anchor.top);
  const bottom = Math.max(anchor.bottom, keep?.bottom ?? anchor.bottom);
  const above = goesAbove(
    { top: top - margin, bottom: bottom + margin },
    popover.height,
    view.height,
    prefer,
  );
  const wanted = above ? top - GAP - popover.height : bottom + GAP;
  const centred = (anchor.left + anchor.right - popover.width) / 2;
  return {
    top: Math.max(margin, Math.min(wanted, view.height - margin - popover.height)),
    left: clamp(centred, margin, Math.max(margin, view.width - margin - popover.width)),
  };
}
