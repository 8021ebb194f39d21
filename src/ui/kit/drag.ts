// Dragging inside a scrolling track. The scrolling element captures the pointer, because the pressed element may scroll
// out of view.
import type { PointerEvent as ReactPointerEvent } from 'react';

/** The track scrolls while the pointer is this close to an edge of the view. */
const SIDE_PX = 28;
const SCROLL_PX_PER_FRAME = 0.45;
/** A press that moves less than this is a click. */
const CLICK_PX = 4;

export interface DragMove {
  /** Distance from where the drag began, including what was scrolled meanwhile. */
  deltaPx: number;
  clientX: number;
  clientY: number;
  shiftKey: boolean;
}

interface DragHandlers {
  /** Called only after the pointer has moved far enough to be a drag. */
  onMove: (move: DragMove) => void;
  /** `moved` is false for a click. `canceled` asks the caller to undo the drag's changes. */
  onEnd: (end: { moved: boolean; canceled: boolean }) => void;
}

export function startDrag(
  event: ReactPointerEvent<HTMLElement>,
  scroller: HTMLElement,
  { onMove, onEnd }: DragHandlers,
  /** The direction in which the element scrolls. */
  along: 'x' | 'y' = 'x',
): void {
  if (event.button !== 0) return;
  const { pointerId, clientX: startX, clientY: startY } = event;
  const startScroll = scroller.scrollLeft;
  let last: Omit<DragMove, 'deltaPx'> = event;
  let moved = false;
  let frame = 0;
  // Measured once per drag, because measuring in every frame would force extra page layouts.
  const view = scroller.getBoundingClientRect();

  const tell = () => {
    const { clientX, clientY, shiftKey } = last;
    const deltaPx = clientX - startX + scroller.scrollLeft - startScroll;
    onMove({ deltaPx, clientX, clientY, shiftKey });
  };
  const scroll = () => {
    const [at, start, end, offset] =
      along === 'x'
        ? ([last.clientX, view.left, view.right, 'scrollLeft'] as const)
        : ([last.clientY, view.top, view.bottom, 'scrollTop'] as const);
    const over = Math.min(0, at - start - SIDE_PX) + Math.max(0, at - end + SIDE_PX);
    if (over !== 0) {
      const before = scroller[offset];
      scroller[offset] += over * SCROLL_PX_PER_FRAME;
      if (scroller[offset] !== before) tell();
    }
    frame = requestAnimationFrame(scroll);
  };
  const move = (next: PointerEvent) => {
    last = next;
    if (!moved && Math.hypot(next.clientX - startX, next.clientY - startY) < CLICK_PX) return;
    if (!moved) frame = requestAnimationFrame(scroll);
    moved = true;
    tell();
  };
  const end = (canceled: boolean) => {
    cancelAnimationFrame(frame);
    scroller.removeEventListener('pointermove', move);
    scroller.removeEventListener('lostpointercapture', release);
    window.removeEventListener('keydown', onKey, true);
    if (scroller.hasPointerCapture(pointerId)) scroller.releasePointerCapture(pointerId);
    // Unless the focused element has arrow keys of its own, they must move the playhead after the drag.
    const focused = document.activeElement as HTMLElement | null;
    if (along === 'x' && scroller.contains(focused) && focused!.role !== 'application') focused!.blur();
    onEnd({ moved, canceled });
  };
  const release = () => end(false);
  const onKey = (key: KeyboardEvent) => {
    // Blocks every key: an edit in the middle of a drag would change what is being dragged.
    key.preventDefault();
    key.stopImmediatePropagation();
    if (key.key === 'Escape') end(true);
  };
  scroller.setPointerCapture(pointerId);
  scroller.addEventListener('pointermove', move);
  scroller.addEventListener('lostpointercapture', release);
  window.addEventListener('keydown', onKey, true);
}
