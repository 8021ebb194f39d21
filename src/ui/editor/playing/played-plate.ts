import { createStore } from '#ui/kit/state/store.ts';

/** A copy of the source without music or with quieter music, which the open clip plays instead. */
export const playedPlate = createStore<{ url: string | null }>({ url: null });
