// The core's long jobs and finished results, for project cards and waiting screens.
import type { QxDesktop } from '#bridge/contract.ts';
import type { HeldKind } from '#shell/stores/held-results.ts';
import type { JobRow } from '#shell/stores/job-board.ts';
import { createStore } from '#ui/kit/state/store.ts';

interface JobState {
  rows: readonly JobRow[];
  /** Results that wait until their project is opened. */
  held: Readonly<Record<string, readonly HeldKind[]>>;
}

export const jobs = createStore<JobState>({ rows: [], held: {} });

/** Removes the results of a project after they were added to it. */
export function noteTaken(projectId: string): void {
  const { [projectId]: _, ...held } = jobs.get().held;
  jobs.set({ held });
}

/** Keeps a result until its project is opened. If it is open in the editor by now, it takes the result at once. */
export async function putAside(
  projectId: string,
  kind: 'recommend' | 'longform',
  value: unknown,
): Promise<boolean> {
  const answer = await qxDesktop!.held.put({ projectId, kind, value }).catch(() => null);
  const { held } = jobs.get();
  if (answer?.ok) jobs.set({ held: { ...held, [projectId]: [...(held[projectId] ?? []), kind] } });
  return answer?.ok === true;
}

/** Keeps the store up to date until the returned function is called. */
export function followJobs({ jobs: board, held }: Pick<QxDesktop, 'jobs' | 'held'>): () => void {
  let isOn = true;
  const take = (rows: readonly JobRow[]) => {
    const ended = rows.filter((row) => row.endedAt !== null).length;
    const before = jobs.get().rows.filter((row) => row.endedAt !== null).length;
    jobs.set({ rows });
    if (ended !== before) void readHeld();
  };
  const readHeld = async () => {
    const kinds = await held.list().catch(() => null);
    if (isOn && kinds) jobs.set({ held: kinds });
  };
  const unsubscribe = board.onState(take);
  void readHeld();
  board
    .get()
    .then((rows) => isOn && take(rows))
    .catch(() => {});
  return () => {
    isOn = false;
    unsubscribe();
  };
}
