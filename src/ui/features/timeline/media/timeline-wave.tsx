import { memo, useLayoutEffect, useMemo, useRef } from 'react';
import type { AxisSpan } from '#editing/cuts/clip-clocks.ts';
import type { Waveform } from '#media/timeline/media-timeline.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { PRESSABLE_PX } from '../scale/timeline-layout.ts';
import type { Scale } from '../scale/use-scale.ts';
import styles from '../timeline.module.css';
import { gesture, timelineMedia } from '../timeline-store.ts';

/** A constant, because reading it from the page's styles would force a layout with every move of an edge. */
const COLOUR = '#7d848d';
const HEIGHT = 36;
/** The visible gap between two cuts. */
const GAP_PX = 2;

/** How many bins of the fine curve are merged into one of the coarse curve. */
const COARSE_BINS = 20;

/** Merges the curve for a view of several hours, in which one column of pixels represents seconds. */
function coarser({ binSeconds, peaks }: Waveform): Waveform {
  const loudest = (_: unknown, bin: number) =>
    Math.max(...peaks.slice(bin * COARSE_BINS, (bin + 1) * COARSE_BINS));
  const length = Math.ceil(peaks.length / COARSE_BINS);
  return { binSeconds: binSeconds * COARSE_BINS, peaks: Array.from({ length }, loudest) };
}

/** Returns the highest peak under one column of pixels; null where nothing is prepared. */
function peakUnder({ binSeconds, peaks }: Waveform, from: number, to: number): number | null {
  const first = Math.max(0, Math.floor(from / binSeconds));
  const last = Math.min(peaks.length - 1, Math.max(first, Math.ceil(to / binSeconds) - 1));
  let peak = -1;
  for (let bin = first; bin <= last; bin++) if (peaks[bin]! > peak) peak = peaks[bin]!;
  return peak < 0 ? null : Math.min(1, peak);
}

interface TimelineWaveProps {
  spans: readonly AxisSpan[];
  scale: Scale;
}

/**
 * Draws the sound curve of all visible cuts on one canvas. One for each cut would slow down every frame of the page.
 */
export const TimelineWave = memo(function TimelineWave({ spans, scale }: TimelineWaveProps) {
  const fine = useStore(timelineMedia, (state) => state.waveform);
  const coarse = useMemo(() => fine && coarser(fine), [fine]);
  const lifted = useStore(gesture, (state) => state.lifted);
  const canvas = useRef<HTMLCanvasElement>(null);
  const { pxPerSecond } = scale;
  const waveform = coarse && coarse.binSeconds * pxPerSecond < 1 ? coarse : fine;
  const end = spans.reduce((latest, { axisEnd }) => Math.max(latest, axisEnd), 0);
  const left = Math.floor(scale.from * pxPerSecond);
  const width = Math.max(0, Math.ceil(Math.min(scale.to, end) * pxPerSecond) - left);

  useLayoutEffect(() => {
    const element = canvas.current!;
    const density = devicePixelRatio;
    const [wide, high] = [Math.ceil(width * density), Math.ceil(HEIGHT * density)];
    // Setting a canvas size allocates new memory, even if the size is the same.
    if (element.width !== wide || element.height !== high)
      Object.assign(element, { width: wide, height: high });
    const pen = element.getContext('2d');
    pen?.setTransform(density, 0, 0, density, 0, 0);
    pen?.clearRect(0, 0, width, HEIGHT);
    if (!pen || !waveform || !(waveform.binSeconds > 0)) return;
    pen.fillStyle = COLOUR;

    const draw = ({ sourceStart, axisStart, axisEnd, rate }: AxisSpan, byPx = 0) => {
      const start = axisStart * pxPerSecond - left + byPx;
      const ownWidth = (axisEnd - axisStart) * pxPerSecond;
      const stop = start + ownWidth - (ownWidth < PRESSABLE_PX ? 0 : GAP_PX);
      if (byPx !== 0) pen.clearRect(start, 0, stop - start, HEIGHT);
      // Aligned with whole pixels of the source's own curve, so that it doesn't flicker while an edge is dragged.
      const ownPxPerSecond = pxPerSecond / rate;
      const origin = start - sourceStart * ownPxPerSecond;
      const [from, to] = [Math.max(0, start), Math.min(width, stop)];
      for (let column = Math.floor(from - origin); column + origin < to; column++) {
        const peak = peakUnder(waveform, column / ownPxPerSecond, (column + 1) / ownPxPerSecond);
        if (peak === null) continue;
        const half = Math.max(1, (peak * HEIGHT) / 2);
        const x = Math.max(from, column + origin);
        pen.fillRect(x, HEIGHT / 2 - half, Math.min(to, column + origin + 1) - x, 2 * half);
      }
    };
    for (const span of spans) if (span.segmentId !== lifted?.cutId) draw(span);
    const moved = lifted && spans.find(({ segmentId }) => segmentId === lifted.cutId);
    if (moved) draw(moved, lifted.byPx);
  }, [waveform, spans, pxPerSecond, left, width, lifted]);
  return <canvas ref={canvas} className={styles.wave} style={{ left, width, height: HEIGHT }} />;
});
