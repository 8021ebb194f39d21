// Finds the places of a clip that suit a stock picture, each with a search term.
import type { JoinedSeconds } from '#shared/clocks.ts';
import { cutSpans, joinedLength, outputTimeAt } from '#shared/project/cuts/cut-times.ts';
import { isPictureOver } from '#shared/project/layers/layer-kinds.ts';
import { type Clip, roundSeconds } from '#shared/project/project-types.ts';
import { normalizeText } from '#shared/stock.ts';
import { termsOf } from '../script/search-terms.ts';

export interface BrollSpot {
  query: string;
  from: JoinedSeconds;
  to: JoinedSeconds;
}

const MAX_SPOTS = 6;
/** The speaker is seen for this long first, and again between two pictures. */
const SPEAKER_SECONDS = 2;
const SPOT_SECONDS = { least: 1, most: 3 };

/**
 * Returns search terms with their times: first those that the proposal named, then words from the speech that can be
 * pictured.
 */
function wishesOf(clip: Clip, language: string): { query: string; at: JoinedSeconds }[] {
  const spans = cutSpans(clip);
  const proposed = (clip.pick?.imageQueries ?? []).flatMap(({ q, at }) =>
    at !== undefined && spans.some((span) => span.sourceStart <= at && at < span.sourceEnd)
      ? { query: q, at: outputTimeAt(at, spans) }
      : [],
  );
  const said = clip.segments.flatMap(({ captions, sourceStart }) =>
    captions.flatMap(({ text, fromSeconds, excluded }) => {
      // Terms that are still Korean are skipped, since a stock library finds unrelated pictures for them.
      const term = termsOf(text, language).find(({ query }) => !/[가-힣]/.test(query));
      return term && !excluded
        ? { query: term.query, at: outputTimeAt(sourceStart + fromSeconds, spans) }
        : [];
    }),
  );
  return [...proposed, ...said];
}

/** Returns at most `room` places, in playing order. Skips places that a picture or a video covers already. */
export function brollSpots(clip: Clip, language: string, room: number): BrollSpot[] {
  const length = joinedLength(clip);
  const covered = (clip.design.layers ?? []).filter(isPictureOver);
  const spots: BrollSpot[] = [];
  for (const { query: wished, at } of wishesOf(clip, language)) {
    if (spots.length >= Math.min(room, MAX_SPOTS)) break;
    const query = normalizeText(wished);
    const [from, to] = [roundSeconds(at), roundSeconds(Math.min(at + SPOT_SECONDS.most, length))];
    const isNear = (other: Omit<BrollSpot, 'query'>) =>
      other.from < to + SPEAKER_SECONDS && from < other.to + SPEAKER_SECONDS;
    const fits =
      from >= SPEAKER_SECONDS && to - from >= SPOT_SECONDS.least && ![...covered, ...spots].some(isNear);
    if (query && fits && spots.every((spot) => spot.query !== query)) spots.push({ query, from, to });
  }
  return spots.sort((one, other) => one.from - other.from);
}
