// What the page is in the middle of. No update restarts the application over it.
import { createStore } from '#ui/kit/store.ts';

export const activity = createStore({ isSaving: false, isExporting: false });
