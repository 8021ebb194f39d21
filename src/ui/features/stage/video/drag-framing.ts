import type { PointerEvent } from 'react';
import type { Point } from '#shared/render/caption-types.ts';
import { beginDragStep } from '#ui/editor/project/drag-step.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import { STAGE_TEXTS } from '../ko-stage.ts';
import { draggedFrame, type SnappedAlign, type SourceWindow, snapFrameAlign } from '../texts/stage-keys.ts';
import type { FramingEditor } from './framing-editor.ts';

/**
 * Moves a framing with the pointer. It snaps to the face and the middle, unless Shift is pressed. `perPx` is the share
 * of the source that one pixel moves the picture; if negative, the pointer moves the window instead.
 */
export function dragFraming(
  event: PointerEvent<HTMLElement>,
  { frame, face, keyBase, commandFor }: FramingEditor,
  window: SourceWindow,
  perPx: Point,
): void {
  const { clientX, clientY } = event;
  const isWhole = window.w > 0.999 && window.h > 0.999;
  const step = beginDragStep(keyBase);
  let heldAt: SnappedAlign['snapped'] = null;
  startDrag(event, event.currentTarget, {
    onMove(to) {
      if (isWhole) return;
      const [dx, dy] = [(to.clientX - clientX) * perPx.x, (to.clientY - clientY) * perPx.y];
      const dragged = draggedFrame(frame, window, dx, dy);
      const free = { alignX: Math.round(dragged.alignX!), alignY: Math.round(dragged.alignY!) };
      const { alignX, alignY, snapped } = to.shiftKey
        ? { ...free, snapped: null }
        : snapFrameAlign(free, window, face);
      heldAt = snapped;
      step.send(commandFor({ zoom: frame.zoom ?? 1, alignX, alignY }));
    },
    onEnd(end) {
      if (isWhole && end.moved) editor.say(STAGE_TEXTS.zoomFirst);
      if (heldAt && !end.canceled) editor.say(STAGE_TEXTS.snapped[heldAt]);
      step.end(end);
    },
  });
}
