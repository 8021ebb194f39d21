import { integer, listOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';

interface SoundNote {
  /** The milliseconds at which the sound was divided. */
  cuts: number[];
  /** The user's terms with which it was transcribed, the latest first. */
  heardWith: string[];
}

const cleanNote = recordOf<SoundNote>(
  { cuts: listOf(integer(1)), heardWith: listOf(text()) },
  { required: ['cuts', 'heardWith'] },
);

/**
 * Remembers how a sound was transcribed, so that the next transcription finds the answers that are paid for, whatever
 * terms the user has by now. Without an id, the sound can't be recognised, and nothing is remembered. `otherIds` are those
 * of sounds whose answers are good for this one as well.
 */
export async function openSoundNote(
  cache: AnswerCache,
  soundId: string | null,
  otherIds: readonly string[],
  asked: readonly unknown[],
  terms: string,
) {
  const keyOf = (id: string) => answerKey(['note', ...asked], id);
  const read = async (id: string) => cleanNote(await cache.read(keyOf(id)));
  const own = soundId === null ? null : await read(soundId);
  const notes = [own, ...(await Promise.all(otherIds.map(read)))];
  const earlier = notes.flatMap((note) => note?.heardWith ?? []);
  const heardWith: [string, ...string[]] = [terms, ...new Set(earlier.filter((each) => each !== terms))];

  return {
    cuts: own?.cuts ?? [],
    /** The terms whose answers are good for this transcription, beginning with its own. */
    terms: heardWith,

    async write(cuts: number[]): Promise<void> {
      if (soundId !== null) await cache.write(keyOf(soundId), { cuts, heardWith });
    },
  };
}
