import { countedMarks, dayOfPost, isMarkOf, scheduledPosts } from '#channel/publish/rules/publish-seen.ts';
import type { SeenMark } from '#exports/library/requests.ts';
import type { Project } from '#shared/project/project-types.ts';
import { isSocialPlatform, PLATFORM_NAMES, type SocialAccount } from '#shared/social.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { SHEET } from './ko-sheet.ts';
import type { CoreFacts } from './sheet-facts.ts';

function earlierLine(mark: SeenMark, jobs: EarlierOptions['jobs']): string {
  const { platform, state } = mark;
  if (scheduledPosts([mark], jobs, Date.now()).length > 0) return SHEET.earlierScheduled;
  const where = isSocialPlatform(platform) ? PLATFORM_NAMES[platform] : platform;
  return (state === 'ok' ? SHEET.earlier : SHEET.earlierUnsure)(dayOfPost(mark, jobs), where);
}

interface EarlierOptions {
  project: Project;
  /** Null until they are loaded. */
  facts: CoreFacts | null;
  jobs: Parameters<typeof countedMarks>[1];
  connected: readonly SocialAccount[];
  /** Until the user chooses an account, posts to any account count. */
  accountId: string;
}

/** Tells which clips were posted before, so that none is posted twice by accident. */
export function earlierPosts({ project, facts, jobs, connected, accountId }: EarlierOptions) {
  const filmsOf = (clipId: string) => facts?.films?.filter((film) => film.clipId === clipId) ?? [];

  const marksOf = (clipId: string) => filmsOf(clipId).flatMap(({ marks }) => marks);

  function lineOf(clipId: string, since = 0): string | null {
    const marks = marksOf(clipId).filter(({ at }) => Date.parse(at) >= since);
    const target = connected.find(({ id }) => id === accountId);
    const mark = countedMarks(marks, jobs).find((each) => !target || isMarkOf(each, target, connected));
    return mark ? earlierLine(mark, jobs) : null;
  }

  function warningOf(clipId: string): string | null {
    if (!facts) return null;
    if (!facts.films) return POSTS.ledgerBroken;
    // Posts are looked up by the library's rows, which may be missing.
    const wasMade = project.clips.some(({ id, exportedAt }) => id === clipId && exportedAt);
    return wasMade && filmsOf(clipId).length === 0 ? SHEET.unlisted : lineOf(clipId);
  }

  return { marksOf, lineOf, warningOf };
}
