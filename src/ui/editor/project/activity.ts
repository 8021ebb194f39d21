// Work in progress on the page, during which no update may restart the application.
import { createStore } from '#ui/kit/state/store.ts';

export const activity = createStore({
  isSaving: false,
  isExporting: false,
  isInBatch: false,
  isScheduling: false,
});

/** Returns true also while clips are being prepared for export, which the core doesn't know about. */
export function isMakingFilms(): boolean {
  const { isExporting, isInBatch, isScheduling } = activity.get();
  return isExporting || isInBatch || isScheduling;
}

/** The exports finished since the page was loaded, single or in a batch. */
export const films = createStore({ made: 0, last: null as { projectId: string; clipId: string } | null });
