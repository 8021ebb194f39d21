import { createStore } from '#ui/kit/state/store.ts';

/** Whether there is a song of which no version was saved. When the application quits, it must be asked for again. */
export const unkeptSong = createStore({ isThere: false });
