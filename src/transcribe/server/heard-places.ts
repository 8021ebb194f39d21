import { integer, listOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';
import type { ChunkSpan } from './chunk-plan.ts';

/** A sound, or a part of one, that was transcribed. */
interface HeardPlace {
  /** The id with which its answers are stored. */
  soundId: string;
  /** Where its chunks begin and end in the whole sound, in milliseconds. */
  bounds: number[];
}

const MOST_KEPT = 20;
const cleanPlaces = listOf(
  recordOf<HeardPlace>(
    { soundId: text(), bounds: listOf(integer(0)) },
    { required: ['soundId', 'bounds'], strict: 'all' },
  ),
  MOST_KEPT,
);

const overlap = ({ bounds: one }: HeardPlace, { bounds: other }: HeardPlace) =>
  one[0]! < other.at(-1)! && other[0]! < one.at(-1)!;

interface SoundPlace {
  soundId: string;
  /** Identifies the whole sound. */
  wholeId: string;
  /** Where this sound begins in the whole one, in milliseconds. */
  startMs: number;
}

/**
 * Remembers which parts of a sound were transcribed, so that the minutes that were paid for with a part are found again
 * for the whole, and the other way round.
 */
export async function openHeardPlaces(
  cache: AnswerCache,
  place: SoundPlace | null,
  asked: readonly unknown[],
) {
  if (!place) return { cuts: [], placesOf: () => [], note: async () => {} };
  const { soundId, wholeId, startMs } = place;
  const key = answerKey(['places', ...asked], wholeId);
  const others = (cleanPlaces(await cache.read(key)) ?? []).filter((other) => other.soundId !== soundId);
  // Where two of them overlap, the later one counts, since each has been divided in its own way.
  const apart = others.filter((other, at) => !others.slice(0, at).some((later) => overlap(later, other)));
  const bounds = apart.flatMap((other) => other.bounds).map((boundMs) => boundMs - startMs);
  const msInWhole = (seconds: number) => startMs + Math.round(seconds * 1000);

  return {
    /** The milliseconds of this sound at which it was divided for the others. */
    cuts: [...new Set(bounds)].filter((cutMs) => cutMs > 0).sort((one, other) => one - other),

    /** Where a chunk that begins at this second lies in the others: their ids, and its second there. */
    placesOf: (start: number): [soundId: string, start: number][] =>
      apart
        .filter((other) => other.bounds.includes(msInWhole(start)))
        .map((other) => [other.soundId, (msInWhole(start) - other.bounds[0]!) / 1000]),

    async note(plan: readonly ChunkSpan[]): Promise<void> {
      const ends = plan.map(({ start, duration }) => msInWhole(start + duration));
      const own = { soundId, bounds: [startMs, ...ends] };
      await cache.write(key, [own, ...others].slice(0, MOST_KEPT));
    },
  };
}
