/** A stretch of the body whose pictures are timed from 0, although they lie later in the film. */
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { LayerAtMoment } from '../model/layers-at-moment.ts';

/**
 * So many in a second that each picture lasts a whole number of them, at any speed of the clip. Times that are cut short
 * lie a hair before their picture, and moving layers would show the one before.
 */
const TICKS = 90_000;
const BY_TICKS = `settb=1/${TICKS}`;

/** Times the pictures from 0 on. */
export const fromStart = (picturesPerSecond: number) =>
  `${BY_TICKS},setpts=N*${Math.round(TICKS / picturesPerSecond)}`;

/** Gives filters the time that the pictures have in the film. */
export function atTime(at: number, filters: string): string {
  const ticks = Math.round(at * TICKS);
  return ticks > 0 ? `${BY_TICKS},setpts=PTS+${ticks},${filters},setpts=PTS-${ticks}` : filters;
}

/** Burns in a subtitle document. Its times are cut short to milliseconds, and texts would come a picture late. */
export const burnAtTime = (at: number, burn: string) => atTime(at + 0.0005, burn);

/** A layer is on at both its ends, however its times are rounded. */
const EDGE_SECONDS = 0.001;

/** The layers that are on in the stretch, on its own time. One that came on earlier begins before 0. */
export function layersOfStretch(
  layers: readonly LayerAtMoment[],
  at: JoinedSeconds,
  seconds: number,
): LayerAtMoment[] {
  return layers
    .filter(({ from, to }) => from <= at + seconds && to >= at)
    .map((layer) => {
      const moved = { ...layer, from: layer.from - at - EDGE_SECONDS, to: layer.to - at + EDGE_SECONDS };
      // What a video showed before is never read.
      return moved.kind === 'video' && moved.from < 0
        ? { ...moved, from: 0, start: (moved.start ?? 0) - moved.from }
        : moved;
    });
}
