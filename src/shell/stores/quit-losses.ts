import type { JobKind, JobRow } from './job-board.ts';

/** What quitting would destroy, or make the user pay or wait for again. */
export const QUIT_LOSSES = [
  'film',
  'file',
  'download',
  'upload',
  'speech',
  'picks',
  'ai',
  'analysis',
  'script',
  'recording',
  'unsaved',
  'typed',
  /** It goes on without the application, but the server keeps the result for only a day. */
  'late',
] as const;
export type QuitLoss = (typeof QUIT_LOSSES)[number];

/** Null means that the job continues after the next start, or is repeated when needed. */
const JOB_LOSSES: Record<JobKind, QuitLoss | null> = {
  render: 'film',
  transcribe: 'speech',
  recommend: 'picks',
  longform: 'picks',
  ai: 'late',
  scratch: 'late',
  person: null,
  model: null,
};

/** Tests for running work other than jobs and downloads, with what quitting would lose of it. */
export type BusyTests = Map<() => boolean, QuitLoss | null>;

interface RunningWork {
  jobs: readonly Pick<JobRow, 'kind' | 'state'>[];
  /** Number of running downloads started by the user. */
  downloads: number;
  busyTests: BusyTests;
}

export function quitLosses({ jobs, downloads, busyTests }: RunningWork): QuitLoss[] {
  const losses = new Set<QuitLoss | null>();
  for (const { kind, state } of jobs)
    if (state === 'waiting' || state === 'running') losses.add(JOB_LOSSES[kind]);
  if (downloads > 0) losses.add('download');
  for (const [isBusy, loss] of busyTests) if (isBusy()) losses.add(loss);
  losses.delete(null);
  return [...losses] as QuitLoss[];
}
