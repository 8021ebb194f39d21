// Progress texts for long work, on project cards, in the editor and over the whole window.
import type { RenderProgress } from '#render/encode/render-progress.ts';
import { clamp } from '#shared/numbers.ts';
import type { HeldKind } from '#shell/stores/held-results.ts';
import type { JobKind, JobRow } from '#shell/stores/job-board.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import type { Place } from '#ui/places/place.ts';
import { HELD_TEXTS, JOB_LINES, JOB_TEXTS, PROGRESS_LABELS } from './ko-jobs.ts';

// ── A film that is being made ───────────────────────────────────────────────────────────────────────────

export type RenderKind = keyof typeof PROGRESS_LABELS;
export type ShownProgress = Pick<RenderProgress, 'percent'> & { index: number; count: number };

/** Formats a rough waiting time, because an exact countdown would jump. */
export function waitText(seconds: number): string {
  if (seconds < 55) return JOB_LINES.seconds(Math.max(5, Math.round(seconds / 5) * 5));
  return JOB_LINES.minutes(Math.max(1, Math.round(seconds / 60)));
}

export function renderProgressText(
  kind: RenderKind,
  progress: ShownProgress | null,
  secondsLeft: number | null,
): string {
  const knowsTime = secondsLeft !== null && Number.isFinite(secondsLeft) && secondsLeft >= 0;
  const isEnding = knowsTime && (secondsLeft < 1 || (progress?.percent ?? 0) >= 100);
  const time = isEnding ? JOB_LINES.almost : knowsTime && JOB_LINES.remaining(waitText(secondsLeft));
  const label = PROGRESS_LABELS[kind];
  if (!progress) return [`${label}…`, time].filter(Boolean).join(' · ');
  const { percent, index, count } = progress;
  const place = count > 1 && JOB_LINES.countOf(Math.min(index + 1, count), count);
  return [JOB_LINES.percent(label, clamp(Math.round(percent), 0, 100)), place, time]
    .filter(Boolean)
    .join(' · ');
}

// ── The job board ───────────────────────────────────────────────────────────────────────────────────────

/** Estimates the seconds that this computer needs to transcribe speech of the given length. */
const transcribeSeconds = (durationSeconds: number) => 5 + durationSeconds / 4;

/** A server reports its exact progress. This computer reports rarely, so the percentage is estimated in between. */
export function shownTranscribePercent(
  {
    percent,
    provider,
    runAt,
    durationSeconds,
  }: Pick<JobRow, 'percent' | 'provider' | 'runAt' | 'durationSeconds'>,
  now: number,
): number {
  const isTimed = provider !== 'gemini' && runAt !== null;
  const byTime = isTimed ? Math.max(0, now - runAt) / 10 / transcribeSeconds(durationSeconds ?? 0) : 0;
  return Math.floor(clamp(Math.max(percent ?? 0, byTime), 0, 99));
}

/** Speech recognition on this computer reports its progress in steps of this many percent. */
const HEARD_STEP = 5;

/** On a slow computer the estimate would run ahead, so it stays below the next reported step. */
export const heardPercent = (row: JobRow, now: number): number =>
  Math.min(shownTranscribePercent(row, now), Math.floor(row.percent ?? 0) + HEARD_STEP);

function shownPercent(row: JobRow, now: number): number | null {
  if (row.kind === 'transcribe') return heardPercent(row, now);
  return row.percent === null ? null : runningPercent(row.percent);
}

const isActive = ({ state }: JobRow) => state === 'waiting' || state === 'running';
/** Reasons for ending that aren't failures. */
const QUIET_ENDS = ['cancelled', 'stopped', 'skipped'];

interface ProjectLine {
  text: string;
  state: 'waiting' | 'running' | 'failed' | 'done';
}

export function projectJobLine(
  rows: readonly JobRow[],
  projectId: string,
  held: readonly HeldKind[],
  now: number,
): ProjectLine | null {
  const own = rows.filter((row) => row.projectId === projectId);
  const active = own.find(isActive);
  if (active?.state === 'waiting') return { text: JOB_LINES.waiting(active.ahead), state: 'waiting' };
  if (active) {
    const percent = shownPercent(active, now);
    const label = JOB_TEXTS[active.kind].running;
    return { text: percent === null ? label : JOB_LINES.percent(label, percent), state: 'running' };
  }
  const [latest] = own
    .filter(({ reason }) => !QUIET_ENDS.includes(reason ?? ''))
    .sort((one, other) => other.startedAt - one.startedAt);
  if (latest?.state === 'failed') return { text: JOB_TEXTS[latest.kind].failed, state: 'failed' };
  const kind = (Object.keys(HELD_TEXTS) as HeldKind[]).find((each) => held.includes(each));
  return kind ? { text: HELD_TEXTS[kind], state: 'done' } : null;
}

interface JobLabel {
  label: string;
  detail: string | null;
}

export function jobLabel(row: JobRow, now: number): JobLabel {
  const label = JOB_TEXTS[row.kind].running;
  if (row.state === 'waiting') return { label, detail: JOB_LINES.waiting(row.ahead) };
  const percent = shownPercent(row, now);
  const detail = percent === null ? null : `${percent}%`;
  const [, place, count] = /^(\d+)\/(\d+)$/.exec(row.phase ?? '') ?? [];
  if (!place || !count) return { label, detail };
  if (row.kind === 'render') return { label: JOB_LINES.renderOf(Number(place), Number(count)), detail };
  if (row.kind === 'scratch') return { label, detail: JOB_LINES.makingOf(place, count) };
  return { label, detail };
}

interface EndToast {
  id: string;
  text: string;
  action: 'open' | 'assets' | null;
  projectId: string | null;
  failed: boolean;
}

export function lastFinishedJobLine(
  rows: readonly JobRow[],
  filter: (row: JobRow) => boolean,
): EndToast | null {
  const row = rows
    .filter((each) => each.endedAt !== null && filter(each))
    .reduce<JobRow | null>((last, each) => (last && last.endedAt! > each.endedAt! ? last : each), null);
  if (!row) return null;
  const { id, kind, projectId, state, reason } = row;
  const failed = state === 'failed';
  const texts = JOB_TEXTS[kind];
  return {
    id,
    text: reason === 'stopped' ? JOB_LINES.stopped : failed ? texts.failed : texts.done,
    action: projectId ? 'open' : kind === 'ai' ? 'assets' : null,
    projectId,
    failed,
  };
}

/** Kinds of work before a project has clips. */
const ROAD_JOBS: readonly JobKind[] = ['transcribe', 'recommend', 'longform'];

/** Where a job's result is shown. */
export function jobPlace({ kind, projectId }: JobRow): Place | undefined {
  if (kind === 'ai') return { screen: 'assets' };
  return projectId ? { screen: ROAD_JOBS.includes(kind) ? 'road' : 'editor', projectId } : undefined;
}
