/** The voices that were ordered and haven't arrived. They are known to the next page, too. */
import type { AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { allSaved } from '#ui/editor/project/activity.ts';
import { readAnswers } from '#ui/kit/state/kept-answers.ts';
import { writeKept } from '#ui/kit/state/page-storage.ts';
import type { LineWish } from './speak-line.ts';

interface Ordered {
  user: string;
  request: AiVoiceRequest;
}

/** A voice that is laid into its clip as soon as it arrives. */
export interface OrderedVoice extends Ordered {
  projectId: string;
  clipId: string;
  /** What the clip played (`chosenCuts`) when a voice was ordered that replaces the source's sound. */
  parts?: unknown;
  /** The narration that the clip had before. */
  narration?: string;
  /** Of a text that is read aloud. Other voices replace the source's sound. */
  wish?: LineWish;
  /** The user has asked for another voice since, so this one waits among the earlier ones. */
  isOutdated?: true;
  /** How many lines at the clip's end a dub leaves out. */
  leftOut?: number;
}

const KEY = 'ordered-voices';
let ordered = readAnswers<Ordered | OrderedVoice | undefined>(KEY);

export const orderedVoices = () => ordered;

export function setOrderedVoice(key: string, voice?: Ordered | OrderedVoice): void {
  ordered = { ...ordered, [key]: voice };
  writeKept(KEY, ordered);
}

/** Forgets a voice that has come. Until its project is on the disk, a power cut would take it out of the clip again. */
export async function forgetOnceSaved(key: string): Promise<void> {
  await allSaved();
  setOrderedVoice(key);
}
