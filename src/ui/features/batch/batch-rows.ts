import type { StateNow } from '#channel/publish/rules/earlier-films.ts';
import { isOutdated } from '#shared/project/clip-digest.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { isStopped, lacksOf, type MadeClip } from './batch-state.ts';
import type { BatchView, ClipCard } from './batch-store.ts';

type RowState =
  | { state: 'wait' | 'looking' | 'stopped' }
  | { state: 'baking'; percent: number | null }
  /** The note says what the film lacks, and whether its clip has changed since. */
  | { state: 'done'; film: MadeClip; note: string }
  | { state: 'failed'; note: string };

export type BakingRow = ClipCard & RowState;

/** One row for each requested clip, in the project's order. The list may be opened long after the batch has ended. */
export function bakingRows({ batch, cards, live, progress }: BatchView, stateNow: StateNow): BakingRow[] {
  if (!batch) return [];
  const stateOf = (id: string): RowState | null => {
    const isInRun = batch.phase !== 'done' && batch.asked.includes(id);
    const { done, failed } = isInRun ? live : batch;
    const film = done.find(({ clipId }) => clipId === id);
    const failure = failed.find(({ clipId }) => clipId === id);
    if (isInRun && !film && !failure) {
      if (progress?.clipId !== id) return { state: 'wait' };
      return batch.phase === 'preparing'
        ? { state: 'looking' }
        : { state: 'baking', percent: progress.percent };
    }
    if (batch.queued.includes(id)) return { state: 'wait' };
    if (film) {
      const isOlder = isOutdated(film, stateNow({ projectId: batch.projectId, clipId: id }));
      const note = [lacksOf(film), isOlder && MAKE_TEXTS.older].filter(Boolean).join(' ');
      return { state: 'done', film, note };
    }
    if (!failure) return null;
    return isStopped(failure) ? { state: 'stopped' } : { state: 'failed', note: failure.detail };
  };
  return cards.flatMap((card) => {
    const state = stateOf(card.clipId);
    return state ? { ...card, ...state } : [];
  });
}
