import type { SourceSeconds } from '../clocks.ts';
import { buildCaptions, captionsUpToEnd, type LineOptions } from './caption-builder.ts';
import { cutSegmentTracks } from './face-rows.ts';
import { cutKept, roundSeconds, type Segment, type Transcript } from './project-types.ts';

export interface WantedCut {
  id: string;
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  boundaryEditedByUser: boolean;
}

/**
 * A cut for a range of the source, with its captions. It takes its look from an earlier cut; what belongs to one
 * cut alone (being the cold open, how it comes in) only when it is that very cut with another range. `sameWords`: the
 * earlier captions were built from this very transcript.
 */
export function buildSegment(
  transcript: Transcript | undefined,
  wanted: WantedCut,
  earlier?: Segment,
  { sameWords = false, ...lines }: LineOptions & { sameWords?: boolean } = {},
): Segment {
  const cut = {
    ...wanted,
    sourceStart: roundSeconds(wanted.sourceStart),
    sourceEnd: roundSeconds(wanted.sourceEnd),
  };
  if (!earlier) return { ...cut, captions: buildCaptions(transcript, cut) };
  const isHead =
    sameWords &&
    earlier.id === cut.id &&
    earlier.sourceStart === cut.sourceStart &&
    earlier.sourceEnd >= cut.sourceEnd;
  const captions = (isHead ? captionsUpToEnd : buildCaptions)(transcript, cut, earlier.captions, lines);
  const { coldOpen, teaser, transitionIn, transitionLength, transitionSound, ...look } = earlier;
  // Without the mark, the film would take a part of a teaser for a double of the scene that it shows, and drop that.
  const own = earlier.id === cut.id ? earlier : teaser ? { ...look, teaser, repeat: true as const } : look;
  return { ...own, ...cutSegmentTracks(earlier, cut.sourceStart, cut.sourceEnd), ...cut, captions };
}

/** The two parts of a cut around a stretch that goes; a part that is too short to stay is null. */
export function partsAround(
  cut: Pick<Segment, 'sourceStart' | 'sourceEnd'>,
  from: SourceSeconds,
  to: SourceSeconds,
): { head: [SourceSeconds, SourceSeconds] | null; tail: [SourceSeconds, SourceSeconds] | null } {
  return {
    head: cutKept(cut.sourceStart, from) ? [cut.sourceStart, from] : null,
    tail: cutKept(to, cut.sourceEnd) ? [to, cut.sourceEnd] : null,
  };
}
