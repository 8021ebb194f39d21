import { clockText } from '#shared/time-text.ts';
import type { PlayedSeconds, SourceSeconds } from '../../clocks.ts';
import { MAX_CHAPTER_TITLE_CHARS, MIN_CHAPTER_SECONDS, MIN_CHAPTERS } from '../editor-limits.ts';
import type { PlanChapter } from '../project-types.ts';

/**
 * The chapter list of a video's description. Video sites accept it only when it begins at 0:00 and has enough chapters
 * that are long enough. `playedAt` returns null for a moment that the clip doesn't show.
 */
export function chapterLines(
  chapters: readonly Pick<PlanChapter, 'title' | 'start'>[],
  playedAt: (time: SourceSeconds) => PlayedSeconds | null,
  length?: PlayedSeconds,
): string[] {
  const placed = chapters
    .flatMap(({ title, start }) => {
      const clean = title.replace(/[<>]/g, ' ').replace(/\s+/g, ' ').trim().slice(0, MAX_CHAPTER_TITLE_CHARS);
      const at = Number.isFinite(start) ? playedAt(start) : null;
      return clean && at !== null ? [{ title: clean, at: Math.max(0, at) }] : [];
    })
    .sort((one, other) => one.at - other.at);

  const kept: typeof placed = [];
  for (const { title, at } of placed) {
    const last = kept.at(-1);
    const far = last !== undefined && Math.floor(at) >= Math.floor(last.at) + MIN_CHAPTER_SECONDS;
    const lasts = length === undefined || length - at >= MIN_CHAPTER_SECONDS;
    // The first chapter starts at 0:00. One that follows too soon takes the place of the short one before it.
    if (kept.length === 0 || (kept.length === 1 && !far)) kept[0] = { title, at: 0 };
    else if (lasts) kept.splice(far ? kept.length : -1, 1, { title, at });
  }
  return kept.length < MIN_CHAPTERS
    ? []
    : kept.map(({ title, at }) => `${clockText(Math.floor(at))} ${title}`);
}
