import { clamp } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { HeldKind } from './held-results.ts';

const JOB_KINDS = [
  'transcribe',
  'recommend',
  'longform',
  'render',
  'person',
  'ai',
  'scratch',
  'model',
] as const;
export type JobKind = (typeof JOB_KINDS)[number];

const JOBS_CHANNEL = 'qx:shorts:jobs:state';
const KEEP_DONE_MS = 10 * 60_000;
const MAX_PHASE = 40;
const MAX_PROVIDER = 20;
const MAX_REASON = 60;

const HELD_JOBS: Readonly<Record<HeldKind, JobKind>> = {
  recommend: 'recommend',
  longform: 'longform',
  transcript: 'transcribe',
};

export interface JobRow {
  id: string;
  kind: JobKind;
  /** Null for work outside of projects. */
  projectId: string | null;
  /** The film's title. */
  title?: string;
  state: 'waiting' | 'running' | 'done' | 'failed';
  /** Whole number from 0 to 100, or null before the first report. */
  percent: number | null;
  /** The job's current step, as named by its owner. */
  phase: string | null;
  startedAt: number;
  endedAt: number | null;
  /** True when the user has seen that the job ended. */
  seen: boolean;
  /** Reason of a failure. "cancelled" and "skipped" aren't shown to the user as failures. */
  reason: string | null;
  /** Length of the video or sound that is processed. */
  durationSeconds: number | null;
  /** Time at which it began to run, after any waiting. */
  runAt: number | null;
  /** Whether the job runs on this machine or on the server. */
  provider: string | null;
  /** True when the result is stored until the project is opened again. */
  held: boolean;
  /** Number of jobs of the same kind before a waiting one. */
  ahead: number;
}

interface JobStart {
  kind: JobKind;
  projectId?: string | null;
  title?: string;
  waiting?: boolean;
  durationSeconds?: number | null;
  phase?: string | null;
}

interface JobProgress {
  percent?: number | null;
  phase?: string | null;
  title?: string;
  /** False when it waits again. */
  started?: boolean;
  runAt?: number | null;
  provider?: string | null;
}

export interface JobEnd {
  ok: boolean;
  reason?: string | null;
}

/** Returns how a job ended, based on its handler's result. */
export function settleOf(answer: unknown): JobEnd {
  const { ok, reason, cancelled } = asRecord(answer) ?? {};
  if (cancelled === true || reason === 'cancelled') return { ok: false, reason: 'cancelled' };
  // The server declined a request that the application had sent automatically.
  if (reason === 'auto-not-first') return { ok: false, reason: 'skipped' };
  return ok === true ? { ok } : { ok: false, reason: typeof reason === 'string' ? reason : 'failed' };
}

export type JobBoard = ReturnType<typeof createJobBoard>;

interface JobBoardOptions {
  /** Called synchronously for every change. */
  emit(channel: typeof JOBS_CHANNEL, rows: JobRow[]): void;
  now?: () => number;
}

/** The list of all long jobs, in the order in which they were started. */
export function createJobBoard({ emit, now = Date.now }: JobBoardOptions) {
  let rows: Omit<JobRow, 'ahead'>[] = [];
  let opened = 0;

  const snapshot = (): JobRow[] => {
    rows = rows.filter(({ endedAt }) => endedAt === null || now() - endedAt < KEEP_DONE_MS);
    const unfinished = new Map<JobKind, number>();
    return rows.map((row) => {
      const before = unfinished.get(row.kind) ?? 0;
      if (row.endedAt === null) unfinished.set(row.kind, before + 1);
      return { ...row, ahead: row.state === 'waiting' ? before : 0 };
    });
  };
  const push = () => emit(JOBS_CHANNEL, snapshot());

  const openRow = (id: string) => rows.find((row) => row.id === id && row.endedAt === null);

  /** Changes a row and reports it only when something differs, because jobs often report the same state again. */
  const change = (row: Omit<JobRow, 'ahead'>, fields: Partial<JobRow>): boolean => {
    const differs = Object.entries(fields).some(([name, value]) => row[name as keyof typeof row] !== value);
    if (!differs) return false;
    Object.assign(row, fields);
    push();
    return true;
  };

  const begin = ({ kind, projectId, title, waiting, durationSeconds, phase }: JobStart): string => {
    if (!JOB_KINDS.includes(kind)) throw new Error(`unknown job kind: ${kind}`);
    opened += 1;
    const id = `job-${opened}`;
    rows.push({
      id,
      kind,
      projectId: projectId || null,
      title,
      state: waiting ? 'waiting' : 'running',
      percent: null,
      phase: phase?.slice(0, MAX_PHASE) || null,
      startedAt: now(),
      endedAt: null,
      seen: false,
      reason: null,
      durationSeconds: Number.isFinite(durationSeconds) && durationSeconds! > 0 ? durationSeconds! : null,
      runAt: null,
      provider: null,
      held: false,
    });
    push();
    return id;
  };

  const end = (id: string, { ok, reason }: JobEnd): boolean => {
    const row = openRow(id);
    if (!row) return false;
    return change(row, {
      state: ok ? 'done' : 'failed',
      reason: ok ? null : (reason?.slice(0, MAX_REASON) ?? null),
      endedAt: now(),
    });
  };

  return {
    begin,
    end,
    snapshot,

    progress(id: string, { percent, phase, title, started, runAt, provider }: JobProgress): boolean {
      const row = openRow(id);
      if (!row) return false;
      return change(row, {
        ...(started !== undefined && { state: started ? 'running' : 'waiting' }),
        ...(title && { title }),
        ...(Number.isFinite(percent) && { percent: clamp(Math.floor(percent!), 0, 100) }),
        ...(typeof phase === 'string' && { phase: phase.slice(0, MAX_PHASE) }),
        ...(typeof provider === 'string' && { provider: provider.slice(0, MAX_PROVIDER) }),
        ...(Number.isFinite(runAt) && { runAt }),
      });
    },

    seen(id: string): boolean {
      const row = rows.find((other) => other.id === id);
      return row !== undefined && change(row, { seen: true });
    },

    /** Runs one job with its own row. The row is always closed when the job ends. */
    async track<Result>(
      start: JobStart,
      run: (id: string) => Promise<Result> | Result,
      settle: (answer: Result) => JobEnd = settleOf,
    ): Promise<Result> {
      const id = begin(start);
      try {
        const answer = await run(id);
        end(id, settle(answer));
        return answer;
      } catch (error) {
        end(id, { ok: false, reason: 'failed' });
        throw error;
      }
    },

    /** Marks a job whose result is stored until its project is opened again. */
    markHeld(projectId: string, kind: HeldKind): boolean {
      const row = rows
        .filter((other) => other.projectId === projectId && other.kind === HELD_JOBS[kind])
        .filter(({ endedAt }) => endedAt !== null)
        .reduce<(typeof rows)[number] | null>(
          (latest, other) => (latest && latest.endedAt! > other.endedAt! ? latest : other),
          null,
        );
      return row !== null && change(row, { held: true });
    },
  };
}

/** What the job board needs to know about automatic drafts. */
export interface DraftBuilder {
  /** Whether the project is still being drafted in the background and isn't visible to the user yet. */
  isQuiet(projectId: string | null): boolean;
  /** Lets the draft give way when the user has started work. */
  checkYield(): void;
}

interface AppJobBoardOptions {
  broadcast(channel: typeof JOBS_CHANNEL, rows: JobRow[]): void;
  drafts(): DraftBuilder;
}

/** The application's list of jobs. Windows see all jobs except those of a draft in the background. */
export function createAppJobBoard({ broadcast, drafts }: AppJobBoardOptions) {
  const isQuiet = (row: JobRow) => drafts().isQuiet(row.projectId);
  const publicJobRows = () => board.snapshot().filter((row) => !isQuiet(row));

  const board = createJobBoard({
    emit(channel, rows) {
      // Finished background jobs are marked as seen, because a message about them would lead to a project that doesn't
      // exist yet.
      const unseen = rows.filter((row) => row.endedAt !== null && !row.seen && isQuiet(row));
      if (unseen.length > 0) {
        // Each mark reports a change, and the last one sends the rows to the windows.
        for (const { id } of unseen) board.seen(id);
        return;
      }
      drafts().checkYield();
      // The rows are read again, because giving way may have changed them.
      broadcast(channel, publicJobRows());
    },
  });
  return { ...board, publicJobRows };
}
