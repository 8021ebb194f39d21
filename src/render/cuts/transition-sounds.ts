import { isSfxSound } from '#media/sfx-catalog.ts';
import { transitionSoundCues } from '#timing/segment-transitions.ts';

/**
 * The clip's sound effects, then those with which its cuts come in. Without any of the latter the list stays the very
 * same one.
 */
export function withTransitionSounds(
  cues: unknown,
  pieces: Parameters<typeof transitionSoundCues>[0],
): unknown {
  const sounds = transitionSoundCues(pieces, isSfxSound);
  return sounds.length === 0 ? cues : [...(Array.isArray(cues) ? cues : []), ...sounds];
}
