import { createStore } from '#ui/kit/state/store.ts';

/** Whether the open clip is being arranged for two speakers automatically, whichever tab is open. */
export const queuedTalk = createStore({ isRunning: false });
