import { availableParallelism, totalmem } from 'node:os';
import { clamp } from '#shared/numbers.ts';

/** A cut or a part of it, in frames of the joined cuts before the clip's speed is applied. */
export interface Stretch {
  /** Index of the cut. */
  cut: number;
  /** Frames from the cut's start. */
  from: number;
  frames: number;
  /** Position and number of its frames in the exported clip. */
  played: { at: number; frames: number };
}

/** Minimum length of a part. Starting an encode takes half a second, which isn't worth it for shorter ones. */
const LEAST_SECONDS = 4;
/** Each encode uses more than one core and about 0.6 GB of memory, so a computer with 8 cores and 8 GB runs four. */
export function encodersAtOnce({ cores = availableParallelism(), memory = totalmem() } = {}): number {
  return clamp(Math.min(Math.floor(memory / 2 ** 31), Math.floor(cores / 2)), 1, 4);
}

/**
 * `cuts` contains the number of frames of each cut. A cut is divided when it would still be encoding after all others
 * have finished.
 */
export function divideBody(
  cuts: readonly number[],
  { speed, frameRate, places }: { speed: number; frameRate: number; places: number },
): Stretch[] {
  const total = cuts.reduce((sum, frames) => sum + frames, 0);
  const playedAt = (at: number) => Math.max(at === total ? 1 : 0, Math.round(at / speed));
  let before = 0;
  const stretches = cuts.flatMap((length, cut) => {
    const start = before;
    before += length;
    const most = Math.max(1, Math.floor(length / (LEAST_SECONDS * frameRate)));
    const parts = clamp(Math.round((length * places) / total), 1, most);
    return Array.from({ length: parts }, (_, part) => {
      const [from, to] = [part, part + 1].map((n) => Math.round((n * length) / parts)) as [number, number];
      const at = playedAt(start + from);
      return { cut, from, frames: to - from, played: { at, frames: playedAt(start + to) - at } };
    });
  });
  // At a higher speed, a cut of one frame may fall between two exported frames.
  return stretches.filter(({ played }) => played.frames > 0);
}
