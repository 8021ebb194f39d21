import { createStore } from '#ui/kit/state/store.ts';

/** Whether there is a song of which no version was saved. It is lost when the application quits. */
export const unkeptSong = createStore({ isThere: false });
