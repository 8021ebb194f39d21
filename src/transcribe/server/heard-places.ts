import { integer, listOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';
import type { ChunkSpan } from './chunk-plan.ts';
import type { SoundName } from './sound-id.ts';

/** A sound, or a part of one, that was transcribed. */
interface HeardPlace {
  /** The id with which its answers are stored. */
  soundId: string;
  /** Where its chunks begin and end in the whole sound, in milliseconds. */
  bounds: number[];
}

/** A chunk that others can take over. `from` and `to` are milliseconds of the whole sound. */
interface HeardChunk {
  soundId: string;
  /** Second at which it begins in the sound with this id. */
  start: number;
  from: number;
  to: number;
}

const MOST_KEPT = 20;
/** A file can last this much longer than its sound, because its picture goes on. */
const LONGER_FILE_SEC = 2;
const cleanPlaces = listOf(
  recordOf<HeardPlace>(
    { soundId: text(), bounds: listOf(integer(0)) },
    { required: ['soundId', 'bounds'], strict: 'all' },
  ),
  MOST_KEPT,
);

/**
 * The chunks that begin and end in pauses. The edges of a part lie where the user has set them, maybe inside a word, so
 * the chunks there are only good for that part.
 */
function chunksOf({ soundId, bounds }: HeardPlace): HeardChunk[] {
  const first = bounds[0]!;
  const chunks = bounds
    .slice(1)
    .map((to, at) => ({ soundId, start: (bounds[at]! - first) / 1000, from: bounds[at]!, to }));
  return chunks.slice(first === 0 ? 0 : 1, -1);
}

const overlap = (one: HeardChunk, other: HeardChunk) => one.from < other.to && other.from < one.to;

/**
 * Remembers which parts of a sound were transcribed, so that the minutes that were paid for with a part are found again
 * for the whole, and the other way round.
 */
export async function openHeardPlaces(
  cache: AnswerCache,
  place: SoundName | null,
  asked: readonly unknown[],
) {
  if (!place)
    return {
      ...{ soundIds: [], cuts: [], secondsOf: (fileSeconds: number) => fileSeconds },
      ...{ placesOf: () => [], note: async () => {} },
    };
  const { soundId, wholeId, startMs } = place;
  const key = answerKey(['places', ...asked], wholeId);
  const heard = cleanPlaces(await cache.read(key)) ?? [];
  const others = heard.filter((other) => other.soundId !== soundId);
  const chunks = others.flatMap(chunksOf);
  // Where two of them overlap, the later one counts, since sounds may have been divided in different ways.
  const apart = chunks.filter((chunk, at) => !chunks.slice(0, at).some((later) => overlap(later, chunk)));
  const bounds = apart.flatMap(({ from, to }) => [from - startMs, to - startMs]);
  const own = soundId === wholeId ? heard.find((each) => each.soundId === soundId) : undefined;
  const msInWhole = (seconds: number) => startMs + Math.round(seconds * 1000);

  return {
    /** The ids of the others. */
    soundIds: others.map((other) => other.soundId),

    /** The milliseconds of this sound at which it was divided for the others. */
    cuts: [...new Set(bounds)].filter((cutMs) => cutMs > 0).sort((one, other) => one - other),

    /**
     * Returns how long the sound of a file is taken for. It is as long as when it was heard first, since the answer to its
     * last chunk is known by that. A part may have grown.
     */
    secondsOf(fileSeconds: number): number {
      const heardSeconds = (own?.bounds.at(-1) ?? Number.NaN) / 1000;
      return Math.abs(heardSeconds - fileSeconds) <= LONGER_FILE_SEC ? heardSeconds : fileSeconds;
    },

    /** Where this chunk was heard for the others: their ids, and the second at which it begins there. */
    placesOf: ({ start, duration }: ChunkSpan): [soundId: string, start: number][] =>
      chunks
        .filter(({ from, to }) => from === msInWhole(start) && to === msInWhole(start + duration))
        .map((chunk) => [chunk.soundId, chunk.start]),

    async note(plan: readonly ChunkSpan[]): Promise<void> {
      const ends = plan.map(({ start, duration }) => msInWhole(start + duration));
      const latest = { soundId, bounds: [startMs, ...ends] };
      await cache.write(key, [latest, ...others].slice(0, MOST_KEPT));
    },
  };
}
