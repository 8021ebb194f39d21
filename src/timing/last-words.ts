import type { JoinedSeconds } from '#shared/clocks.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { rateOf } from './segment-speed.ts';
import { findSilenceAt, type SilenceMap } from './silence-map.ts';

type HeardCut = Pick<PlanSegment, 'endSeconds' | 'durationSeconds' | 'rate' | 'captions'>;

/**
 * Returns how long the clip goes on after its last word; its whole length when nobody speaks. Word times are often a
 * little late, so a measured pause at the end of the last spoken cut counts from its own start.
 */
export function secondsAfterLastWord(cuts: readonly HeardCut[], silenceMap: SilenceMap): JoinedSeconds {
  let after = 0;
  for (const cut of cuts.toReversed()) {
    const { durationSeconds, endSeconds, captions } = cut;
    if (captions.length > 0) {
      const spokenUntil = Math.max(
        ...captions.map((line) => {
          const lastWord = line.words?.at(-1);
          return lastWord ? line.startSeconds + lastWord.to : line.endSeconds;
        }),
      );
      const pause = findSilenceAt(silenceMap, endSeconds);
      const quiet = pause ? (endSeconds - pause.startSeconds) / rateOf(cut) : 0;
      return after + Math.min(durationSeconds, Math.max(0, durationSeconds - spokenUntil, quiet));
    }
    after += durationSeconds;
  }
  return after;
}
