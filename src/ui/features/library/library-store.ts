// The page's copy of the library's list, and what is on its way in.
import { useEffect } from 'react';
import type { AddProgress, AssetItem, LibraryAddResult, LibraryKind } from '#media/library/types.ts';
import { reloadUserFonts } from '#ui/features/fonts/font-shelf.ts';
import { musicTracks } from '#ui/features/sound/music-store.ts';
import { createStore, useStore } from '#ui/kit/store.ts';

export const library = createStore<{
  /** The newest first, hidden ones among them; null until it has been read. */
  items: readonly AssetItem[] | null;
  isUnread: boolean;
  /** The paths of what was added last. */
  fresh: readonly string[];
  /** The paths of what is being removed: it has left the shelf already. */
  leaving: readonly string[];
  /** How many drops are being taken in. */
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

/** After an add or a removal. Other tabs have lists of their own of some kinds. */
export async function noteChanged(kinds: readonly LibraryKind[]): Promise<void> {
  if (kinds.includes('fonts')) await reloadUserFonts();
  if (kinds.includes('music')) await musicTracks.reload();
  await reloadLibrary();
}

export function noteAdded({ added }: LibraryAddResult): Promise<void> {
  library.set({ fresh: added.map(({ path }) => path) });
  return noteChanged(added.map(({ kind }) => kind));
}

/** Reads the list anew whenever it comes into sight: other panels add to the library too. */
export function useLibrary(): readonly AssetItem[] | null {
  useEffect(() => void reloadLibrary(), []);
  return useStore(library, ({ items }) => items);
}
