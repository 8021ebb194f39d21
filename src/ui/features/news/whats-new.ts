import { compareVersions, isVersion } from '#server/version-text.ts';

const MAX_SHOWN = 5;

export interface NewsItem {
  id: string;
  version: string;
  name: string;
  line: string;
  tab: string;
}

interface NewsFacts {
  appVersion: string;
  seenVersion: string | null;
  seenTour: boolean;
}

/** News count as seen only when their window is closed. */
export function whatsNewToShow(
  { appVersion, seenVersion, seenTour }: NewsFacts,
  news: readonly NewsItem[],
): { show: readonly NewsItem[]; markSeen: boolean } {
  if (!isVersion(appVersion)) return { show: [], markSeen: false };
  const seen = isVersion(seenVersion) ? seenVersion : null;
  if (seen) {
    const order = compareVersions(seen, appVersion);
    if (order >= 0) return { show: [], markSeen: order > 0 };
  } else if (!seenTour) {
    // For a new user all features are new, so no news are shown.
    return { show: [], markSeen: true };
  }
  const show = news
    .filter(({ version }) => compareVersions(version, appVersion) <= 0)
    .filter(({ version }) => !seen || compareVersions(version, seen) > 0)
    .slice(0, MAX_SHOWN);
  return { show, markSeen: show.length === 0 };
}
