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

interface Drag {
  /** Called only after the pointer has moved far enough to be a drag. */
  onMove: (move: DragMove) => void;
  /** `moved` is false for a click. `canceled` asks the caller to undo the drag's changes. */
  onEnd: (end: { moved: boolean; canceled: boolean }) => void;
  /** The direction in which the element scrolls while the pointer is near its edges. Without it, the element stays. */
  scrolls?: 'x' | 'y';
  /** A field or list inside the element keeps the focus. Otherwise the arrow keys go on moving the playhead. */
  keepsFocus?: true;
}

/** Follows the pointer from its press on an element until it is released or Escape is pressed. */
export function startDrag(
  event: ReactPointerEvent<HTMLElement>,
  element: HTMLElement,
  { onMove, onEnd, scrolls, keepsFocus }: Drag,
): void {
  if (event.button !== 0) return;
  const { pointerId, clientX: startX, clientY: startY } = event;
  const startScroll = element.scrollLeft;
  let last: Omit<DragMove, 'deltaPx'> = event;
  let moved = false;
  let stopScrolling = () => {};

  const tell = () => {
    const { clientX, clientY, shiftKey } = last;
    const deltaPx = clientX - startX + element.scrollLeft - startScroll;
    onMove({ deltaPx, clientX, clientY, shiftKey });
  };
  const move = (next: PointerEvent) => {
    last = next;
    if (!moved && Math.hypot(next.clientX - startX, next.clientY - startY) < CLICK_PX) return;
    if (!moved && scrolls) stopScrolling = scrollAtEdges(element, scrolls, () => last, tell);
    moved = true;
    tell();
  };
  const end = (canceled: boolean) => {
    stopScrolling();
    element.removeEventListener('pointermove', move);
    element.removeEventListener('lostpointercapture', release);
    window.removeEventListener('keydown', onKey, true);
    if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId);
    if (!keepsFocus) dropFocusIn(element);
    onEnd({ moved, canceled });
  };
  const release = () => end(false);
  const onKey = (key: KeyboardEvent) => {
    // All keys are blocked during a drag, because an edit in the middle of it would change what is being dragged.
    key.preventDefault();
    key.stopImmediatePropagation();
    if (key.key === 'Escape') end(true);
  };
  element.setPointerCapture(pointerId);
  element.addEventListener('pointermove', move);
  element.addEventListener('lostpointercapture', release);
  window.addEventListener('keydown', onKey, true);
}

/** Scrolls an element while the pointer is near one of its edges, until the returned function is called. */
function scrollAtEdges(
  element: HTMLElement,
  direction: 'x' | 'y',
  pointer: () => { clientX: number; clientY: number },
  onScroll: () => void,
): () => void {
  // Measured once per drag, because measuring in every frame would force extra page layouts.
  const view = element.getBoundingClientRect();
  const [start, end, offset] =
    direction === 'x'
      ? ([view.left, view.right, 'scrollLeft'] as const)
      : ([view.top, view.bottom, 'scrollTop'] as const);
  const step = () => {
    const { clientX, clientY } = pointer();
    const at = direction === 'x' ? clientX : clientY;
    const over = Math.min(0, at - start - SIDE_PX) + Math.max(0, at - end + SIDE_PX);
    if (over !== 0) {
      const before = element[offset];
      element[offset] += over * SCROLL_PX_PER_FRAME;
      if (element[offset] !== before) onScroll();
    }
    frame = requestAnimationFrame(step);
  };
  let frame = requestAnimationFrame(step);
  return () => cancelAnimationFrame(frame);
}

/** Elements with the role "application" have arrow keys of their own and stay focused. */
function dropFocusIn(element: HTMLElement): void {
  const focused = document.activeElement as HTMLElement | null;
  if (element.contains(focused) && focused!.role !== 'application') focused!.blur();
}
