// What the page is in the middle of. No update restarts the application over it.
import { createStore } from '#ui/kit/store.ts';

export const activity = createStore({
  isSaving: false,
  isExporting: false,
  isInBatch: false,
  isScheduling: false,
});

/** Also while the clips are got ready, of which the core knows nothing. */
export function isMakingFilms(): boolean {
  const { isExporting, isInBatch, isScheduling } = activity.get();
  return isExporting || isInBatch || isScheduling;
}

/** The films that were finished since the page was loaded, alone or in a batch. */
export const films = createStore({ made: 0, last: null as { projectId: string; clipId: string } | null });
