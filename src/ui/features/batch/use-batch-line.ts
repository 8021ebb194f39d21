import { useEffect } from 'react';
import { jobLabel } from '#ui/features/jobs/job-lines.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { batchLine, lacksOf } from './batch-state.ts';
import { batchStore, NO_BATCH } from './batch-store.ts';
import { BATCH } from './ko-batch.ts';

/** How long the end of a batch is told whose films lack nothing. The bell keeps it. */
const TOLD_MS = 60_000;

/** The batch in one line, with the job that makes its films. */
export function useBatchLine() {
  const { batch, progress, isShown } = useStore(batchStore, (view) => view);
  const isMaking = batch?.phase === 'running' || batch?.phase === 'stopping';
  const job = useStore(jobs, ({ rows }) =>
    rows.find(
      ({ kind, projectId, startedAt, endedAt }) =>
        isMaking &&
        kind === 'render' &&
        projectId === batch.projectId &&
        startedAt >= batch.key &&
        endedAt === null,
    ),
  );
  const hasEnded = batch?.phase === 'done';
  const isFine = hasEnded && batch.failed.length === 0 && !batch.done.some(lacksOf);
  const mayLeave = isFine && !isShown;
  useEffect(() => {
    if (!mayLeave) return;
    const timer = setTimeout(() => batchStore.set(NO_BATCH), TOLD_MS);
    return () => clearTimeout(timer);
  }, [mayLeave]);
  if (!batch) return null;
  return {
    jobId: job?.id,
    state: isFine ? 'done' : hasEnded ? 'noted' : 'running',
    text:
      hasEnded && batch.failed.length > 0 ? BATCH.unmade(batch.failed.length) : batchLine(batch, progress),
    percent: job ? jobLabel(job, 0).detail : null,
  } as const;
}
