import { createStore } from '#ui/kit/store.ts';

/** Whether a song was made of which no version is kept: it ends with the application. */
export const unkeptSong = createStore({ isThere: false });
