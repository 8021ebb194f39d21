import { createStore } from '#ui/kit/state/store.ts';

/**
 * A new project whose whole video was downloaded although the user had asked for a part. Cleared when the user has seen
 * the note.
 */
export const wholeInstead = createStore<{ projectId: string | null }>({ projectId: null });
