// Warns when a change removes something that the user set in caption lines: a text, times, or that they are hidden.
// Lines are matched by the words that they consist of.

import { type EditNotice, editNotice } from '#editing/script/caption-inline.ts';
import { tidy } from '#editing/script/speech.ts';
import { hasWords, textOfWords } from '#shared/project/captions/caption-builder.ts';
import { handSpan } from '#shared/project/captions/hand-captions.ts';
import { wordPlaces } from '#shared/project/captions/word-fixes.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Caption, Clip, Project, Transcript } from '#shared/project/project-types.ts';

type WordLine = Caption & { wordStart: number; wordEnd: number };

/** A clip whose cuts have changed, with all its lines before and after. */
interface Change {
  next: Clip;
  before: { line: Caption; cutId: string }[];
  after: Caption[];
  afterById: Map<string, Caption>;
}

const isShown = ({ hidden, excluded }: Caption) => !hidden && !excluded;
const isSetByHand = ({ editedByUser, hand, hidden }: Caption) => editedByUser || hand || hidden;

function changesBetween(before: Project, after: Project): Change[] {
  const next = new Map(after.clips.map((clip) => [clip.id, clip]));
  return before.clips.flatMap((clip) => {
    const changed = next.get(clip.id);
    if (!changed || changed.segments === clip.segments) return [];
    // Clips whose lines were never edited are skipped, because a long clip has thousands of lines and this runs for
    // each move of a drag.
    if (!clip.segments.some((cut) => cut.captions.some(isSetByHand))) return [];
    const lines = changed.segments.flatMap((cut) => cut.captions);
    return {
      next: changed,
      before: clip.segments.flatMap((cut) => cut.captions.map((line) => ({ line, cutId: cut.id }))),
      after: lines,
      afterById: new Map(lines.map((line) => [line.captionId, line])),
    };
  });
}

/** Whether words only got new times, as opposed to a new transcript. */
function isAlignment(before: Transcript | undefined, after: Transcript | undefined): boolean {
  if (!after) return false;
  const { timing, timingVersion, precisionRanges, retimeRanges } = after;
  if (timing === 'aligned') {
    return !same(
      { timing, timingVersion, precisionRanges },
      {
        timing: before?.timing,
        timingVersion: before?.timingVersion,
        precisionRanges: before?.precisionRanges,
      },
    );
  }
  return !timing && retimeRanges !== undefined && !same(retimeRanges, before?.retimeRanges);
}

/** Runs after every change of the open project. */
export function editNoticeFor(before: Project, after: Project): EditNotice | null {
  if (before === after || before.id !== after.id) return null;
  const changes = changesBetween(before, after);
  if (changes.length === 0) return null;
  const isSameScript = before.transcript === after.transcript;
  const aligned = isAlignment(before.transcript, after.transcript);
  const count = (lostIn: (change: Change) => number) =>
    changes.reduce((sum, change) => sum + lostIn(change), 0);

  const placeOf =
    isSameScript || aligned || !before.transcript || !after.transcript
      ? (index: number) => index
      : wordPlaces(before.transcript, after.transcript);
  const reverted = count((change) => revertedLines(change, before, after, aligned, placeOf));
  if (reverted > 0) return editNotice(aligned ? 'retimed' : 'reverted', reverted, !aligned);
  const handLost = count(handLostLines);
  if (handLost > 0) {
    const byScript = aligned ? 'handLostRetimed' : 'handLostImported';
    return editNotice(isSameScript ? 'handLost' : byScript, handLost, !aligned);
  }
  const unhidden = count((change) => unhiddenLines(change, isSameScript, placeOf));
  return editNotice(aligned ? 'unhiddenRetimed' : 'unhidden', unhidden, !aligned);
}

type PlaceOf = (index: number) => number | null;

function hasOwnText(line: Caption, transcript: Transcript | undefined): line is WordLine {
  if (!line.editedByUser || !transcript || !hasWords(line)) return false;
  return tidy(line.text) !== textOfWords(transcript.words, { from: line.wordStart, to: line.wordEnd });
}

const hasSameWords = (line: WordLine, other: Caption | undefined, placeOf: PlaceOf) =>
  other !== undefined &&
  other.wordStart === placeOf(line.wordStart) &&
  other.wordEnd === placeOf(line.wordEnd);

function revertedLines(
  { before, after, afterById }: Change,
  earlier: Project,
  later: Project,
  aligned: boolean,
  placeOf: PlaceOf,
): number {
  const gone = before.flatMap(({ line }) => {
    const other = afterById.get(line.captionId);
    if (other === line || line.excluded || !hasOwnText(line, earlier.transcript)) return [];
    return hasSameWords(line, other, placeOf) ? [] : line;
  });
  if (gone.length === 0) return 0;
  const shown = new Set(after.filter(isShown).map((line) => tidy(line.text)));
  return gone.filter((line) => {
    if (shown.has(tidy(line.text))) return false;
    // Words that don't exist in the other transcript are matched by their times.
    const words = Array.from({ length: line.wordEnd - line.wordStart + 1 }, (_, step) => {
      const word = line.wordStart + step;
      return placeOf(word) ?? word;
    });
    const now = after.filter(
      (other) => hasWords(other) && words.some((word) => other.wordStart <= word && word <= other.wordEnd),
    );
    const goneFor = aligned && !afterById.has(line.captionId);
    return now.length > 0 && (goneFor || !now.some((other) => hasOwnText(other, later.transcript)));
  }).length;
}

function handLostLines({ next, before, afterById }: Change): number {
  return before.filter(({ line, cutId }) => {
    if (!line.hand || afterById.has(line.captionId)) return false;
    const cut = next.segments.find(({ id }) => id === cutId);
    return !cut || !handSpan(line.hand, cut, cut.captions);
  }).length;
}

function wordsOf(lines: readonly Caption[]): Set<number> {
  const words = new Set<number>();
  for (const line of lines.filter(hasWords))
    for (let word = line.wordStart; word <= line.wordEnd; word++) words.add(word);
  return words;
}

function unhiddenLines(
  { before, after, afterById }: Change,
  isSameScript: boolean,
  placeOf: PlaceOf,
): number {
  const changed = before.flatMap(({ line }) => {
    if (!line.hidden || line.excluded || !hasWords(line)) return [];
    const other = afterById.get(line.captionId);
    // A hidden line with the same words reappears only when the user wants it.
    return hasSameWords(line, other, placeOf) && (other?.hidden || isSameScript) ? [] : line;
  });
  if (changed.length === 0) return 0;
  const shownBefore = wordsOf(before.map(({ line }) => line).filter(isShown));
  const shownNow = wordsOf(after.filter(isShown));
  const hiddenNow = wordsOf(after.filter((line) => !isShown(line)));
  return changed.filter((line) =>
    [...wordsOf([line])].some((word) => {
      const now = placeOf(word);
      return !shownBefore.has(word) && now !== null && shownNow.has(now) && !hiddenNow.has(now);
    }),
  ).length;
}
