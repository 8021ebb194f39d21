import { createStore } from '#ui/kit/store.ts';

/** The copy of the source that the open clip is heard from: without its music, or with half of it. */
export const playedPlate = createStore<{ url: string | null }>({ url: null });
