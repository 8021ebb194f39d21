import type { placeSfxCues } from '#audio/sfx-mix.ts';
import { isSfxSound } from '#media/sfx-catalog.ts';
import type { SfxCue } from '#shared/project/project-types.ts';
import { transitionSoundCues } from '#timing/segment-transitions.ts';

/** Adds the sound effects of transitions to those of the clip. Returns the same list when there are none. */
export function withTransitionSounds(
  cues: readonly SfxCue[] = [],
  pieces: Parameters<typeof transitionSoundCues>[0],
): Parameters<typeof placeSfxCues>[0] {
  const sounds = transitionSoundCues(pieces, isSfxSound);
  return sounds.length === 0 ? cues : [...cues, ...sounds];
}
