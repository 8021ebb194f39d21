// Removes fillers from a clip without an audible click. Each removed stretch runs from one quiet moment to the next.
import { type CutSpan, cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import type { Clip, Transcript } from '#shared/project/project-types.ts';
import { type Levels, quietLevel, widenCutToQuiet } from '../cuts/quiet-levels.ts';
import { fillerCuts } from './fillers.ts';
import { speechSafeDeletion } from './safe-deletion.ts';
import { type SourceStretch, simulateDeleteWordRange } from './script-cuts.ts';
import { isFiller } from './speech.ts';

type Deletion = CommandOf<'delete-word-range'>;

/**
 * Returns a function that removes one filler from some cuts, or returns null when that would cost a word. `levels` is
 * null until the sound was measured.
 */
export function fillerDeletion({ words, language }: Transcript, levels: Levels | null) {
  const spoken = levels ? words.filter(({ text }) => !isFiller(text, language)) : [];
  const threshold = levels ? quietLevel(levels, spoken) : 0;
  return (clipId: string, cuts: readonly CutSpan[], filler: SourceStretch, newId: () => string) => {
    const wide = widenCutToQuiet(filler, words, levels, language, threshold);
    return (
      speechSafeDeletion(clipId, cuts, wide, words, newId) ??
      speechSafeDeletion(clipId, cuts, filler, words, newId)
    );
  };
}

/** Returns the commands in the order in which they must be sent. */
export function fillerDeletions(
  clip: Clip,
  transcript: Transcript,
  levels: Levels | null,
  newId: () => string,
): Deletion[] {
  const deletionOf = fillerDeletion(transcript, levels);
  const deletions: Deletion[] = [];
  let cuts: readonly CutSpan[] = cutSpans(clip);
  for (const { start, end } of fillerCuts(clip.segments, transcript.words, transcript.language)) {
    const deletion = deletionOf(clip.id, cuts, { from: start, to: end }, newId);
    if (!deletion) continue;
    deletions.push(deletion);
    cuts = simulateDeleteWordRange(cuts, deletion);
  }
  return deletions;
}
