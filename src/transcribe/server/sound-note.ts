import { integer, listOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { type AnswerCache, answerKey } from './answer-cache.ts';

interface SoundNote {
  /** The milliseconds at which the sound was divided. */
  cuts: number[];
  /** The user's terms with which transcriptions have begun since the last complete one. */
  begunWith: string[];
  /** The user's terms of complete transcriptions. */
  heardWith: string[];
}

const cleanNote = recordOf<SoundNote>(
  { cuts: listOf(integer(1)), begunWith: listOf(text()), heardWith: listOf(text()) },
  { required: ['cuts', 'begunWith', 'heardWith'] },
);

/**
 * Remembers how a sound was transcribed, so that the next transcription finds the answers that are paid for. One that
 * was broken off is continued whatever terms the user has by now. After a complete one, other terms are a new question.
 * Without an id, the sound can't be recognised, and nothing is remembered.
 */
export async function openSoundNote(
  cache: AnswerCache,
  soundId: string | null,
  asked: readonly unknown[],
  terms: string,
) {
  const key = soundId && answerKey(['note', ...asked], soundId);
  const known = key ? cleanNote(await cache.read(key)) : null;
  const { cuts, begunWith, heardWith } = known ?? { cuts: [], begunWith: [], heardWith: [] };
  const others = begunWith.filter((earlier) => earlier !== terms);
  const write = async (note: SoundNote) => void (key && (await cache.write(key, note)));

  return {
    cuts,
    /** The terms whose answers are good for this transcription, beginning with its own. */
    terms: [terms, ...others] as const,

    begin: (newCuts: number[]) =>
      write({ cuts: newCuts, begunWith: heardWith.includes(terms) ? others : [terms, ...others], heardWith }),

    end: (newCuts: number[]) =>
      write({ cuts: newCuts, begunWith: [], heardWith: [...new Set([terms, ...heardWith])] }),
  };
}
