import { useEffect } from 'react';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { batchLine } from './batch-state.ts';
import { batchStore, NO_BATCH } from './batch-store.ts';
import { BATCH } from './ko-batch.ts';

/** How long the end of a batch is told whose films lack nothing. The bell keeps it. */
const TOLD_MS = 60_000;

/** The batch in one line, with the percentage that its project's card shows. */
export function useBatchLine() {
  const { batch, progress, isShown } = useStore(batchStore, (view) => view);
  const projectId = batch?.projectId;
  const percent = useStore(
    jobs,
    ({ rows }) =>
      rows.find((row) => row.kind === 'render' && row.projectId === projectId && row.endedAt === null)
        ?.percent,
  );
  const ended = batch?.failed.length ? 'failed' : 'done';
  const state = batch?.phase === 'done' ? ended : 'running';
  const mayLeave = state === 'done' && !isShown && !batch?.done.some(({ warnings }) => warnings?.length);
  useEffect(() => {
    if (!mayLeave) return;
    const timer = setTimeout(() => batchStore.set(NO_BATCH), TOLD_MS);
    return () => clearTimeout(timer);
  }, [mayLeave]);
  if (!batch) return null;
  return {
    projectId,
    state,
    text: state === 'failed' ? BATCH.unmade(batch.failed.length) : batchLine(batch, progress),
    percent: typeof percent === 'number' ? `${percent}%` : null,
  } as const;
}
