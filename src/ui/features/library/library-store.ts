import { useEffect } from 'react';
import type { AddProgress, AssetItem, LibraryAddResult, LibraryKind } from '#media/library/types.ts';
import { reloadUserFonts } from '#ui/features/fonts/font-shelf.ts';
import { musicTracks } from '#ui/features/sound/music-store.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';

export const library = createStore<{
  /** Newest first, including hidden files; null until the list has been read. */
  items: readonly AssetItem[] | null;
  isUnread: boolean;
  /** Paths of the files that were added last. */
  fresh: readonly string[];
  /** Paths of files being deleted. The shelf doesn't show them any more. */
  leaving: readonly string[];
  /** How many drops are being processed. */
  adding: number;
  progress: AddProgress | null;
}>({ items: null, isUnread: false, fresh: [], leaving: [], adding: 0, progress: null });

let latestRead = 0;

export async function reloadLibrary(): Promise<void> {
  latestRead += 1;
  const read = latestRead;
  const items = await qxDesktop?.shorts.assets.listAll().catch(() => null);
  if (read !== latestRead) return;
  if (items) library.set({ items: items.sort((one, other) => other.modifiedMs - one.modifiedMs) });
  library.set({ isUnread: !items });
}

/** Call this after adding or deleting files. Other tabs have their own lists of some kinds. */
export async function noteChanged(kinds: readonly LibraryKind[]): Promise<void> {
  if (kinds.includes('fonts')) await reloadUserFonts();
  if (kinds.includes('music')) await musicTracks.reload();
  await reloadLibrary();
}

export function noteAdded({ added }: LibraryAddResult): Promise<void> {
  library.set({ fresh: added.map(({ path }) => path) });
  return noteChanged(added.map(({ kind }) => kind));
}

/** Reads the list whenever it becomes visible, because other panels add files, too. */
export function useLibrary(): readonly AssetItem[] | null {
  useEffect(() => void reloadLibrary(), []);
  return useStore(library, ({ items }) => items);
}
