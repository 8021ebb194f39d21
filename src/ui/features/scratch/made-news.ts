import { pushNotices } from '#ui/features/inbox/inbox-store.ts';
import { renderNotices } from '#ui/features/inbox/render-notices.ts';
import { createStore } from '#ui/kit/state/store.ts';

/** Tells the user on any screen that a video is finished, and what it lacks. */
export const madeNews = createStore({ news: null as { projectId: string; lacks: string | null } | null });

/** Tells of a finished video on the screen and in the bell. */
export function tellMade(projectId: string, title: string, lacks: string | null = null): void {
  madeNews.set({ news: { projectId, lacks } });
  const now = Date.now();
  const notices = renderNotices({ projectId, runKey: now, made: 1, failed: 0, title }, now);
  pushNotices(notices.map((each) => ({ ...each, text: [each.text, lacks].filter(Boolean).join(' · ') })));
}
