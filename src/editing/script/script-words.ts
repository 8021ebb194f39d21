// Cuts words out of a clip by its script, and restores them.

import type { SourceSeconds } from '#shared/clocks.ts';
import { wordsBetween } from '#shared/project/captions/caption-builder.ts';
import { type CutSpan, cutSpans } from '#shared/project/cuts/cut-times.ts';
import { joinSegmentTracks } from '#shared/project/cuts/face-rows.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  type Clip,
  MIN_SEGMENT_SECONDS,
  roundSeconds,
  type Segment,
  type TranscriptWord,
  type WordRange,
} from '#shared/project/project-types.ts';
import { addCutCommands } from '../cuts/cut-places.ts';
import { cutLookDiffers } from '../cuts/trim-drag.ts';
import { deletionOf, type ScriptGap, simulateDeleteWordRange } from './script-cuts.ts';

/** The words of one cut that should be removed. */
export interface PickedWords {
  cut: Segment;
  words: WordRange;
}

interface WordCut {
  /** Must be sent in this order. */
  commands: EditCommand[];
  /**
   * Number of words that are removed although the user didn't pick them, because the rest beside them is too short for
   * a cut.
   */
  also: number;
  /** True when nothing of the clip would be left. */
  isAll: boolean;
}

/** Returns the stretch that some words take up. The pause before them stays, and the one after them is removed. */
function stretchOf({ cut, words: { from, to } }: PickedWords, words: readonly TranscriptWord[]) {
  const heard = wordsBetween(words, cut.sourceStart, cut.sourceEnd) ?? { from, to };
  return {
    from: from <= heard.from ? cut.sourceStart : words[from]!.start,
    to: to >= heard.to ? cut.sourceEnd : words[to + 1]!.start,
  };
}

/**
 * Makes room for a word that is shorter than the shortest allowed cut, by extending the cut into the silence beside it.
 * Without such silence the word can't stay.
 */
function roomFor(
  cut: Segment,
  { from, to }: { from: SourceSeconds; to: SourceSeconds },
  words: readonly TranscriptWord[],
): Segment {
  const heard = wordsBetween(words, cut.sourceStart, cut.sourceEnd);
  if (!heard) return cut;
  const missing = (length: number) => (length > 0 ? Math.max(0, MIN_SEGMENT_SECONDS - length) : 0);
  const ahead = roundSeconds(missing(from - cut.sourceStart));
  const behind = roundSeconds(missing(cut.sourceEnd - to));
  const silentFrom = words[heard.from - 1]?.end ?? 0;
  const silentTo = words[heard.to + 1]?.start ?? cut.sourceEnd;
  return {
    ...cut,
    sourceStart:
      cut.sourceStart - ahead >= silentFrom ? roundSeconds(cut.sourceStart - ahead) : cut.sourceStart,
    sourceEnd: cut.sourceEnd + behind <= silentTo ? roundSeconds(cut.sourceEnd + behind) : cut.sourceEnd,
  };
}

export function cutWords(
  clip: Clip,
  words: readonly TranscriptWord[],
  picked: readonly PickedWords[],
  newId: () => string,
): WordCut {
  const commands: EditCommand[] = [];
  let spans: readonly CutSpan[] = cutSpans(clip);
  let also = 0;
  for (const each of picked) {
    const stretch = stretchOf(each, words);
    const cut = roomFor(each.cut, stretch, words);
    const { id: segmentId, sourceStart, sourceEnd } = cut;
    if (sourceStart !== each.cut.sourceStart || sourceEnd !== each.cut.sourceEnd)
      commands.push({ type: 'trim-segment', clipId: clip.id, segmentId, sourceStart, sourceEnd });
    const deletion = deletionOf(clip.id, cut, stretch, newId);
    if (!deletion) continue;
    commands.push(deletion);
    const parts = simulateDeleteWordRange([cut], deletion);
    spans = spans.flatMap((span) => (span.id === cut.id ? parts : span));
    const heard = (part: Pick<Segment, 'sourceStart' | 'sourceEnd'>) => {
      const range = wordsBetween(words, part.sourceStart, part.sourceEnd);
      return range ? range.to - range.from + 1 : 0;
    };
    const left = parts.reduce((sum, part) => sum + heard(part), 0);
    also += heard(each.cut) - (each.words.to - each.words.from + 1) - left;
  }
  return { commands, also, isAll: spans.length === 0 };
}

// ── Restoring words ───────────────────────────────────────────────────────────────────────────────────────

/** Seconds. Words this close to a cut extend it. Words farther away become a cut of their own. */
const NEAR_SECONDS = 1;
/** Seconds of silence before and after the words of a new cut. */
const BREATH_SECONDS = 0.15;

/**
 * A cut may only be merged into another when its start and its captions carry no changes by the user, which would be
 * lost.
 */
const isPlain = ({ captions, transitionIn }: Segment) =>
  !transitionIn &&
  captions.every(({ editedByUser, hidden, hand, cues, translation }) => {
    return !editedByUser && !hidden && !hand && !cues && !translation;
  });

/** Restores words that the clip left out, at the place where they were said. */
export function bringBack(
  clip: Clip,
  words: readonly TranscriptWord[],
  { before, after, from, to, words: all }: ScriptGap,
  range: WordRange,
  newId: () => string,
): EditCommand[] {
  const clipId = clip.id;
  const first = words[range.from]!;
  const last = words[range.to]!;
  const joinsBefore = before && range.from === all.from && first.start - from <= NEAR_SECONDS;
  const joinsAfter = after && range.to === all.to && to - last.end <= NEAR_SECONDS;
  const start = Math.max(from, words[range.from - 1]?.end ?? 0, first.start - BREATH_SECONDS);
  const end = Math.min(to, words[range.to + 1]?.start ?? Number.POSITIVE_INFINITY, last.end + BREATH_SECONDS);

  const trim = (cut: Segment, sourceStart: SourceSeconds, sourceEnd: SourceSeconds): EditCommand => ({
    type: 'trim-segment',
    clipId,
    segmentId: cut.id,
    sourceStart: roundSeconds(sourceStart),
    sourceEnd: roundSeconds(sourceEnd),
  });
  if (joinsBefore && joinsAfter) {
    const isNext = clip.segments.indexOf(after) === clip.segments.indexOf(before) + 1;
    if (!isNext || cutLookDiffers(before, after) || !isPlain(after))
      return [trim(before, before.sourceStart, to)];
    const tracks = before.faceAngle === after.faceAngle ? joinSegmentTracks(before, after) : {};
    const range: [SourceSeconds, SourceSeconds] = [before.sourceStart, after.sourceEnd];
    const joined = [{ type: 'remove-segment', clipId, segmentId: after.id } as const, trim(before, ...range)];
    if (!tracks.faceTrack && !tracks.faceTrackPeople) return joined;
    // The face tracking data is joined too. Otherwise the crop would follow no face in the added part.
    const { id: segmentId, faceAngle } = before;
    return [...joined, { type: 'set-segment-track', clipId, segmentId, ...tracks, faceAngle, range }];
  }
  if (joinsBefore) return [trim(before, before.sourceStart, end)];
  if (joinsAfter) return [trim(after, start, after.sourceEnd)];

  const length = Math.max(end - start, MIN_SEGMENT_SECONDS);
  const span = {
    start: roundSeconds(Math.min(start, to - length)),
    end: roundSeconds(Math.min(start + length, to)),
  };
  if (before) return addCutCommands(clip, span, { kind: 'after', segmentId: before.id }, newId);
  const added = addCutCommands(clip, span, { kind: 'end' }, newId);
  const segmentId = added[0]?.type === 'add-segment' && added[0].segmentId;
  if (!after || !segmentId) return added;
  return [...added, { type: 'move-segment', clipId, segmentId, toIndex: clip.segments.indexOf(after) }];
}
