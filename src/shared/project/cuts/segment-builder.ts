import type { SourceSeconds } from '../../clocks.ts';
import { buildCaptions, captionsUpToEnd, type LineOptions } from '../captions/caption-builder.ts';
import { cutKept, roundSeconds, type Segment, type Transcript } from '../project-types.ts';
import { cutSegmentTracks } from './face-rows.ts';

export interface WantedCut {
  id: string;
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  boundaryEditedByUser: boolean;
}

/**
 * Makes a cut with its captions for a range of the source. It copies the look of an earlier cut; a cold open or a
 * transition is kept only when it is the same cut with a new range. `sameWords` tells that the earlier captions came
 * from the same transcript.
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
  // The film leaves out repeated scenes, so a part of a teaser needs the mark `repeat` to stay.
  const own = earlier.id === cut.id ? earlier : teaser ? { ...look, teaser, repeat: true as const } : look;
  return { ...own, ...cutSegmentTracks(earlier, cut.sourceStart, cut.sourceEnd), ...cut, captions };
}

/** The two parts of a cut that remain when a stretch inside it is removed. A part that would be too short is null. */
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
