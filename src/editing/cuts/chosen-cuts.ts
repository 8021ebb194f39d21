import { wordsBetween } from '#shared/project/captions/caption-builder.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import { type Clip, clipSpeed, type Project } from '#shared/project/project-types.ts';

/**
 * Describes what the user has chosen to play. Whatever was made for a clip fits it as long as this is the same. Exact
 * word times move the edges of cuts that the user hasn't dragged, so these cuts are described by their words.
 */
export function chosenCuts({ transcript }: Pick<Project, 'transcript'>, clip: Clip) {
  const spans = cutSpans(clip);
  const cuts = clip.segments.map(({ sourceStart, sourceEnd, boundaryEditedByUser, captions }, place) => ({
    plays: (!boundaryEditedByUser &&
      transcript &&
      wordsBetween(transcript.words, sourceStart, sourceEnd)) || [sourceStart, sourceEnd],
    rate: spans[place]!.rate,
    without: captions.flatMap(({ excluded, wordStart, wordEnd, hand }) =>
      excluded ? { wordStart, wordEnd, hand } : [],
    ),
  }));
  return { cuts, speed: clipSpeed(clip), pauses: clip.design.silenceTrimMode };
}
