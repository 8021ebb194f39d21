/*
 * Plays one preview at a time, for music and effects alike. The store tells the buttons which id
 * is on, and a private variable holds the audio element. Since fetching a sound takes time, each
 * start compares its own element with that variable to see whether it is still the current one.
 */
import { useEffect } from 'react';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { readTrack } from './music-store.ts';

const VOLUME = 0.8;

export const listening = createStore<{ id: string | null }>({ id: null });
let player: HTMLAudioElement | null = null;

export function stopListening(): void {
  player?.pause();
  // Frees the sound's memory, which the browser would otherwise hold until the page closes.
  if (player?.src) URL.revokeObjectURL(player.src);
  player = null;
  listening.set({ id: null });
}

/** Stops the preview when the clip plays or the panel closes. */
export function useListeningEnds(): void {
  useEffect(() => {
    const leave = playhead.subscribe(() => playhead.get().playing && stopListening());
    return () => {
      leave();
      stopListening();
    };
  }, []);
}

/** Starts a preview, or stops it when it is already playing. `onUnplayed` is called when it can't be played. */
export async function toggleListening(
  id: string,
  urlOf: () => Promise<string | undefined> | string,
  onUnplayed?: () => void,
): Promise<void> {
  // Has to be read before stopListening clears the id.
  const wasPlaying = listening.get().id === id;
  stopListening();
  if (wasPlaying) return;
  playhead.pause();
  const own = new Audio();
  player = own;
  listening.set({ id });
  const end = () => player === own && stopListening();
  const fail = () => {
    // Must come before end, which clears the player. A preview that was replaced fails silently.
    if (player === own) onUnplayed?.();
    end();
  };
  const url = await urlOf();
  if (!url) return fail();
  // Another start or a stop came during the wait. This address never reached a player, so it is
  // released here.
  if (player !== own) return URL.revokeObjectURL(url);
  own.src = url;
  own.volume = VOLUME;
  own.onended = end;
  // Pausing before playback begins also rejects the promise, but by then the player has changed
  // and no failure is reported.
  await own.play().catch(fail);
}

export const previewMusicTrack = (id: string) =>
  toggleListening(id, async () => (await readTrack(id, true)).url);
