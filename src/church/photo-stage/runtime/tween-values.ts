/**
 * Computes the values of tweens at a given time. They depend only on that time, so frames can be requested in any
 * order.
 */
import { lerp } from '#layers/effects/seeded-random.ts';
import type { Ease, Tween, TweenProp } from '../stage-nodes.ts';

export type Values = Partial<Record<TweenProp, number>>;
/** Tweens of one node by property, each list sorted by start. */
type Tracks = Map<TweenProp, Tween[]>;

const EASES: Record<Ease, (progress: number) => number> = {
  linear: (p) => p,
  'sine.inOut': (p) => (1 - Math.cos(Math.PI * p)) / 2,
  'power2.out': (p) => 1 - (1 - p) ** 3,
  'power2.inOut': (p) => (p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2),
  'power3.out': (p) => 1 - (1 - p) ** 4,
  'expo.out': (p) => 1 - 2 ** (-10 * p),
};

/** When two tweens overlap, the one that began later is used. */
export function trackValue(track: readonly Tween[], t: number): number {
  const current = track.findLast(({ at }) => at <= t);
  if (!current) return track[0]!.from;
  const { from, to, at, dur, ease } = current;
  return t >= at + dur ? to : lerp(from, to, EASES[ease]((t - at) / dur));
}

/** Groups the tweens by the key of their node, and then by property. */
export function tracksOf(tweens: readonly Tween[]): Map<string, Tracks> {
  const byKey = new Map<string, Tracks>();
  for (const tween of tweens.toSorted((one, other) => one.at - other.at)) {
    const tracks = byKey.get(tween.key) ?? new Map();
    if (!tracks.has(tween.prop)) tracks.set(tween.prop, []);
    tracks.get(tween.prop).push(tween);
    byKey.set(tween.key, tracks);
  }
  return byKey;
}

export function valuesOf(tracks: Tracks | undefined, t: number): Values {
  const values: Values = {};
  for (const [prop, track] of tracks ?? []) values[prop] = trackValue(track, t);
  return values;
}
