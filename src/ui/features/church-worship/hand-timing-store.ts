import { createStore } from '#ui/kit/state/store.ts';

export const handTiming = createStore({
  /**
   * Index of the line that the next press starts. After the last line, a press ends the song. Null while no lines are
   * being timed.
   */
  next: null as number | null,
  /** The previous line has started and is still being sung. */
  isSinging: false,
});
