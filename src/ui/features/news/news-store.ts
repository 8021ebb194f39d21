import { createStore } from '#ui/kit/state/store.ts';
import { NEWS } from './ko-news.ts';
import { type NewsItem, whatsNewToShow } from './whats-new.ts';

const SEEN_KEY = 'news-seen-version';

export const news = createStore<{ items: readonly NewsItem[]; appVersion: string }>({
  items: [],
  appVersion: '',
});

export function markNewsSeen(): void {
  news.set({ items: [] });
  localStorage.setItem(SEEN_KEY, news.get().appVersion);
}

export async function readNews(): Promise<void> {
  const { shorts } = qxDesktop!;
  const [runtime, tour] = await Promise.all([shorts.getRuntimeInfo(), shorts.onboarding.get()]);
  // A development build contains everything of the next release.
  const appVersion = runtime.appVersion.replace(/-dev$/, '');
  const seenTour = tour.ok && tour.seenTour;
  const { show, markSeen } = whatsNewToShow(
    { appVersion, seenVersion: localStorage.getItem(SEEN_KEY), seenTour },
    NEWS,
  );
  news.set({ items: show, appVersion });
  if (markSeen) markNewsSeen();
}
