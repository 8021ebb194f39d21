import type { LengthPlan } from '#editing/cuts/length-meter.ts';
import { createStore } from '#ui/kit/state/store.ts';

/** The core's latest plan for the exported length of the open clip. The stage requests it and stores it here. */
export const lengthPlan = createStore<{ plan: LengthPlan | null }>({ plan: null });
