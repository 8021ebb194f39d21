import type { LengthPlan } from '#editing/cuts/length-meter.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { createStore } from '#ui/kit/state/store.ts';

/** The core's latest plan for the exported length of the open clip. The stage requests it and stores it here. */
export const lengthPlan = createStore<{
  plan: LengthPlan | null;
  /** The length of the finished file, when it has more than the clip. */
  fileSeconds: PlayedSeconds | null;
}>({ plan: null, fileSeconds: null });
