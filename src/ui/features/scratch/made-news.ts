import { createStore } from '#ui/kit/state/store.ts';

/** Tells the user on any screen that a video is finished, and what it lacks. */
export const madeNews = createStore({ news: null as { projectId: string; lacks: string | null } | null });
