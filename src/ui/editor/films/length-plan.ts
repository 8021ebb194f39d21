import { type LengthPlan, lengthMeter } from '#editing/cuts/length-meter.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { useClip } from '#ui/editor/project/editor-store.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';

/** The core's latest plan for the exported length of the open clip. The stage requests it and stores it here. */
export const lengthPlan = createStore<{
  plan: LengthPlan | null;
  /** The length of the finished file, when it has more than the clip. */
  fileSeconds: PlayedSeconds | null;
}>({ plan: null, fileSeconds: null });

/** The length of the open clip when exported. */
export function useOutputSeconds(): PlayedSeconds {
  const plan = useStore(lengthPlan, (state) => state.plan);
  return lengthMeter(useClip(), plan).total;
}
