/** Computes when each scene begins. */

import { overlapOf } from '../builder/transitions.ts';
import { r3 } from '../kit/board.ts';
import { PLAN_MAX_SECONDS, STAGE_FPS, type TransitionId } from '../plan/stage-plan.ts';

/** The tempo of a track, and the second of its first beat. */
export interface Beats {
  bpm: number;
  first: number;
}

export interface Wish {
  enter: TransitionId;
  /** Longest time for the transition into this scene. */
  enterSeconds: number;
  /** Preferred length of the scene, and the least time needed to read it. */
  seconds: number;
  atLeast: number;
  /** For a clip, its length in seconds. It must last until the end of the next transition. */
  runsFor?: number;
}

interface Slot {
  start: number;
  seconds: number;
  enterSeconds: number;
}

const SHORTEST_SCENE = 0.5;
/**
 * Scenes never get shorter than this, however many there are. The limit on the number of photos makes this possible.
 */
const SHORTEST_SHRUNK = 1;
/** Largest share of either scene that a transition may take. */
const TRANSITION_SHARE = 0.4;

/**
 * Returns the end of a scene: the beat nearest to its preferred end, if possible after `earliest`, and always before
 * `latest`.
 */
function endOnBeat(
  { bpm, first }: Beats,
  start: number,
  wanted: number,
  earliest: number,
  latest: number,
): number {
  const beat = 60 / bpm;
  const count = (second: number) => (second - first) / beat;
  const readable = Math.max(Math.round(count(wanted)), Math.ceil(count(earliest) - 1e-6));
  const lasting = Math.min(readable, Math.floor(count(latest) + 1e-6));
  return first + beat * Math.max(0, lasting, Math.ceil(count(start + SHORTEST_SCENE) - 1e-6));
}

function slotsAt(pace: number, wishes: Wish[], beats: Beats | null): Slot[] {
  const isClose = (index: number) => index === wishes.length - 1;
  const paced = (seconds: number, index: number) =>
    isClose(index) ? seconds : Math.max(Math.min(seconds, SHORTEST_SHRUNK), seconds * pace);
  const lengths = wishes.map((wish, index) =>
    paced(wish.runsFor ?? Math.max(wish.seconds, wish.atLeast), index),
  );
  const entrances = lengths.map((length, index) =>
    index === 0
      ? 0
      : r3(Math.min(wishes[index]!.enterSeconds, TRANSITION_SHARE * Math.min(length, lengths[index - 1]!))),
  );

  let start = 0;
  return wishes.map((wish, index) => {
    const next = wishes[index + 1];
    const isClip = wish.runsFor !== undefined;
    // The length is rounded up to whole frames.
    const tail = isClip && next ? overlapOf(next.enter, entrances[index + 1]!) + 1 / STAGE_FPS + 0.002 : 0;
    const wanted = start + Math.max(SHORTEST_SCENE, lengths[index]! - tail);
    const earliest = start + paced(wish.atLeast, index);
    const end = r3(
      beats && next ? endOnBeat(beats, start, wanted, earliest, isClip ? wanted : Infinity) : wanted,
    );
    const slot = { start, seconds: r3(end - start), enterSeconds: entrances[index]! };
    start = end;
    return slot;
  });
}

export const endOf = ({ start, seconds }: Omit<Slot, 'enterSeconds'>) => r3(start + seconds);

/** The last scene is the close, which is never shortened. */
export function schedule(wishes: Wish[], given: Beats | null): Slot[] {
  // Slower beats would make even the shortest film too long.
  const beats = given && given.bpm >= 30 && given.first >= 0 && given.first <= 20 ? given : null;
  for (let pace = 1; ; pace *= 0.95) {
    const slots = slotsAt(pace, wishes, beats);
    if (endOf(slots.at(-1)!) <= PLAN_MAX_SECONDS || pace < 1e-4) return slots;
  }
}
