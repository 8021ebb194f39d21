/** Draws a part of the clip whose pictures have times from 0, although it comes later in the exported video. */
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { LayerAtMoment } from '../model/layers-at-moment.ts';

/**
 * Ticks per second. Each picture lasts a whole number of them at any speed. With rounded times, moving layers would be
 * drawn one picture too early.
 */
const TICKS = 90_000;
const BY_TICKS = `settb=1/${TICKS}`;

/** Sets the pictures' times to start from 0. */
export const fromStart = (picturesPerSecond: number) =>
  `${BY_TICKS},setpts=N*${Math.round(TICKS / picturesPerSecond)}`;

/** Gives filters the times that the pictures have in the exported video. */
export function atTime(at: number, filters: string): string {
  const ticks = Math.round(at * TICKS);
  return ticks > 0 ? `${BY_TICKS},setpts=PTS+${ticks},${filters},setpts=PTS-${ticks}` : filters;
}

/**
 * Draws a subtitle document. The small offset compensates for times that are cut off to milliseconds, which would delay
 * texts by one picture.
 */
export const burnAtTime = (at: number, burn: string) => atTime(at + 0.0005, burn);

/** A layer includes both its ends, even after rounding. */
const EDGE_SECONDS = 0.001;

/**
 * Returns the layers of this part with their times relative to its start. Layers that began earlier have a negative
 * start.
 */
export function layersOfStretch(
  layers: readonly LayerAtMoment[],
  at: JoinedSeconds,
  seconds: number,
): LayerAtMoment[] {
  return layers
    .filter(({ from, to }) => from <= at + seconds && to >= at)
    .map((layer) => {
      const moved = { ...layer, from: layer.from - at - EDGE_SECONDS, to: layer.to - at + EDGE_SECONDS };
      // The already shown part of a video is skipped.
      return moved.kind === 'video' && moved.from < 0
        ? { ...moved, from: 0, start: (moved.start ?? 0) - moved.from }
        : moved;
    });
}
