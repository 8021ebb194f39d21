import { createStore } from '#ui/kit/store.ts';

/** The new project whose whole video came although a part of it was asked for, until the user has read that. */
export const wholeInstead = createStore<{ projectId: string | null }>({ projectId: null });
