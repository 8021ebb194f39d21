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
  /** Null for work outside any project. */
  projectId: string | null;
  state: 'waiting' | 'running' | 'done' | 'failed';
  /** Whole, 0 to 100; null until the first report. */
  percent: number | null;
  /** The job's current step, in its owner's words. */
  phase: string | null;
  startedAt: number;
  endedAt: number | null;
  /** The user has seen that the job ended. */
  seen: boolean;
  /** Why it failed: "cancelled" and "skipped" are no failures to the user. */
  reason: string | null;
  /** Length of the material. */
  durationSeconds: number | null;
  /** When it began to run, after waiting. */
  runAt: number | null;
  /** The path the job took: here or on the server. */
  provider: string | null;
  /** Its answer waits for the project to be opened again. */
  held: boolean;
  /** Jobs of its kind before a waiting one. */
  ahead: number;
}

interface JobStart {
  kind: JobKind;
  projectId?: string | null;
  waiting?: boolean;
  durationSeconds?: number | null;
  phase?: string | null;
}

interface JobProgress {
  percent?: number | null;
  phase?: string | null;
  started?: boolean;
  runAt?: number | null;
  provider?: string | null;
}

export interface JobEnd {
  ok: boolean;
  reason?: string | null;
}

/** What a handler's answer means for its row. */
export function settleOf(answer: unknown): JobEnd {
  const { ok, reason, cancelled } = asRecord(answer) ?? {};
  if (cancelled === true || reason === 'cancelled') return { ok: false, reason: 'cancelled' };
  // The server declined a request that nobody had pressed for.
  if (reason === 'auto-not-first') return { ok: false, reason: 'skipped' };
  return ok === true ? { ok } : { ok: false, reason: typeof reason === 'string' ? reason : 'failed' };
}

export type JobBoard = ReturnType<typeof createJobBoard>;

interface JobBoardOptions {
  /** Gets every change at once, before the call that made it returns. */
  emit(channel: typeof JOBS_CHANNEL, rows: JobRow[]): void;
  now?: () => number;
  keepDoneMs?: number;
}

/** The one list of the application's long jobs, in the order they were opened. */
export function createJobBoard({ emit, now = Date.now, keepDoneMs = KEEP_DONE_MS }: JobBoardOptions) {
  let rows: Omit<JobRow, 'ahead'>[] = [];
  let opened = 0;

  const snapshot = (): JobRow[] => {
    rows = rows.filter(({ endedAt }) => endedAt === null || now() - endedAt < keepDoneMs);
    const unfinished = new Map<JobKind, number>();
    return rows.map((row) => {
      const before = unfinished.get(row.kind) ?? 0;
      if (row.endedAt === null) unfinished.set(row.kind, before + 1);
      return { ...row, ahead: row.state === 'waiting' ? before : 0 };
    });
  };
  const push = () => emit(JOBS_CHANNEL, snapshot());

  const openRow = (id: string) => rows.find((row) => row.id === id && row.endedAt === null);

  /** Stores what differs and pushes only then: jobs report the same state many times. */
  const change = (row: Omit<JobRow, 'ahead'>, fields: Partial<JobRow>): boolean => {
    const differs = Object.entries(fields).some(([name, value]) => row[name as keyof typeof row] !== value);
    if (!differs) return false;
    Object.assign(row, fields);
    push();
    return true;
  };

  const begin = ({ kind, projectId, waiting, durationSeconds, phase }: JobStart): string => {
    if (!JOB_KINDS.includes(kind)) throw new Error(`unknown job kind: ${kind}`);
    opened += 1;
    const id = `job-${opened}`;
    rows.push({
      id,
      kind,
      projectId: projectId || null,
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

    progress(id: string, { percent, phase, started, runAt, provider }: JobProgress): boolean {
      const row = openRow(id);
      if (!row) return false;
      return change(row, {
        ...(started && { state: 'running' }),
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

    /** Runs one job inside a row of its own, which closes however the job ends. */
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

    /** Marks the job whose answer was put aside until its project is opened again. */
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

/** The builder of automatic drafts, as far as the board minds it. */
export interface DraftBuilder {
  /** The project is being built unseen and doesn't exist yet. */
  isQuiet(projectId: string | null): boolean;
  /** Steps aside when the user's own work has started. */
  checkYield(): void;
}

interface AppJobBoardOptions {
  broadcast(channel: typeof JOBS_CHANNEL, rows: JobRow[]): void;
  drafts(): DraftBuilder;
}

/** The application's board: windows see all of it but the draft that is being built unseen. */
export function createAppJobBoard({ broadcast, drafts }: AppJobBoardOptions) {
  const isQuiet = (row: JobRow) => drafts().isQuiet(row.projectId);
  const publicJobRows = () => board.snapshot().filter((row) => !isQuiet(row));

  const board = createJobBoard({
    emit(channel, rows) {
      // The end of unseen work raises no toast: it would lead to a project that doesn't exist.
      const unseen = rows.filter((row) => row.endedAt !== null && !row.seen && isQuiet(row));
      if (unseen.length > 0) {
        // Each mark is a change and pushes; the last of them sends the rows.
        for (const { id } of unseen) board.seen(id);
        return;
      }
      drafts().checkYield();
      // Asked anew, as stepping aside may just have changed the board.
      broadcast(channel, publicJobRows());
    },
  });
  return { ...board, publicJobRows };
}
