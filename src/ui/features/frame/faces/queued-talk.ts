import { createStore } from '#ui/kit/store.ts';

/** Whether the open clip's talk is being laid out by itself, whichever tab is open. */
export const queuedTalk = createStore({ isRunning: false });
