import { createStore } from '#ui/kit/store.ts';

export const handTiming = createStore({
  /** The line that the next press begins; behind the last one it ends the song. Null while nobody times by hand. */
  next: null as number | null,
  /** The line before it was begun just now, and is still being sung. */
  isSinging: false,
});
