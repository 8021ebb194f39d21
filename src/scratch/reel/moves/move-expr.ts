/**
 * Writes movements as expressions for ffmpeg's `zoompan`, with `on` as the frame number. They contain no commas, which
 * would end the filter.
 */
import type { Travel, WindowMove } from '#shared/scratch/shots.ts';
import { framesOf, round3 } from '../reel-plan.ts';

export interface ZoomExpr {
  z: string;
  x: string;
  y: string;
}

/**
 * A punch is a short sudden zoom: `up` and `settle` are seconds, `size` is its strength, and `keep` is the zoom that
 * stays.
 */
const PUNCH = { up: 0.15, settle: 0.3, size: 0.15, keep: 0.03 } as const;
const SETTLE_SECONDS = 0.3;

export const CENTRED = { x: 'iw/2-(iw/zoom/2)', y: 'ih/2-(ih/zoom/2)' } as const;

/** Runs from 0 on the first frame to 1 on the last. */
export const progressOf = (frames: number): string => `on/${Math.max(1, frames - 1)}`;

/** Returns the larger of the expression and 0. */
export const ramp = (expr: string): string => `((${expr})+abs(${expr}))/2`;

/** Rises from 0 to 1 within the given number of frames. */
function rising(from: number, frames: number): string {
  const share = `(on-${from})/${frames}`;
  return `(${ramp(share)}-${ramp(`${share}-1`)})`;
}

export function along([from, to]: Travel, progress: string): string {
  const step = round3(to - from);
  return step === 0
    ? `${round3(from)}`
    : `${round3(from)}${step > 0 ? '+' : '-'}${Math.abs(step)}*${progress}`;
}

export function motionExpr({ z, cx, cy, punchAt, settle }: Omit<WindowMove, 'id'>, frames: number): ZoomExpr {
  const time = progressOf(frames);
  // The movement slows to half its speed towards the end.
  const eased = `(1.5*${time}-0.5*${time}*${time})`;

  let zoom = along(z, eased);
  if (punchAt !== undefined) {
    const [at, up] = [framesOf(punchAt), framesOf(PUNCH.up)];
    const fall = round3(PUNCH.size - PUNCH.keep);
    zoom += `+${PUNCH.size}*${rising(at, up)}-${fall}*${rising(at + up, framesOf(PUNCH.settle))}`;
  }
  if (settle) {
    const last = framesOf(SETTLE_SECONDS);
    zoom += `+${settle}*${rising(Math.max(0, frames - last), last)}`;
  }

  const edge = (side: string, centre: Travel) => {
    const room = `(${side}-${side}/zoom)`;
    return `${room}-${ramp(`${room}-${ramp(`${side}*(${along(centre, eased)})-${side}/zoom/2`)}`)}`;
  };
  return { z: zoom, x: edge('iw', cx), y: edge('ih', cy) };
}
