import { createStore } from '#ui/kit/state/store.ts';

/** How far the open film's text cards have been made anew, in per cent; null when they aren't being made. */
export const cardWork = createStore({ percent: null as number | null });
