// Passes the user's dictionary to the transcription, so that words come out in their correct spelling.
import { listOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { asRecord } from '#shared/record.ts';

export interface DictionaryPair {
  from: string;
  to: string;
}

const pairs = listOf(recordOf<DictionaryPair>({ from: text(1), to: text(1) }, { required: ['from', 'to'] }));

/** Reads the dictionary's entries from the core's answer. Returns none when the dictionary is off or invalid. */
export function readDictionary(answer: unknown): DictionaryPair[] {
  return pairs(asRecord(answer)?.entries) ?? [];
}

export const dictionaryPrompt = (entries: readonly DictionaryPair[]): string =>
  [...new Set(entries.map(({ to }) => to))].join(', ');
