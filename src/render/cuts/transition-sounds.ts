import { isSfxSound } from '#media/sfx-catalog.ts';
import { transitionSoundCues } from '#timing/segment-transitions.ts';

/** Adds the sound effects of transitions to those of the clip. Returns the same list when there are none. */
export function withTransitionSounds(
  cues: unknown,
  pieces: Parameters<typeof transitionSoundCues>[0],
): unknown {
  const sounds = transitionSoundCues(pieces, isSfxSound);
  return sounds.length === 0 ? cues : [...(Array.isArray(cues) ? cues : []), ...sounds];
}
