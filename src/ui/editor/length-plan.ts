import type { LengthPlan } from '#editing/cuts/length-meter.ts';
import { createStore } from '#ui/kit/store.ts';

/** What the core last said it will render of the open clip. The stage asks, and tells it here. */
export const lengthPlan = createStore<{ plan: LengthPlan | null }>({ plan: null });
