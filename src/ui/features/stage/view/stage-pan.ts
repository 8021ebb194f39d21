// Pans a zoomed stage with the middle mouse button, with the space bar held, or by dragging an empty part of the
// picture.
import { takesTyping } from '#ui/editor/controls/keys.ts';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { stageZoom } from './stage-zoom.ts';

const MIDDLE_BUTTON = 1;
const DRAG_PX = 4;
/** Items on the picture handle the left button themselves. */
const EMPTY = '[data-stage-frame] canvas, [data-stage-bare], [data-stage-pane]';

interface StagePan {
  pointerId: number;
  x: number;
  y: number;
  /** A press on the empty stage is a click unless the pointer moves. */
  moved: boolean;
}

export function panByHand(
  area: HTMLElement,
  panBy: (dx: number, dy: number) => void,
  signal: AbortSignal,
): void {
  let pan: StagePan | null = null;
  /** Set while the space bar is held: whether it was used for panning. If not, releasing it starts playback. */
  let space: { used: boolean } | null = null;
  const isZoomed = () => stageZoom.get().zoom > 1;
  const showMode = () => {
    area.dataset.pan = pan?.moved ? 'drag' : space ? 'space' : '';
  };
  const grip = (event: PointerEvent) => {
    pan = { pointerId: event.pointerId, x: event.clientX, y: event.clientY, moved: true };
    area.setPointerCapture(event.pointerId);
    if (space) space.used = true;
    showMode();
  };
  const letGo = () => {
    pan = null;
    showMode();
  };

  const onStagePointerDown = (event: PointerEvent) => {
    const { button, pointerId, clientX: x, clientY: y } = event;
    if (button === MIDDLE_BUTTON || (button === 0 && space)) {
      event.preventDefault();
      event.stopPropagation();
      grip(event);
    } else if (button === 0 && isZoomed() && (event.target as Element).matches(EMPTY))
      pan = { pointerId, x, y, moved: false };
  };
  const onStagePointerMove = (event: PointerEvent) => {
    if (pan?.pointerId !== event.pointerId) return;
    if (event.buttons === 0) return letGo();
    const [dx, dy] = [pan.x - event.clientX, pan.y - event.clientY];
    if (!pan.moved && Math.hypot(dx, dy) < DRAG_PX) return;
    panBy(dx, dy);
    grip(event);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.code !== 'Space') return;
    const isTaken =
      document.documentElement.hasAttribute('data-popup') ||
      (event.target instanceof HTMLElement &&
        (takesTyping(event.target) || event.target.matches('button:focus-visible')));
    if (!space && (event.repeat || isTaken || !isZoomed() || !area.matches(':hover'))) return;
    event.preventDefault();
    event.stopPropagation();
    space ??= { used: pan !== null };
    showMode();
  };
  const releaseSpace = (event: KeyboardEvent | FocusEvent) => {
    const isKey = event instanceof KeyboardEvent;
    if (!space || (isKey && event.code !== 'Space')) return;
    if (isKey && !space.used && !actions.why('play')) actions.run('play');
    space = null;
    showMode();
  };

  area.addEventListener('pointerdown', onStagePointerDown, { capture: true, signal });
  area.addEventListener('pointermove', onStagePointerMove, { signal });
  area.addEventListener('pointerup', letGo, { signal });
  area.addEventListener('pointercancel', letGo, { signal });
  addEventListener('keydown', onKeyDown, { capture: true, signal });
  addEventListener('keyup', releaseSpace, { capture: true, signal });
  addEventListener('blur', releaseSpace, { signal });
}
