/** When each scene begins. */

import { overlapOf } from '../builder/transitions.ts';
import { r3 } from '../kit/board.ts';
import { PLAN_MAX_SECONDS, STAGE_FPS, type TransitionId } from '../plan/stage-plan.ts';

/** A track of the catalogue, and the second of its first beat. */
export interface Beats {
  bpm: number;
  first: number;
}

export interface Wish {
  enter: TransitionId;
  /** The longest that its transition may take. */
  enterSeconds: number;
  /** How long it would like to stand, and the least that it needs to be read. */
  seconds: number;
  atLeast: number;
  /** Of a clip: the seconds that it has, which must last through the next transition. */
  runsFor?: number;
}

interface Slot {
  start: number;
  seconds: number;
  enterSeconds: number;
}

const SHORTEST_SCENE = 0.5;
/** However many scenes there are, they shrink no further. The count of shots is limited so that this fits. */
const SHORTEST_SHRUNK = 1;
/** A transition takes no more of either scene than this. */
const TRANSITION_SHARE = 0.4;

/** The end of a scene: the beat nearest to its wish, no sooner than `earliest` and, before all, no later than `latest`. */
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
    // A span is rounded up to whole frames.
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

/** The last wish is the close's, which never shrinks. */
export function schedule(wishes: Wish[], given: Beats | null): Slot[] {
  // Slower beats than these would make the shortest film too long.
  const beats = given && given.bpm >= 30 && given.first >= 0 && given.first <= 20 ? given : null;
  for (let pace = 1; ; pace *= 0.95) {
    const slots = slotsAt(pace, wishes, beats);
    if (endOf(slots.at(-1)!) <= PLAN_MAX_SECONDS || pace < 1e-4) return slots;
  }
}
