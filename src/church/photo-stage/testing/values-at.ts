import { tracksOf, type Values, valuesOf } from '../runtime/tween-values.ts';
import type { Tween } from '../stage-nodes.ts';

/** Returns the animated values of every node at a moment, by the node's key. */
export function valuesAt(tweens: readonly Tween[], t: number): Map<string, Values> {
  return new Map(Array.from(tracksOf(tweens), ([key, tracks]) => [key, valuesOf(tracks, t)]));
}
