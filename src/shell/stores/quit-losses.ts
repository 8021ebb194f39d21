import type { JobKind, JobRow } from './job-board.ts';

/** What a quit would throw away, or have the user pay for again. */
export type QuitLoss = 'film' | 'file' | 'download' | 'upload' | 'speech' | 'picks' | 'ai';

/** Null: after the next start it goes on from where it was, or is made again when it is needed. */
const JOB_LOSSES: Record<JobKind, QuitLoss | null> = {
  render: 'film',
  transcribe: 'speech',
  recommend: 'picks',
  longform: 'picks',
  ai: null,
  scratch: null,
  person: null,
  model: null,
};

/** Work that is no job and no download, with what a quit would lose of it. */
export type BusyTests = Map<() => boolean, QuitLoss | null>;

interface RunningWork {
  jobs: readonly Pick<JobRow, 'kind' | 'state'>[];
  /** How many the user has asked for. */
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
