/** A stretch of the body whose pictures are timed from 0, although they lie later in the film. */
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { LayerAtMoment } from '../model/layers-at-moment.ts';

/** Gives filters the time that the pictures have in the film. Counted in microseconds, or times would be cut short. */
export function atTime(at: number, filters: string): string {
  const ticks = Math.round(at * 1e6);
  return ticks > 0 ? `settb=AVTB,setpts=PTS+${ticks},${filters},setpts=PTS-${ticks}` : filters;
}

/** The layers that are on in the stretch, on its own time. One that came on earlier begins before 0. */
export function layersOfStretch(
  layers: readonly LayerAtMoment[],
  at: JoinedSeconds,
  seconds: number,
): LayerAtMoment[] {
  if (at === 0) return [...layers];
  return layers
    .filter(({ from, to }) => from <= at + seconds && to >= at)
    .map((layer) => {
      const moved = { ...layer, from: layer.from - at, to: layer.to - at };
      // What a video showed before is never read.
      return moved.kind === 'video' && moved.from < 0
        ? { ...moved, from: 0, start: (moved.start ?? 0) - moved.from }
        : moved;
    });
}
