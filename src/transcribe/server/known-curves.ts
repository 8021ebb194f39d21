import { clamp } from '#shared/numbers.ts';
import { listOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { type AnswerCache, answerKey, createAnswerCache } from './answer-cache.ts';
import { type HeardChunk, heardChunks } from './heard-places.ts';
import { LEVEL_FLOOR_DB, type LevelCurve } from './quiet-cut.ts';
import { createPartSearch } from './same-sound.ts';

/** Films are short, and there are more of them than of videos that were transcribed. */
const MOST_KEPT = { curves: 50, 'film-curves': 200, 'song-curves': 100 };
/** Levels are stored in half decibels above the floor, one in each byte. */
const STEPS_PER_DB = 2;

/** Whole sounds are the same if they begin and end within so many milliseconds of each other. */
const SAME_WITHIN = { start: 50, length: 500 };

/** At its edges, the loudness of a part depends on the program that has cut it out. */
const EDGE_MS = 100;

/** A pause is so much quieter than the loudest moment after it, and lasts at least so many windows. */
const PAUSE = { quieterDb: 20, windows: 5 };

const cleanIds = listOf(text(1));
const cleanCurve = recordOf({ levels: text(1) }, { required: ['levels'] });
const msOf = (windows: ArrayLike<number>, step: number) => Math.round(windows.length * step * 1000);

/** Returns the levels of a curve as they are stored. */
export function levelsText({ db }: LevelCurve): string {
  const bytes = Uint8Array.from(db, (level) => clamp((level - LEVEL_FLOOR_DB) * STEPS_PER_DB, 0, 255));
  return Buffer.from(bytes).toString('base64');
}

function curveFrom(levels: Buffer, step: number): LevelCurve {
  const db = new Float32Array(levels.length);
  for (let at = 0; at < db.length; at += 1) db[at] = levels[at]! / STEPS_PER_DB + LEVEL_FLOOR_DB;
  return { step, db };
}

/** Whether a chunk of this sound begins in a pause. */
function followsPause({ db, step }: LevelCurve, { from, to }: HeardChunk): boolean {
  const [begin, end] = [from, to].map((ms) => Math.round(ms / 1000 / step)) as [number, number];
  const before = db.subarray(Math.max(0, begin - PAUSE.windows), begin);
  return Math.max(...before) <= Math.max(...db.subarray(begin, end)) - PAUSE.quieterDb;
}

/**
 * Remembers the loudness of sounds whose words are known. A copy that another program has made has other data, and is
 * recognised by this.
 */
export function createKnownCurves(cache: AnswerCache, kind: keyof typeof MOST_KEPT) {
  const listKey = answerKey([kind], '');
  const keyOf = (soundId: string) => answerKey(['curve'], soundId);
  const readIds = async () => cleanIds(await cache.read(listKey)) ?? [];

  const readLevels = async (soundId: string) =>
    Buffer.from(cleanCurve(await cache.read(keyOf(soundId)))?.levels ?? '', 'base64');

  return {
    async note(soundId: string, curve: LevelCurve): Promise<void> {
      const ids = await readIds();
      if (ids[0] === soundId) return;
      await cache.write(keyOf(soundId), { levels: levelsText(curve) });
      await cache.write(listKey, [soundId, ...ids.filter((id) => id !== soundId)].slice(0, MOST_KEPT[kind]));
    },

    /** Returns the ids of the sounds that are the same as this one from beginning to end. */
    async findSame(curve: LevelCurve): Promise<string[]> {
      const { db, step } = curve;
      const search = createPartSearch(curve);
      const same: string[] = [];
      for (const soundId of await readIds()) {
        const levels = await readLevels(soundId);
        const [knownMs, ms] = [msOf(levels, step), msOf(db, step)];
        if (Math.abs(knownMs - ms) > SAME_WITHIN.length) continue;
        const whole = { from: 0, to: Math.min(knownMs, ms) };
        const [found] = await search(curveFrom(levels, step), [whole], 'same place');
        if (found && Math.abs(found.laterMs) <= SAME_WITHIN.start) same.push(soundId);
      }
      return same;
    },

    /** Returns another known sound that contains all of this one, and the millisecond at which it begins there. */
    async findAround(
      curve: LevelCurve,
      ownId?: string,
    ): Promise<{ wholeId: string; startMs: number } | null> {
      const ms = msOf(curve.db, curve.step);
      const inner = { from: EDGE_MS, to: ms - EDGE_MS };
      for (const wholeId of await readIds()) {
        const levels = await readLevels(wholeId);
        if (wholeId === ownId || msOf(levels, curve.step) < ms) continue;
        const [found] = await createPartSearch(curveFrom(levels, curve.step))(curve, [inner]);
        if (found) return { wholeId, startMs: Math.max(0, found.laterMs) };
      }
      return null;
    },

    /**
     * Returns the chunks of known sounds that this one contains, with their places in it. Those of the sound with most of
     * them come first, since each was divided in its own way.
     */
    async findChunks(
      curve: LevelCurve,
      endMs: number,
      chunksOf: (soundId: string) => Promise<readonly HeardChunk[]>,
    ): Promise<HeardChunk[]> {
      const search = createPartSearch(curve);
      const found: HeardChunk[][] = [];
      for (const soundId of await readIds()) {
        const heard = await chunksOf(soundId);
        if (heard.length === 0) continue;
        const levels = await readLevels(soundId);
        const longerMs = msOf(curve.db, curve.step) - msOf(levels, curve.step);
        const parts = await search(curveFrom(levels, curve.step), heard);
        const chunks = parts
          .filter(({ part, laterMs }) => !part.isLast || Math.abs(laterMs - longerMs) <= SAME_WITHIN.length)
          .map(({ part, laterMs }) => {
            // A sound that was compressed anew often begins some milliseconds later.
            const shift = Math.abs(laterMs) <= SAME_WITHIN.start ? 0 : laterMs;
            return { ...part, from: part.from + shift, to: part.to + shift, isFirst: part.from === 0 };
          });
        found.push(
          chunks
            // A known sound may begin inside a word, of which the rest is only heard here.
            .filter((chunk) => !chunk.isFirst || chunk.from <= 0 || followsPause(curve, chunk))
            .map(({ isFirst: _, ...chunk }) => (chunk.isLast ? { ...chunk, to: endMs } : chunk)),
        );
      }
      return found.sort((one, other) => other.length - one.length).flat();
    },
  };
}

interface ChunkSearch {
  cacheDir: string;
  /** The loudness of the sound in which known chunks are looked for. */
  levels: string;
  step: number;
  endMs: number;
  asked: readonly unknown[];
}

/** Takes seconds for a long sound, so it runs in a process of its own. */
export async function findHeardParts({ cacheDir, levels, step, endMs, asked }: ChunkSearch) {
  const cache = createAnswerCache(cacheDir);
  const curve = curveFrom(Buffer.from(levels, 'base64'), step);
  const chunksOf = (soundId: string) => heardChunks(cache, soundId, asked);
  const curves = createKnownCurves(cache, 'curves');
  return { around: await curves.findAround(curve), chunks: await curves.findChunks(curve, endMs, chunksOf) };
}
