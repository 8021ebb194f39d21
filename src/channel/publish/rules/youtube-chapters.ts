/** The chapter lines of a description, at the seconds of the finished film. */
import { shownChapters } from '#editing/script/caption-lines.ts';
import { chapterLines } from '#shared/project/chapters.ts';
import { joinedLength, type KeptSpan, outputTimeAt, spanLength } from '#shared/project/cut-times.ts';
import { MIN_CHAPTER_SECONDS, MIN_CHAPTERS } from '#shared/project/editor-limits.ts';
import { type Clip, clipSpeed } from '#shared/project/project-types.ts';

/** A film is a few frames longer or shorter than its plan. */
const LENGTH_TOLERANCE_SECONDS = 1;

export interface ClipChapters {
  chapters?: string;
  /** "lead": something plays before the content. */
  chapterSkip?: 'lead' | 'unmeasured' | 'few';
}

interface MeasuredSpans {
  /** The length of the cuts for which they were measured. */
  requestedSeconds: number;
  spans: readonly KeptSpan[];
}

const lengthOf = (spans: readonly KeptSpan[]) => spans.reduce((sum, span) => sum + spanLength(span), 0);

function fitsFilm(clip: Clip, { requestedSeconds, spans }: MeasuredSpans, filmSeconds: number | null) {
  if (spans.length === 0 || Math.abs(requestedSeconds - joinedLength(clip)) > 0.001) return false;
  const surplus = filmSeconds ? filmSeconds - lengthOf(spans) / clipSpeed(clip) : 0;
  // An ending comes after every chapter, and moves none.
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
  // A hook in front shows a later moment, which no chapter may begin with.
  const hookSpans = spans[1] && spans[0]!.sourceStart > spans[1].sourceStart ? 1 : 0;
  const offset = lengthOf(spans.slice(0, hookSpans));
  const speed = clipSpeed(clip);
  const playedAt = (time: number) => (offset + outputTimeAt(time, spans.slice(hookSpans))) / speed;
  const lines = chapterLines(chapters, playedAt, lengthOf(spans) / speed);
  return lines.length > 0 ? { chapters: lines.join('\n') } : { chapterSkip: 'few' };
}

/** Null for a line that doesn't begin with a time. */
function stampOf(line: string): number | null {
  const [, hours = 0, minutes, seconds] = /^(?:(\d+):)?(\d{1,2}):(\d{2})(?:\s|$)/.exec(line) ?? [];
  return seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : null;
}

/** Takes out these very lines, or else an earlier block of chapters at the top. */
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
