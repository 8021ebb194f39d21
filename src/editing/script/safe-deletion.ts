import type { CutSpan } from '#shared/project/cuts/cut-times.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import { cutKept, type TranscriptWord } from '#shared/project/project-types.ts';
import { deletionOf, hasWordIn, type SourceStretch } from './script-cuts.ts';

const IN_CUT_SECONDS = 0.05;

/**
 * Returns the command that removes a stretch from its cut. Rests too short for a cut are removed as well, so the result
 * is null when that would cost a word or the clip's last cut.
 */
export function speechSafeDeletion(
  clipId: string,
  cuts: readonly CutSpan[],
  { from, to }: SourceStretch,
  words: readonly TranscriptWord[],
  newId: () => string,
): CommandOf<'delete-word-range'> | null {
  const cut = cuts.findLast(
    ({ sourceStart, sourceEnd }) => sourceStart - IN_CUT_SECONDS <= from && to <= sourceEnd + IN_CUT_SECONDS,
  );
  if (!cut) return null;
  const rests = [
    { from: cut.sourceStart, to: from },
    { from: to, to: cut.sourceEnd },
  ];
  const lost = rests.filter((rest) => !cutKept(rest.from, rest.to));
  if (lost.some((rest) => hasWordIn(words, rest)) || (lost.length === 2 && cuts.length === 1)) return null;
  return deletionOf(clipId, cut, { from, to }, newId);
}
