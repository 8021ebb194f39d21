// How loud the open clip's source is. The stage balances its sounds by it, and draws the sound wave from it.
import type { AudioLevels } from '#audio/level-curve.ts';
import { createStore, type Readable } from '#ui/kit/store.ts';

const measured = createStore({ videoPath: '', levels: null as AudioLevels | null });

/** Tells when a source's levels have arrived. */
export const sourceLevels: Readable<unknown> = measured;

/** Null while they are being measured, and for a source without sound. */
export function levelsOf(videoPath: string | undefined): AudioLevels | null {
  if (!videoPath || videoPath === measured.get().videoPath) return videoPath ? measured.get().levels : null;
  measured.set({ videoPath, levels: null });
  globalThis.qxDesktop?.shorts.getAudioLevels({ videoPath }).then(
    (levels) => {
      if (levels?.levels?.length && videoPath === measured.get().videoPath) measured.set({ levels });
    },
    // A source without sound has no levels.
    () => {},
  );
  return null;
}
