// The draft sheet's only run. It continues when the sheet or its project is closed.
import { createStore } from '#ui/kit/state/store.ts';
import type { DraftPublishContext, DraftScheduleRow } from './draft-publish.ts';

interface SheetRun {
  /** The settings at the time of the press, so that a retry uses the same account. */
  context: DraftPublishContext | null;
  rows: Readonly<Record<string, DraftScheduleRow>>;
  working: readonly string[];
  isStopping: boolean;
  /** The last attempt reached the daily limit. */
  isCapped: boolean;
}

export const NO_RUN: SheetRun = { context: null, rows: {}, working: [], isStopping: false, isCapped: false };
export const sheetRun = createStore(NO_RUN);
