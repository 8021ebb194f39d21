// The loudness of the open clip's source. The stage uses it to balance sounds and to draw the sound wave.
import type { AudioLevels } from '#audio/level-curve.ts';
import { createStore, type Readable } from '#ui/kit/state/store.ts';

const measured = createStore({ videoPath: '', levels: null as AudioLevels | null });

/** Changes when the loudness of a source has been measured. */
export const sourceLevels: Readable<unknown> = measured;

/** Returns null during the measurement, and for a source without sound. */
export function levelsOf(videoPath: string | undefined): AudioLevels | null {
  if (!videoPath || videoPath === measured.get().videoPath) return videoPath ? measured.get().levels : null;
  measured.set({ videoPath, levels: null });
  globalThis.qxDesktop?.shorts.getAudioLevels({ videoPath }).then(
    (levels) => {
      if (levels?.levels?.length && videoPath === measured.get().videoPath) measured.set({ levels });
    },
    // A source without sound has no loudness.
    () => {},
  );
  return null;
}

/** The loudness of the open clip's narration, by which the stage lowers the source; null without one. */
export const narrationLevels = createStore({ levels: null as AudioLevels | null });
