import { dayText } from '#channel/publish/rules/calendar-days.ts';
import { countedMarks, isMarkOf } from '#channel/publish/rules/publish-seen.ts';
import type { SeenMark } from '#exports/library/requests.ts';
import type { Project } from '#shared/project/project-types.ts';
import { isSocialPlatform, PLATFORM_NAMES, type SocialAccount } from '#shared/social.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { SHEET } from './ko-sheet.ts';
import type { CoreFacts } from './sheet-facts.ts';

function earlierLine({ at, platform, state }: SeenMark): string {
  const where = isSocialPlatform(platform) ? PLATFORM_NAMES[platform] : platform;
  return (state === 'ok' ? SHEET.earlier : SHEET.earlierUnsure)(dayText(new Date(at)), where);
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

  function lineOf(clipId: string, since = 0): string | null {
    const marks = filmsOf(clipId).flatMap((film) => film.marks.filter(({ at }) => Date.parse(at) >= since));
    const target = connected.find(({ id }) => id === accountId);
    const mark = countedMarks(marks, jobs).find((each) => !target || isMarkOf(each, target, connected));
    return mark ? earlierLine(mark) : null;
  }

  function warningOf(clipId: string): string | null {
    if (!facts) return null;
    if (!facts.films) return POSTS.ledgerBroken;
    // Posts are looked up by the library's rows, which may be missing.
    const wasMade = project.clips.some(({ id, exportedAt }) => id === clipId && exportedAt);
    return wasMade && filmsOf(clipId).length === 0 ? SHEET.unlisted : lineOf(clipId);
  }

  return { lineOf, warningOf };
}
