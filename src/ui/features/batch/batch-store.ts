// The page's only batch export. The store outlives the editor.
import type { Project } from '#shared/project/project-types.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { type BatchState, isStopped, type RunResult } from './batch-state.ts';

export interface ClipCard {
  clipId: string;
  title: string;
  still: { src: string; at: number };
}

/** Cards for the clips that have at least one cut. */
export const cardsOf = ({ clips, source }: Project): ClipCard[] =>
  clips.flatMap(({ id, title, segments: [cut] }) =>
    cut && source
      ? { clipId: id, title, still: { src: source.playbackUrl, at: (cut.sourceStart + cut.sourceEnd) / 2 } }
      : [],
  );

export interface BatchView {
  batch: BatchState | null;
  /** In the project's order. */
  cards: readonly ClipCard[];
  /** Results of the current run so far. */
  live: RunResult;
  /** `at` counts from 1. `percent` is the progress of this clip alone. */
  progress: { clipId: string; at: number; total: number; percent: number | null } | null;
  note: Outcome | null;
  isMoving: boolean;
  isShown: boolean;
}

export const NO_BATCH: BatchView = {
  batch: null,
  cards: [],
  live: { done: [], failed: [] },
  progress: null,
  note: null,
  isMoving: false,
  isShown: false,
};

export const batchStore = createStore(NO_BATCH);

/** Only one batch can run at a time, so another project's batch has to end first. */
export const isOtherBatchRunning = ({ batch }: BatchView, projectId: string) =>
  batch !== null && batch.phase !== 'done' && batch.projectId !== projectId;

/** Whether the batch was stopped after some of its clips were exported. */
export const isCutShort = ({ batch }: BatchView, projectId: string) =>
  batch?.projectId === projectId &&
  batch.phase === 'done' &&
  batch.done.length > 0 &&
  batch.failed.some(isStopped);
