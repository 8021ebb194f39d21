import { type RefObject, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { gesture } from '../timeline-store.ts';
import { fitZoom, type Zoom, zoomAround } from './timeline-layout.ts';

/** Space before the first cut. */
export const TRACK_PAD_PX = 16;
/** Space after the last cut. It holds the button that chooses an opening sentence. */
export const TRACK_END_PX = 116;
/** The rendered part moves in steps of this many pixels, so that scrolling rarely renders anything. */
const WINDOW_STEP_PX = 480;

export interface Scale {
  pxPerSecond: number;
  /** The rendered part of the axis: the visible part and a little on both sides. */
  from: number;
  to: number;
}

export interface ScaleControl {
  scale: Scale;
  scroller: RefObject<HTMLDivElement | null>;
  onScroll: () => void;
  zoomBy: (factor: number, anchorPx?: number) => void;
  showAll: () => void;
}

/** Zoom and scroll position of the timeline. It shows the whole clip until the user zooms. */
export function useScale(axis: TimelineAxis, sourceSeconds: number, clipId: string): ScaleControl {
  const scroller = useRef<HTMLDivElement>(null);
  const [zoom, setZoom] = useState<Zoom>({ pxPerSecond: 50 });
  const [view, setView] = useState({ from: 0, to: 4 * WINDOW_STEP_PX });
  const isFitted = useRef(true);
  /** The last requested zoom. Another request may arrive before it was rendered. */
  const wanted = useRef(zoom);
  const scrollNext = useRef<number | null>(null);
  const latest = useRef({ axis, sourceSeconds });
  latest.current = { axis, sourceSeconds };

  /**
   * Cached, because reading these values from the element forces a layout, which every step of a trim would then do
   * twice.
   */
  const measured = useRef({ scrollLeft: 0, clientWidth: 0 });
  const place = useCallback(() => {
    const { scrollLeft, clientWidth } = measured.current;
    const left = scrollLeft - shiftOf(scroller.current!.firstElementChild as HTMLElement);
    const from = Math.floor(left / WINDOW_STEP_PX - 1) * WINDOW_STEP_PX;
    const to = Math.ceil((left + clientWidth) / WINDOW_STEP_PX + 1) * WINDOW_STEP_PX;
    setView((before) => (before.from === from && before.to === to ? before : { from, to }));
  }, []);

  const look = useCallback(() => {
    const { scrollLeft, clientWidth } = scroller.current!;
    measured.current = { scrollLeft, clientWidth };
    place();
  }, [place]);

  const go = useCallback((next: Zoom, scrollLeft: number) => {
    const isDrawn = scrollNext.current === null;
    if (isDrawn && next.pxPerSecond === wanted.current.pxPerSecond) {
      scroller.current!.scrollLeft = scrollLeft;
      return;
    }
    // The track has its new width only after it was rendered.
    scrollNext.current = scrollLeft;
    wanted.current = next;
    setZoom(next);
  }, []);

  const wholeZoom = useCallback(() => {
    const { axis, sourceSeconds } = latest.current;
    const spans = axis.spans.map(({ axisStart, axisEnd }) => ({ start: axisStart, end: axisEnd }));
    const whole = [{ start: 0, end: axis.spans.at(-1)?.axisEnd ?? 0 }];
    const width = scroller.current!.clientWidth - TRACK_PAD_PX - TRACK_END_PX;
    return axis.kind === 'output' ? fitZoom(whole, width, 0, 0) : fitZoom(spans, width, sourceSeconds);
  }, []);

  const showAll = useCallback(() => {
    const whole = wholeZoom();
    isFitted.current = true;
    if (whole) go(whole.zoom, whole.scrollPx);
  }, [wholeZoom, go]);

  const zoomBy = useCallback(
    (factor: number, anchorPx = scroller.current!.clientWidth / 2) => {
      const scrollLeft = scrollNext.current ?? scroller.current!.scrollLeft;
      const anchor = anchorPx - TRACK_PAD_PX;
      const next = zoomAround(wanted.current, factor, anchor, scrollLeft, wholeZoom()?.zoom);
      isFitted.current = false;
      go(next.zoom, next.scrollLeft);
    },
    [wholeZoom, go],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: another clip or another view is seen whole
  useLayoutEffect(() => showAll(), [clipId, axis.kind, showAll]);
  useLayoutEffect(() => {
    // During a drag, scroll events report all changes.
    if (gesture.get().trim && scrollNext.current === null) return place();
    if (scrollNext.current !== null && wanted.current === zoom) {
      scroller.current!.scrollLeft = scrollNext.current;
      scrollNext.current = null;
    }
    look();
  });
  // Runs in the layout phase, because a timeline that is being removed shrinks and must not be measured.
  useLayoutEffect(() => {
    const watcher = new ResizeObserver(() => (isFitted.current ? showAll() : look()));
    watcher.observe(scroller.current!);
    return () => watcher.disconnect();
  }, [showAll, look]);

  const { pxPerSecond } = zoom;
  const scale = useMemo(
    () => ({
      pxPerSecond,
      from: Math.max(0, (view.from - TRACK_PAD_PX) / pxPerSecond),
      to: Math.max(0, (view.to - TRACK_PAD_PX) / pxPerSecond),
    }),
    [pxPerSecond, view],
  );
  return { scale, scroller, onScroll: look, zoomBy, showAll };
}

/** Returns how far the track is shifted while the front of a cut is dragged. */
export const shiftOf = (track: HTMLElement) => Number.parseFloat(track.style.translate) || 0;

/** Number of steps of the zoom slider. Each step zooms by the same factor. */
export const ZOOM_STEPS = 100;
export const zoomStep = (pxPerSecond: number, min: number, max: number) =>
  clamp(Math.round((ZOOM_STEPS * Math.log(pxPerSecond / min)) / Math.log(max / min)), 0, ZOOM_STEPS);
export const zoomOfStep = (step: number, min: number, max: number) =>
  min * (max / min) ** (step / ZOOM_STEPS);
