/*
 * Holds the track and genre lists that the desktop bridge supplies, and the user's favourites,
 * recent tracks and automatic music setting. Each change of taste updates the store and is then
 * kept for the next start. It also records which track the stage couldn't play, and reads a
 * track's audio into an object URL.
 */
import type { MusicGenre } from '#media/music/bgm-genres.ts';
import type { MusicTrack } from '#media/music/types.ts';
import { readChoices, rememberChoices } from '#ui/editor/films/remembered-choices.ts';
import { createListStore } from '#ui/kit/state/list-store.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';

const KEYS = { favorites: 'qx.music.favorites', recent: 'qx.music.recent' };
const MAX_RECENT = 12;

export const musicTracks = createListStore<MusicTrack>(() => ({
  list: () => globalThis.qxDesktop?.shorts.listBgmTracks(),
}));
export const musicGenres = createListStore<MusicGenre>(() => ({
  list: () => globalThis.qxDesktop?.shorts.listBgmGenres(),
}));

/**
 * Stored data may have any shape: whatever isn't an array counts as empty, and entries that aren't
 * strings are dropped.
 */
function keptIds(key: string): string[] {
  const kept = readKept(key);
  return Array.isArray(kept) ? kept.filter((id) => typeof id === 'string') : [];
}

export const musicTaste = createStore({
  favorites: keptIds(KEYS.favorites),
  /** The most recent track comes first. */
  recent: keptIds(KEYS.recent),
  /** Whether clips made of proposed scenes get music. */
  auto: readChoices().bgmAuto === true,
});

export function toggleFavourite(id: string): void {
  const before = musicTaste.get().favorites;
  const favorites = before.includes(id) ? before.filter((other) => other !== id) : [...before, id];
  musicTaste.set({ favorites });
  writeKept(KEYS.favorites, favorites);
}

export function noteRecent(id: string): void {
  // A set keeps the first occurrence, so a track that is used again moves to the front: noting c
  // in [a, b, c] gives [c, a, b]. A 13th track pushes out the oldest.
  const recent = [...new Set([id, ...musicTaste.get().recent])].slice(0, MAX_RECENT);
  musicTaste.set({ recent });
  writeKept(KEYS.recent, recent);
}

export function setAutoMusic(auto: boolean): void {
  musicTaste.set({ auto });
  rememberChoices({ bgmAuto: auto });
}

/** A track that the stage can't play, and the reason. */
export const unplayedMusic = createStore<{
  id: string | null;
  why: 'gone' | 'unheard' | 'broken' | 'fetchFailed';
}>({
  id: null,
  why: 'unheard',
});

/** Returns an object URL, which the caller must revoke. */
export async function readTrack(id: string, preview: boolean): Promise<{ url?: string; reason?: string }> {
  // Without a bridge, or when the call rejects, the result has neither URL nor reason. Callers
  // must handle that case too.
  const answer = await globalThis.qxDesktop?.shorts.readBgm({ id, preview }).catch(() => null);
  if (!answer?.ok) return { reason: answer?.reason };
  // Fetching a data URL decodes the base64 and gives the blob its MIME type.
  const bytes = await fetch(`data:${answer.mime};base64,${answer.audioBase64}`);
  return { url: URL.createObjectURL(await bytes.blob()) };
}
