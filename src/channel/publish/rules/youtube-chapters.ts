/** The chapters for a description, with the times of the finished film. */
import { shownChapters } from '#editing/script/caption-lines.ts';
import { chapterLines } from '#shared/project/cuts/chapters.ts';
import { joinedLength, type KeptSpan, outputTimeAt, spanLength } from '#shared/project/cuts/cut-times.ts';
import { MIN_CHAPTER_SECONDS, MIN_CHAPTERS } from '#shared/project/editor-limits.ts';
import { type Clip, clipSpeed } from '#shared/project/project-types.ts';

/** The tolerated difference between a film and its plan, which can be a few frames. */
const LENGTH_TOLERANCE_SECONDS = 1;

export interface ClipChapters {
  chapters?: string;
  /** Why there are no chapters. "lead" means that something plays before the content. */
  chapterSkip?: 'lead' | 'unmeasured' | 'few';
}

interface MeasuredSpans {
  /** The length of the cuts when the spans were measured. */
  requestedSeconds: number;
  spans: readonly KeptSpan[];
}

const lengthOf = (spans: readonly KeptSpan[]) => spans.reduce((sum, span) => sum + spanLength(span), 0);

function fitsFilm(clip: Clip, { requestedSeconds, spans }: MeasuredSpans, filmSeconds: number | null) {
  if (spans.length === 0 || Math.abs(requestedSeconds - joinedLength(clip)) > 0.001) return false;
  const surplus = filmSeconds ? filmSeconds - lengthOf(spans) / clipSpeed(clip) : 0;
  // An end card may make the film longer, since it comes after all chapters.
  return (
    surplus > -LENGTH_TOLERANCE_SECONDS &&
    (surplus < LENGTH_TOLERANCE_SECONDS || !!clip.design.outro?.enabled)
  );
}

export function clipChapters(
  clip: Clip,
  measured: MeasuredSpans | null,
  { lead, filmSeconds }: { lead: boolean; filmSeconds: number | null },
): ClipChapters {
  const chapters = shownChapters(clip);
  if (chapters.length === 0) return {};
  if (lead) return { chapterSkip: 'lead' };
  if (!measured || !fitsFilm(clip, measured, filmSeconds)) return { chapterSkip: 'unmeasured' };
  const { spans } = measured;
  // A hook at the start shows a later moment, so no chapter may begin with it.
  const hookSpans = spans[1] && spans[0]!.sourceStart > spans[1].sourceStart ? 1 : 0;
  const offset = lengthOf(spans.slice(0, hookSpans));
  const speed = clipSpeed(clip);
  const playedAt = (time: number) => (offset + outputTimeAt(time, spans.slice(hookSpans))) / speed;
  const lines = chapterLines(chapters, playedAt, lengthOf(spans) / speed);
  return lines.length > 0 ? { chapters: lines.join('\n') } : { chapterSkip: 'few' };
}

/** The time at the beginning of a line; null when there is none. */
function stampOf(line: string): number | null {
  const [, hours = 0, minutes, seconds] = /^(?:(\d+):)?(\d{1,2}):(\d{2})(?:\s|$)/.exec(line) ?? [];
  return seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : null;
}

/** Removes these chapters from a description, or else an earlier list of chapters at its beginning. */
export function stripChapters(description: string, chapters: string | undefined): string {
  if (!chapters) return description;
  const trimmed = (rest: string) => rest.replace(/^\n{1,2}/, '');
  const at = description.indexOf(chapters);
  if (at >= 0) return description.slice(0, at) + trimmed(description.slice(at + chapters.length));
  const lines = description.replace(/^\n/, '').split('\n');
  const stamps = lines.map(stampOf);
  const follows = (stamp: number | null, place: number) =>
    stamp !== null && (place === 0 ? stamp === 0 : stamp >= stamps[place - 1]! + MIN_CHAPTER_SECONDS);
  const count = [...stamps, null].findIndex((stamp, place) => !follows(stamp, place));
  return count < MIN_CHAPTERS ? description : trimmed(['', ...lines.slice(count)].join('\n'));
}
