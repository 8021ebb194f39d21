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
  /** From the body's start. */
  at: number;
  /** Where its pictures lie in the film, and how many there are. */
  played: { at: number; frames: number };
}

/** So much of a cut is drawn by one encoder at least: each start and each seek takes half a second. */
const LEAST_SECONDS = 4;

/** Each takes more than one core and some 0.6 GB: a machine with 8 of both has room for four. */
export function encodersAtOnce(): number {
  const byMemory = Math.floor(totalmem() / 2 ** 31);
  return clamp(Math.min(byMemory, Math.floor(availableParallelism() / 2)), 1, 4);
}

interface CutFrames {
  frames: number;
  /** It can't be read from its middle. */
  whole: boolean;
}

/** A cut that would keep one encoder busy while the others have ended is divided. */
export function divideBody(
  cuts: readonly CutFrames[],
  { speed, frameRate, places }: { speed: number; frameRate: number; places: number },
): Stretch[] {
  const total = cuts.reduce((sum, { frames }) => sum + frames, 0);
  const playedAt = (at: number) => Math.max(at === total ? 1 : 0, Math.round(at / speed));
  const stretches: Stretch[] = [];
  let before = 0;
  for (const [cut, { frames: length, whole }] of cuts.entries()) {
    const most = whole ? 1 : Math.max(1, Math.floor(length / (LEAST_SECONDS * frameRate)));
    const count = clamp(Math.round((length * places) / total), 1, most);
    for (let part = 0; part < count; part += 1) {
      const from = Math.round((part * length) / count);
      const frames = Math.round(((part + 1) * length) / count) - from;
      const at = before + from;
      const first = playedAt(at);
      stretches.push({ cut, from, frames, at, played: { at: first, frames: playedAt(at + frames) - first } });
    }
    before += length;
  }
  // A cut of one frame may fall between two pictures of a clip that plays faster.
  return stretches.filter(({ played }) => played.frames > 0);
}
