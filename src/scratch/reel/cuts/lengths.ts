/** Determines the role of each scene and the lengths of its cuts, in seconds. */
import { clamp } from '#shared/numbers.ts';
import type { SceneRole } from '#shared/scratch/plan.ts';
import { round3 } from '../reel-plan.ts';
import { isVideoKind, type ReelScene } from '../reel-scene.ts';

export const TARGET: Readonly<Record<SceneRole, number>> = {
  hook: 1.7,
  problem: 2,
  use: 2,
  benefit: 2,
  proof: 2.1,
  offer: 2.6,
  cta: 2.4,
};

/** `firstMax` limits the reel's first cut. `floor` is the shortest cut after its end was moved to a pause. */
export const CUT = { min: 1.2, max: 2.8, firstMax: 1.5, floor: 1 } as const;
const FIRST_CUT = 1.4;
const CUTS_MAX = 4;
/** Seconds by which the end of a cut may move to reach a pause in the voice. */
const SNAP = 0.35;
const HAIR = 1e-9;

export function rolesOf(scenes: readonly Pick<ReelScene, 'kind' | 'role'>[]): SceneRole[] {
  return scenes.map(({ kind, role }, index) => {
    if (role) return role;
    if (index === 0) return 'hook';
    if (index === scenes.length - 1) return 'cta';
    return isVideoKind(kind) ? 'use' : 'benefit';
  });
}

/** Returns the first of several equally near times. */
export function nearestOf(times: readonly number[], to: number, reach = Infinity): number | undefined {
  let nearest: number | undefined;
  for (const time of times) {
    const distance = Math.abs(time - to);
    if (distance > reach + HAIR) continue;
    if (nearest === undefined || distance < Math.abs(nearest - to) - HAIR) nearest = time;
  }
  return nearest;
}

/**
 * Returns lengths that add up to the total. `first` marks the reel's first scene. `pauses` count from the scene's
 * start.
 */
export function shotLengths(
  total: number,
  role: SceneRole,
  { first = false, pauses = [] }: { first?: boolean; pauses?: readonly number[] } = {},
): number[] {
  if (!(total > 0)) return [];
  const opens = first && role === 'hook';
  const wanted = Math.max(Math.round(total / TARGET[role]), Math.ceil(total / CUT.max - HAIR));
  const least = opens && total >= 2 * CUT.min ? 2 : 1;
  const count = clamp(Math.min(wanted, Math.floor(total / CUT.min + HAIR)), least, CUTS_MAX);

  const head = opens ? Math.min(FIRST_CUT, total / count) : total / count;
  const even = Array.from({ length: count - 1 }, (_, k) => head + ((total - head) * k) / (count - 1));
  const inner = pauses.filter((pause) => pause > 0 && pause < total);
  const ends = even.map((end, k) => {
    const pause = nearestOf(inner, end, SNAP);
    const from = (even[k - 1] ?? 0) + CUT.floor;
    const to = Math.min((even[k + 1] ?? total) - CUT.floor, opens && k === 0 ? CUT.firstMax : Infinity);
    return round3(pause !== undefined && pause >= from && pause <= to ? pause : end);
  });
  return [...ends, round3(total)].map((end, k) => round3(end - (ends[k - 1] ?? 0)));
}

export function halvesOf(total: number): number[] {
  const half = round3(total / 2);
  return [half, round3(total - half)];
}
