// The user is asked for a rating once: after the third finished export, and only where the server takes feedback.
import { asRecord } from '#shared/record.ts';
import type { JobRow } from '#shell/stores/job-board.ts';
import { readKept, writeKept } from '#ui/kit/page-storage.ts';
import { createStore } from '#ui/kit/store.ts';
import { readContact } from './feedback-store.ts';

const KEY = 'rating';
const ASK_AFTER = 3;

/** `made`: how many videos the user has made, while the prompt is shown. */
export const rating = createStore({ made: null as number | null });

function remembered() {
  const { made, countedTo, asked } = asRecord(readKept(KEY)) ?? {};
  return { made: Number(made) || 0, countedTo: Number(countedTo) || 0, asked: asked === true };
}

/** The board keeps its ended jobs for a while, also past a reload, so each is counted by its time. */
export async function noteExports(rows: readonly JobRow[]): Promise<void> {
  const before = remembered();
  const ends = rows
    .flatMap(({ kind, state, endedAt }) => (kind === 'render' && state === 'done' && endedAt) || [])
    .filter((endedAt) => endedAt > before.countedTo);
  if (ends.length === 0 || before.asked) return;
  const made = before.made + ends.length;
  writeKept(KEY, { made, countedTo: Math.max(...ends) });
  if (made < ASK_AFTER || !(await readContact().catch(() => null))?.send) return;
  writeKept(KEY, { ...remembered(), asked: true });
  rating.set({ made });
}
