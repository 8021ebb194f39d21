// Work in progress on the page, during which no update may restart the application.
import type { QuitLoss } from '#shell/stores/quit-losses.ts';
import { createStore, type Readable } from '#ui/kit/state/store.ts';

export const activity = createStore({
  isSaving: false,
  isExporting: false,
  isInBatch: false,
  isScheduling: false,
  /** What the page is working on, or holds unsaved. Only the page knows of it. */
  atStake: [] as readonly { loss: QuitLoss }[],
});

/** Resolves when the open project's edits so far are on the disk. */
export function allSaved(): Promise<void> {
  return new Promise((done) => {
    const look = () => {
      if (activity.get().isSaving) return;
      unfollow();
      done();
    };
    const unfollow = activity.subscribe(look);
    look();
  });
}

/** Returns true also while clips are being prepared for export, which the core doesn't know about. */
export function isMakingFilms(): boolean {
  const { isExporting, isInBatch, isScheduling } = activity.get();
  return isExporting || isInBatch || isScheduling;
}

/**
 * Closing and reloading ask the user while this is held, and no update restarts the application. The returned function
 * lets it go. A running request of the bridge needs no such care: `bridge-table` tells what it would lose.
 */
export function keepInMind(loss: QuitLoss): () => void {
  const held = { loss };
  activity.set({ atStake: [...activity.get().atStake, held] });
  return () => activity.set({ atStake: activity.get().atStake.filter((other) => other !== held) });
}

/** Closing and reloading ask the user while the store holds something that would be lost. */
export function keepInMindWhile<State>(
  store: Readable<State>,
  holdsLoss: (state: State) => unknown,
  loss: QuitLoss,
): void {
  let release: (() => void) | null = null;
  store.subscribe(() => {
    if (!holdsLoss(store.get())) {
      release?.();
      release = null;
    } else release ??= keepInMind(loss);
  });
}

/** Shorter texts are typed again faster than a question is answered. */
const LONG_TEXT = 30;
export const isLongText = (text: string) => text.trim().length >= LONG_TEXT;

/** Closing and reloading ask the user before they end this work. */
export async function duringWork<Result>(loss: QuitLoss, work: () => Promise<Result>): Promise<Result> {
  const release = keepInMind(loss);
  return work().finally(release);
}

export const pageLosses = (): QuitLoss[] => [
  ...activity.get().atStake.map(({ loss }) => loss),
  ...(isMakingFilms() ? ['film' as const] : []),
];

/** The exports finished since the page was loaded, single or in a batch. */
export const films = createStore({ made: 0, last: null as { projectId: string; clipId: string } | null });
