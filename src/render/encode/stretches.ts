/** Divides a body into the stretches that are encoded side by side. */
import { availableParallelism, totalmem } from 'node:os';
import { clamp } from '#shared/numbers.ts';

/** Part of a cut, or all of it. Counted in frames of the joined cuts, before the clip's speed. */
export interface Stretch {
  /** Which cut. */
  cut: number;
  /** From the cut's start. */
  from: number;
  frames: number;
  /** Where its pictures lie in the film, and how many there are. */
  played: { at: number; frames: number };
}

/** A shorter part of a cut isn't worth a start of its own, which takes half a second. */
const LEAST_SECONDS = 4;
/** Each takes more than one core and some 0.6 GB: a machine with 8 of both has room for four. */
export function encodersAtOnce({ cores = availableParallelism(), memory = totalmem() } = {}): number {
  return clamp(Math.min(Math.floor(memory / 2 ** 31), Math.floor(cores / 2)), 1, 4);
}

/** `cuts` are the frames of each. One that would keep an encoder busy while the others have ended is divided. */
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
  // A cut of one frame may fall between two pictures of a clip that plays faster.
  return stretches.filter(({ played }) => played.frames > 0);
}
