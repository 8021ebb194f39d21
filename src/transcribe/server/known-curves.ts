import { clamp } from '#shared/numbers.ts';
import { listOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';
import { LEVEL_FLOOR_DB, type LevelCurve } from './quiet-cut.ts';
import { placeInSound } from './same-sound.ts';

const MOST_KEPT = 50;
/** Levels are stored in half decibels above the floor, one in each byte. */
const STEPS_PER_DB = 2;

/** A copy that is this much shorter or begins this much later, in seconds, still counts as the whole sound. */
const WHOLE_WITHIN = { shorter: 0.5, later: 0.05 };

const cleanIds = listOf(text(1), MOST_KEPT);
const cleanCurve = recordOf({ levels: text(1) }, { required: ['levels'] });

/**
 * Remembers the loudness of the sounds that were transcribed. A copy that another program has made has other data, and is
 * recognised by this.
 */
export function createKnownCurves(cache: AnswerCache) {
  const listKey = answerKey(['curves'], '');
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
      await cache.write(listKey, [soundId, ...ids.filter((id) => id !== soundId)].slice(0, MOST_KEPT));
    },

    /** Returns the sound that contains this one, and the second at which it begins there. */
    async find(curve: LevelCurve): Promise<{ soundId: string; second: number; isWhole: boolean } | null> {
      for (const soundId of await readIds()) {
        const known = await read(soundId, curve.step);
        const second = known && placeInSound(curve, known);
        if (second === null) continue;
        const lacking = (known!.db.length - curve.db.length) * curve.step;
        return { soundId, second, isWhole: second < WHOLE_WITHIN.later && lacking < WHOLE_WITHIN.shorter };
      }
      return null;
    },
  };
}
