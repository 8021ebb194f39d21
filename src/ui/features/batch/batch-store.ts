// The one batch of the page. It outlives the editor.
import type { Project } from '#shared/project/project-types.ts';
import type { Outcome } from '#ui/kit/form.tsx';
import { createStore } from '#ui/kit/store.ts';
import { type BatchState, isStopped, type RunResult } from './batch-state.ts';

/** What is shown of a clip, also when its project is closed. */
export interface ClipCard {
  clipId: string;
  title: string;
  still: { src: string; at: number };
}

/** Of the clips that have something to show. */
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
  /** What the run under way has finished so far. */
  live: RunResult;
  /** `at` counts from 1; `percent` is that of the clip alone. */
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

/** One batch is shown at a time, so another project's has to end first. */
export const isOtherBatchRunning = ({ batch }: BatchView, projectId: string) =>
  batch !== null && batch.phase !== 'done' && batch.projectId !== projectId;

/** It has made some films, and was stopped before the others. */
export const isCutShort = ({ batch }: BatchView, projectId: string) =>
  batch?.projectId === projectId &&
  batch.phase === 'done' &&
  batch.done.length > 0 &&
  batch.failed.some(isStopped);
