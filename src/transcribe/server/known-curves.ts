import { clamp } from '#shared/numbers.ts';
import { listOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';
import type { HeardChunk } from './heard-places.ts';
import { LEVEL_FLOOR_DB, type LevelCurve } from './quiet-cut.ts';
import { createPartSearch } from './same-sound.ts';

/** Films are short, and there are more of them than of videos that were transcribed. */
const MOST_KEPT = { curves: 50, 'film-curves': 200, 'song-curves': 100 };
/** Levels are stored in half decibels above the floor, one in each byte. */
const STEPS_PER_DB = 2;

/** Whole sounds are the same if they begin and end within so many milliseconds of each other. */
const SAME_WITHIN = { start: 50, length: 500 };

/** A pause is so much quieter than the loudest moment after it, and lasts at least so many windows. */
const PAUSE = { quieterDb: 20, windows: 5 };

const cleanIds = listOf(text(1));
const cleanCurve = recordOf({ levels: text(1) }, { required: ['levels'] });
const msOf = ({ db, step }: LevelCurve) => Math.round(db.length * step * 1000);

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

  async function read(soundId: string, step: number): Promise<LevelCurve | null> {
    const levels = cleanCurve(await cache.read(keyOf(soundId)))?.levels;
    if (!levels) return null;
    const bytes = Buffer.from(levels, 'base64');
    return { step, db: Float32Array.from(bytes, (level) => level / STEPS_PER_DB + LEVEL_FLOOR_DB) };
  }

  return {
    async note(soundId: string, { db }: LevelCurve): Promise<void> {
      const ids = await readIds();
      if (ids[0] === soundId) return;
      const bytes = Uint8Array.from(db, (level) => clamp((level - LEVEL_FLOOR_DB) * STEPS_PER_DB, 0, 255));
      await cache.write(keyOf(soundId), { levels: Buffer.from(bytes).toString('base64') });
      await cache.write(listKey, [soundId, ...ids.filter((id) => id !== soundId)].slice(0, MOST_KEPT[kind]));
    },

    /** Returns the ids of the sounds that are the same as this one from beginning to end. */
    async findSame(curve: LevelCurve): Promise<string[]> {
      const search = createPartSearch(curve);
      const same: string[] = [];
      for (const soundId of await readIds()) {
        const known = await read(soundId, curve.step);
        if (!known || Math.abs(msOf(known) - msOf(curve)) > SAME_WITHIN.length) continue;
        const whole = { from: 0, to: Math.min(msOf(known), msOf(curve)) };
        const [found] = await search(known, [whole], 'same place');
        if (found && Math.abs(found.laterMs) <= SAME_WITHIN.start) same.push(soundId);
      }
      return same;
    },

    /** Returns the chunks of known sounds that this one contains, with their places in it. The longest come first. */
    async findChunks(
      curve: LevelCurve,
      chunksOf: (soundId: string) => Promise<readonly HeardChunk[]>,
    ): Promise<HeardChunk[]> {
      const search = createPartSearch(curve);
      const chunks: HeardChunk[] = [];
      for (const soundId of await readIds()) {
        const heard = await chunksOf(soundId);
        const known = heard.length > 0 && (await read(soundId, curve.step));
        if (!known) continue;
        for (const { part, laterMs } of await search(known, heard)) {
          // A sound that was compressed anew often begins some milliseconds later.
          const shift = Math.abs(laterMs) <= SAME_WITHIN.start ? 0 : laterMs;
          const chunk = { ...part, from: part.from + shift, to: part.to + shift };
          // A known sound may begin inside a word, of which the rest is only heard here.
          if (part.from > 0 || chunk.from <= 0 || followsPause(curve, chunk)) chunks.push(chunk);
        }
      }
      return chunks.sort((one, other) => other.to - other.from - (one.to - one.from));
    },
  };
}
