import { anyNumber, integer, listOf, onlyTrue, recordOf, text } from '#shared/project/checks/fields.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';
import type { ChunkSpan } from './chunk-plan.ts';
import type { SoundName } from './sound-id.ts';

/** A sound, or a part of one, that was transcribed. */
interface HeardPlace {
  /** The id with which its answers are stored. */
  soundId: string;
  /**
   * Where its chunks begin and end in the whole sound, in milliseconds. In earlier versions, a part could begin before the
   * sound did, since that may start later than the picture.
   */
  bounds: number[];
}

/** A chunk that others can take over. `from` and `to` are milliseconds of the whole sound. */
export interface HeardChunk {
  soundId: string;
  /** Second at which it begins in the sound with this id. */
  start: number;
  from: number;
  to: number;
  /** The whole sound ends with it, maybe inside a word. So it is only good for others that end there as well. */
  isLast?: true;
  /** How long the last one was in the sound with this id. */
  seconds?: number;
}

/** Where a chunk was heard. */
export interface ChunkPlace {
  soundId: string;
  /** Second at which it begins there, and how long it is there. */
  start: number;
  duration: number;
  /** Whether that is another sound, in which only the loudness is the same. */
  isElsewhere: boolean;
}

const MOST_KEPT = 20;
/** A file can last this much longer than its copies, because its picture goes on after the sound. */
const LONGER_FILE_SEC = 2;
const cleanPlaces = listOf(
  recordOf<HeardPlace>(
    { soundId: text(), bounds: listOf(integer(Number.MIN_SAFE_INTEGER)) },
    { required: ['soundId', 'bounds'], strict: 'all' },
  ),
  MOST_KEPT,
);
const cleanChunks = listOf(
  recordOf<HeardChunk>(
    {
      ...{ soundId: text(), start: anyNumber, from: integer(0), to: integer(0) },
      ...{ isLast: onlyTrue, seconds: anyNumber },
    },
    { required: ['soundId', 'start', 'from', 'to'] },
  ),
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
/** Where two chunks overlap, the first one counts, since sounds may have been divided in different ways. */
const apart = (chunks: readonly HeardChunk[]) =>
  chunks.filter((chunk, at) => !chunks.slice(0, at).some((before) => overlap(before, chunk)));

/** Reads what is known of a whole sound. The latest comes first. */
async function readPlaces(cache: AnswerCache, wholeId: string, asked: readonly unknown[]) {
  const keys = {
    heard: answerKey(['places', ...asked], wholeId),
    found: answerKey(['found', ...asked], wholeId),
  };
  const heard = cleanPlaces(await cache.read(keys.heard)) ?? [];
  const found = cleanChunks(await cache.read(keys.found)) ?? [];
  return { keys, heard, found };
}

/** Returns the chunks of a whole sound that another one may contain. */
export async function heardChunks(cache: AnswerCache, wholeId: string, asked: readonly unknown[]) {
  const { heard, found } = await readPlaces(cache, wholeId, asked);
  const ends = heard
    .filter(({ soundId }) => soundId === wholeId)
    .map(({ soundId, bounds }): HeardChunk => {
      const [from, to] = bounds.slice(-2) as [number, number];
      return { soundId, start: from / 1000, from, to, isLast: true, seconds: (to - from) / 1000 };
    });
  return apart([...heard.flatMap(chunksOf), ...ends, ...found]);
}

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
      ...{ placesOf: () => [], noteFound: async () => {}, note: async () => {} },
    };
  const { soundId, wholeId, startMs } = place;
  const { keys, heard, found } = await readPlaces(cache, wholeId, asked);
  const others = heard.filter((other) => other.soundId !== soundId);
  const chunks = [...others.flatMap(chunksOf), ...found];
  const bounds = apart(chunks).flatMap(({ from, to }) => [from - startMs, to - startMs]);
  const own = soundId === wholeId ? heard.find((each) => each.soundId === soundId) : undefined;
  const msInWhole = (seconds: number) => startMs + Math.round(seconds * 1000);

  return {
    /** The ids of the others. */
    soundIds: [...new Set([...others, ...found].map((other) => other.soundId))],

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

    placesOf: ({ start, duration }: ChunkSpan): ChunkPlace[] =>
      chunks
        .filter(({ from, to }) => from === msInWhole(start) && to === msInWhole(start + duration))
        .map((chunk) => ({
          soundId: chunk.soundId,
          start: chunk.start,
          duration: chunk.seconds ?? duration,
          isElsewhere: found.includes(chunk),
        })),

    /** Notes chunks of other sounds that are part of this one, with their places in it. */
    noteFound: (more: readonly HeardChunk[]) =>
      cache.write(keys.found, [
        ...more.map((chunk) => ({ ...chunk, from: chunk.from + startMs, to: chunk.to + startMs })),
        ...found,
      ]),

    async note(plan: readonly ChunkSpan[]): Promise<void> {
      const ends = plan.map(({ start, duration }) => msInWhole(start + duration));
      const latest = { soundId, bounds: [startMs, ...ends] };
      await cache.write(keys.heard, [latest, ...others].slice(0, MOST_KEPT));
    },
  };
}
