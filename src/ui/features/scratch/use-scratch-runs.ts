import { useEffect, useState } from 'react';
import type { RunRow } from '#shared/scratch/run.ts';
import type { JobRow } from '#shell/stores/job-board.ts';

const NONE: readonly RunRow[] = [];

export function useScratchRuns(jobRows: readonly JobRow[], on: boolean): readonly RunRow[] {
  const [rows, setRows] = useState(NONE);
  const [ends, setEnds] = useState(0);
  const jobs = jobRows.flatMap(({ id, kind, state }) => (kind === 'scratch' ? `${id} ${state}` : [])).join();

  useEffect(() => {
    if (!on) return;
    return qxDesktop!.shorts.scratch.onRunProgress(({ flow, made, done, all }) => {
      const counted = (row: RunRow) =>
        row.flow === flow ? { ...row, done: done ?? row.done, all: all ?? row.all } : row;
      setRows((before) => (made ? before.filter((row) => row.flow !== flow) : before.map(counted)));
      if (made || (done !== undefined && done === all)) setEnds((count) => count + 1);
    });
  }, [on]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `jobs` and `ends` tell when the list has changed
  useEffect(() => {
    if (!on) return;
    let isLatest = true;
    qxDesktop!.shorts.scratch
      .runs()
      .then((answer) => isLatest && answer.ok && setRows(answer.runs))
      .catch(() => {});
    return () => {
      isLatest = false;
    };
  }, [on, jobs, ends]);

  return on ? rows : NONE;
}
