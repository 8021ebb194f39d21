import type { JobKind, JobRow } from './job-board.ts';

/** What quitting would end. */
export const QUIT_LOSSES = [
  'film',
  'file',
  'download',
  'upload',
  'speech',
  'analysis',
  'script',
  'recording',
  'unsaved',
  'typed',
  /** The server goes on with what was ordered, and keeps the results for a day. What wasn't ordered yet isn't made. */
  'late',
] as const;
export type QuitLoss = (typeof QUIT_LOSSES)[number];

/** Null means that the job continues after the next start, or is repeated when needed. */
const JOB_LOSSES: Record<JobKind, QuitLoss | null> = {
  render: 'film',
  transcribe: 'speech',
  recommend: 'late',
  longform: 'late',
  ai: 'late',
  scratch: null,
  person: null,
  model: null,
};

/** Tests for running work other than jobs and downloads, with what quitting would lose of it. */
export type BusyTests = Map<() => boolean, QuitLoss | null>;

interface RunningWork {
  jobs: readonly Pick<JobRow, 'kind' | 'state' | 'provider'>[];
  /** Number of running downloads started by the user. */
  downloads: number;
  busyTests: BusyTests;
}

export function quitLosses({ jobs, downloads, busyTests }: RunningWork): QuitLoss[] {
  const losses = new Set<QuitLoss | null>();
  for (const { kind, state, provider } of jobs)
    if (state === 'waiting' || state === 'running')
      // What the server has heard is kept.
      losses.add(provider === 'gemini' ? 'late' : JOB_LOSSES[kind]);
  if (downloads > 0) losses.add('download');
  for (const [isBusy, loss] of busyTests) if (isBusy()) losses.add(loss);
  losses.delete(null);
  return [...losses] as QuitLoss[];
}
