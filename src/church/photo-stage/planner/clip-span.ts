/** Chooses the part of a clip that a film shows. */
import { clamp, roundTo } from '#shared/numbers.ts';
import { type ClipFacts, MOTION_FPS } from '../plan/photo-look.ts';
import type { ClipSpan } from '../plan/stage-plan.ts';

type Facts = Pick<ClipFacts, 'duration' | 'motion' | 'cuts'>;

const LONGEST = 6;
const SHORTEST = 0.5;
/** Seconds to keep away from a scene change, because changes are only known as exactly as the motion is measured. */
const CUT_MARGIN = 0.3;
/** Small value for a step without motion, so that the longer of two still parts is preferred. */
const STILL_WORTH = 0.05;
/** Seconds. Parts begin on whole frames. */
const STEP = 0.1;

/** Returns the part of up to six seconds with the most motion and no scene change. */
function liveliestSpan({ duration, motion, cuts }: Facts): ClipSpan {
  const sums = [0];
  for (const value of motion) sums.push(sums.at(-1)! + value);
  const sumUpTo = (second: number) => sums[Math.min(motion.length, Math.round(second * MOTION_FPS))]!;

  let best = { start: 0, seconds: Math.min(LONGEST, duration), worth: -1 };
  for (const [index, cut] of [...cuts, null].entries()) {
    const from = index === 0 ? 0 : Math.ceil((cuts[index - 1]! + CUT_MARGIN) / STEP) * STEP;
    const to = cut === null ? duration : cut - CUT_MARGIN;
    const seconds = Math.min(LONGEST, to - from);
    if (seconds < SHORTEST) continue;
    for (let start = from; start + seconds <= to + 1e-9; start += STEP) {
      const worth = sumUpTo(start + seconds) - sumUpTo(start) + STILL_WORTH * MOTION_FPS * seconds;
      if (worth > best.worth + 1e-9) best = { start, seconds, worth };
    }
  }
  return { start: roundTo(best.start, 3), seconds: roundTo(best.seconds, 3) };
}

/** Returns the user's part, limited to the clip's length, or else the one with the most motion. */
export function spanOf(facts: Facts, chosen?: ClipSpan): ClipSpan {
  if (!chosen || !Number.isFinite(chosen.start) || !(chosen.seconds > 0)) return liveliestSpan(facts);
  const start = clamp(chosen.start, 0, Math.max(0, facts.duration - SHORTEST));
  return { start, seconds: Math.min(chosen.seconds, facts.duration - start) };
}
