/** Draws a part of the clip whose pictures have times from 0, although it comes later in the exported video. */
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { AnimatedMeta } from '#shared/project/layers/animated-picture.ts';
import type { ImageLayer } from '#shared/project/project-types.ts';
import { MOTION } from '../model/image-motion.ts';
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

/** When a part begins in the exported clip. */
export interface StretchStart {
  at: JoinedSeconds;
  /**
   * When its cut begins. At other speeds, that may be up to half a picture after `at`, and the first picture already
   * shows what begins with the cut.
   */
  cutAt?: JoinedSeconds;
}

/** Gives filters the times that the pictures have in the exported video. The first picture gets `firstAt`. */
export function atTime(at: number, filters: string, firstAt = at): string {
  const [ticks, first] = [Math.round(at * TICKS), Math.round(firstAt * TICKS)];
  if (first > ticks) {
    const there = `setpts='if(PTS,PTS+${ticks},${first})'`;
    return `${BY_TICKS},${there},${filters},setpts='if(gt(PTS,${first}),PTS-${ticks},0)'`;
  }
  return ticks > 0 ? `${BY_TICKS},setpts=PTS+${ticks},${filters},setpts=PTS-${ticks}` : filters;
}

/**
 * Draws a subtitle document. The small offset compensates for times that are cut off to milliseconds, which would delay
 * texts by one picture.
 */
export const burnAtTime = ({ at, cutAt = at }: StretchStart, burn: string) =>
  atTime(at + 0.0005, burn, cutAt + 0.0005);

/** A layer includes both its ends, even after rounding. */
const EDGE_SECONDS = 0.001;

/**
 * Skips the rounds that a moving sticker has already played, because each would be decoded again. Only whole rounds are
 * skipped, so that its frames keep their times.
 */
function withoutPastRounds(sticker: ImageLayer, { frames, fps }: AnimatedMeta): LayerAtMoment {
  const round = frames / fps;
  const skipped = Math.floor(-sticker.from / round) * round;
  // A sticker with an `animatedSince` has finished popping up.
  if (skipped < MOTION.pop.settle) return sticker;
  return { ...sticker, from: sticker.from + skipped, animatedSince: skipped };
}

/**
 * Returns the layers of this part with their times relative to its start. Layers that began earlier have a negative
 * start.
 */
export function layersOfStretch(
  layers: readonly LayerAtMoment[],
  { at, cutAt = at }: StretchStart,
  seconds: number,
): LayerAtMoment[] {
  return layers
    .filter(({ from, to }) => from <= at + seconds && to >= Math.max(at, cutAt))
    .map((layer) => {
      const from = layer.from <= cutAt ? Math.min(layer.from, at) : layer.from;
      const moved = { ...layer, from: from - at - EDGE_SECONDS, to: layer.to - at + EDGE_SECONDS };
      if (moved.from >= 0) return moved;
      // The already shown part of a video is skipped.
      if (moved.kind === 'video') return { ...moved, from: 0, start: (moved.start ?? 0) - moved.from };
      return moved.kind === 'image' && moved.animated ? withoutPastRounds(moved, moved.animated) : moved;
    });
}
