/*
 * Keeps the stage's DOM in step with the shared `stageZoom` store. Wheel, pointer and action
 * handlers only compute a new view and set the store; the subscription to the store then writes
 * that view to the frame's style. `room` holds the measured shape of the pane, and each pan and
 * zoom step uses it to keep the view inside the frame.
 */
import { type RefObject, useCallback, useLayoutEffect, useRef } from 'react';
import type { Point } from '#shared/render/caption-types.ts';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { panByHand } from './stage-pan.ts';
import { heldZoom, nextZoom, type Room, roomOf, stageZoom, WHOLE_FRAME, zoomedTo } from './stage-zoom.ts';

const WHEEL_PX_PER_DOUBLING = 240;

/**
 * Zooms the stage by keyboard and by Ctrl with the wheel, which browsers also send for a pinch, and pans it by wheel
 * and pointer.
 */
export function useStageZoom(
  pane: RefObject<HTMLElement | null>,
  frame: RefObject<HTMLElement | null>,
  aspect: number,
) {
  const room = useRef<Room>({ width: 1, height: 1 });
  // Takes the middle of the wanted view and keeps the current zoom. The empty dependency list
  // keeps its identity stable, so the layout effect isn't torn down on each render.
  const moveTo = useCallback(
    ({ x, y }: Point) => stageZoom.set(heldZoom({ zoom: stageZoom.get().zoom, x, y }, room.current)),
    [],
  );

  useLayoutEffect(() => {
    const area = pane.current!;
    const hand = new AbortController();
    const { signal } = hand;
    const place = () => {
      const { zoom, x, y } = stageZoom.get();
      const { style } = frame.current!;
      style.setProperty('--zoom', String(zoom));
      // A percentage in `translate` refers to the frame's own size, so shares convert directly: x
      // = 0.75 gives -25%.
      style.translate = zoom === 1 ? '' : `${100 * (0.5 - x)}% ${100 * (0.5 - y)}%`;
    };
    const zoomTo = (zoom: number, anchor?: Point) =>
      stageZoom.set(zoomedTo(stageZoom.get(), zoom, room.current, anchor));
    // Pixels become shares of the frame at its present, zoomed size: 80 px on a frame 1600 px wide
    // moves the view by 0.05.
    const panBy = (dx: number, dy: number) => {
      const { width, height } = frame.current!.getBoundingClientRect();
      const { x, y } = stageZoom.get();
      moveTo({ x: x + dx / width, y: y + dy / height });
    };

    const onWheel = (event: WheelEvent) => {
      const { deltaX, deltaY, ctrlKey, metaKey, shiftKey, clientX, clientY } = event;
      // Works only because the listener is registered with `passive: false`; otherwise the browser
      // would also scroll or zoom the page.
      event.preventDefault();
      if (!ctrlKey && !metaKey) return shiftKey && !deltaX ? panBy(deltaY, 0) : panBy(deltaX, deltaY);
      const { left, top, width, height } = frame.current!.getBoundingClientRect();
      const anchor = { x: (clientX - left) / width, y: (clientY - top) / height };
      // Exponential, so equal turns scale equally: a deltaY of -240 doubles the zoom and 240
      // halves it, before `zoomedTo` clamps the result.
      zoomTo(stageZoom.get().zoom * 2 ** (-deltaY / WHEEL_PX_PER_DOUBLING), anchor);
    };
    area.addEventListener('wheel', onWheel, { passive: false, signal });
    panByHand(area, panBy, signal);

    const sizes = new ResizeObserver(() => {
      // The room must be updated before `moveTo`, which reads it to hold the view. Observing also
      // triggers a first call, which replaces the initial 1 by 1.
      room.current = roomOf({ width: area.clientWidth, height: area.clientHeight }, aspect);
      moveTo(stageZoom.get());
    });
    sizes.observe(area);
    const unfollow = stageZoom.subscribe(place);
    const withdraw = actions.provide({
      stageZoomIn: () => zoomTo(nextZoom(stageZoom.get().zoom, 1)),
      stageZoomOut: () => zoomTo(nextZoom(stageZoom.get().zoom, -1)),
      stageZoomFit: () => stageZoom.set(WHOLE_FRAME),
    });
    place();
    return () => {
      hand.abort();
      sizes.disconnect();
      unfollow();
      withdraw();
      // Comes after `unfollow`, so that the reset no longer calls `place`, whose frame may already
      // be gone.
      stageZoom.set(WHOLE_FRAME);
    };
  }, [pane, frame, aspect, moveTo]);

  return { room, moveTo };
}
