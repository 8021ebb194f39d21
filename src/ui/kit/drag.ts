// Following the pointer over a track that scrolls. The scrolling element keeps the pointer: what was pressed may be
// scrolled away.
import type { PointerEvent as ReactPointerEvent } from 'react';

/** So near to a side of the view the track begins to move. */
const SIDE_PX = 28;
const SCROLL_PX_PER_FRAME = 0.45;
/** A press that moves less is a click. */
const CLICK_PX = 4;

export interface DragMove {
  /** From where the drag began, with what was scrolled meanwhile. */
  deltaPx: number;
  clientX: number;
  clientY: number;
  shiftKey: boolean;
}

interface DragHandlers {
  /** The first one comes when the pointer has moved far enough to mean it. */
  onMove: (move: DragMove) => void;
  /** `moved`: false for a click. `canceled`: what was done is to be taken back. */
  onEnd: (end: { moved: boolean; canceled: boolean }) => void;
}

export function startDrag(
  event: ReactPointerEvent<HTMLElement>,
  scroller: HTMLElement,
  { onMove, onEnd }: DragHandlers,
  /** Along which the element scrolls. */
  along: 'x' | 'y' = 'x',
): void {
  if (event.button !== 0) return;
  const { pointerId, clientX: startX, clientY: startY } = event;
  const startScroll = scroller.scrollLeft;
  let last: Omit<DragMove, 'deltaPx'> = event;
  let moved = false;
  let frame = 0;
  // Once: measuring in every frame would lay the page out before all of the frame's changes are in.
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
    // The arrow keys go on moving the playhead, not what was dragged, unless that has keys of its own.
    const focused = document.activeElement as HTMLElement | null;
    if (along === 'x' && scroller.contains(focused) && focused!.role !== 'application') focused!.blur();
    onEnd({ moved, canceled });
  };
  const release = () => end(false);
  const onKey = (key: KeyboardEvent) => {
    // Whatever key it is: an edit in the middle of a drag would pull the ground from under it.
    key.preventDefault();
    key.stopImmediatePropagation();
    if (key.key === 'Escape') end(true);
  };
  scroller.setPointerCapture(pointerId);
  scroller.addEventListener('pointermove', move);
  scroller.addEventListener('lostpointercapture', release);
  window.addEventListener('keydown', onKey, true);
}
