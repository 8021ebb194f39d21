// The one run of the draft sheet. It goes on when the sheet or its project is closed.
import { createStore } from '#ui/kit/store.ts';
import type { DraftPublishContext, DraftScheduleRow } from './draft-publish.ts';

interface SheetRun {
  /** As it was at the press: a second try goes to the same account. */
  context: DraftPublishContext | null;
  rows: Readonly<Record<string, DraftScheduleRow>>;
  /** The clips that are on their way. */
  working: readonly string[];
  /** The last press met the day's cap. */
  isCapped: boolean;
}

export const NO_RUN: SheetRun = { context: null, rows: {}, working: [], isCapped: false };
export const sheetRun = createStore(NO_RUN);
