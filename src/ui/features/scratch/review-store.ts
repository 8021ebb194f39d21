import type { ReviewNote } from '#editing/scratch/made/review-notes.ts';
import { asRecord } from '#shared/record.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';

const KEY = 'scratch-review-notes';
const PROJECTS_MAX = 30;

type ByProject = Readonly<Record<string, readonly ReviewNote[]>>;

const isNote = (note: unknown) =>
  Number.isInteger(asRecord(note)?.scene) && Array.isArray(asRecord(note)?.kinds);
const kept = Object.entries(asRecord(readKept(KEY)) ?? {}).filter(
  ([, notes]) => Array.isArray(notes) && notes.every(isNote),
);

export const reviewStore = createStore({ byProject: Object.fromEntries(kept) as ByProject });

export function keepReviewNotes(projectId: string, notes: readonly ReviewNote[]): void {
  const others = Object.entries(reviewStore.get().byProject).filter(([id]) => id !== projectId);
  const byProject = Object.fromEntries(
    [...others, ...(notes.length > 0 ? [[projectId, notes]] : [])].slice(-PROJECTS_MAX),
  );
  reviewStore.set({ byProject });
  writeKept(KEY, byProject);
}
