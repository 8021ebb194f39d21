import { useLayoutEffect, useRef } from 'react';
import type { Waveform } from '#media/timeline/media-timeline.ts';
import styles from './timeline.module.css';
import type { Zoom } from './timeline-layout.ts';

/** Asking the page's styles for it would lay the page out anew with every move of an edge. */
const COLOUR = '#7d848d';

interface TimelineWaveProps {
  waveform: Waveform | null;
  /** In seconds of the source. */
  zoom: Zoom;
  height: number;
  /** The part of the source's sound that is seen. */
  scrollLeftPx: number;
  viewportPx: number;
}

/** The loudest of what lies under one column of pixels; null where nothing is prepared. */
function peakUnder({ binSeconds, peaks }: Waveform, from: number, to: number): number | null {
  const first = Math.floor(from / binSeconds);
  const last = Math.max(first, Math.ceil(to / binSeconds) - 1);
  let peak: number | null = null;
  for (let bin = first; bin <= last; bin++) {
    const own = peaks[bin];
    if (own !== undefined && own >= 0) peak = Math.max(peak ?? 0, Math.min(1, own));
  }
  return peak;
}

export function TimelineWave({ waveform, zoom, height, scrollLeftPx, viewportPx }: TimelineWaveProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const width = Math.ceil(viewportPx);
  useLayoutEffect(() => {
    const element = canvas.current!;
    const density = devicePixelRatio;
    element.width = width * density;
    element.height = height * density;
    const pen = element.getContext('2d');
    if (!pen || !waveform || !(waveform.binSeconds > 0)) return;
    pen.scale(density, density);
    pen.fillStyle = COLOUR;
    // On whole pixels of the source's own curve, so that it doesn't shimmer while an edge is dragged.
    const first = Math.floor(scrollLeftPx);
    for (let column = first; column < scrollLeftPx + width; column++) {
      const peak = peakUnder(waveform, column / zoom.pxPerSecond, (column + 1) / zoom.pxPerSecond);
      if (peak === null) continue;
      const half = Math.max(1, (peak * height) / 2);
      pen.fillRect(column - scrollLeftPx, height / 2 - half, 1, 2 * half);
    }
  }, [waveform, zoom.pxPerSecond, height, width, scrollLeftPx]);
  return <canvas ref={canvas} className={styles.wave} style={{ width, height }} />;
}
