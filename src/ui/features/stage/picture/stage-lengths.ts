// Tells the editor how long the film becomes, which only the subtitle document knows exactly.

import type { PlayedSeconds } from '#shared/clocks.ts';
import { same } from '#shared/project/checks/fields.ts';
import { lengthPlan } from '#ui/editor/films/length-plan.ts';
import type { StageDocument } from './stage-document.ts';

export function tellLengths(document: StageDocument): void {
  const plan = lengthPlanOf(document);
  if (!same(plan, lengthPlan.get().plan)) lengthPlan.set({ plan });
  lengthPlan.set({ fileSeconds: fileSecondsOf(document) });
}

export const forgetLengths = () => lengthPlan.set({ plan: null, fileSeconds: null });

function lengthPlanOf({ captions }: StageDocument) {
  if (!captions) return null;
  const { timeMap, requested } = captions;
  return {
    bodySeconds: timeMap.durationSeconds,
    requestedSeconds: requested.seconds,
    spans: [...timeMap.spans],
  };
}

/** Null for a film that has nothing before and after the clip. */
function fileSecondsOf({ captions }: StageDocument): PlayedSeconds | null {
  if (!captions?.secondsAround) return null;
  return captions.durationSeconds / captions.playbackSpeed + captions.secondsAround;
}
