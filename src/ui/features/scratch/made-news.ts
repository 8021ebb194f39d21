import { createStore } from '#ui/kit/store.ts';

/** What the user must hear of a made video on whatever screen they are: that it is ready, and what it lacks. */
export const madeNews = createStore({ news: null as { projectId: string; lacks: string | null } | null });
