// What the user's dictionary tells a transcription: the words as they should be written.
import { listOf, recordOf, text } from '#shared/project/fields.ts';
import { asRecord } from '#shared/record.ts';

export interface DictionaryPair {
  from: string;
  to: string;
}

const pairs = listOf(recordOf<DictionaryPair>({ from: text(1), to: text(1) }, { required: ['from', 'to'] }));

/** The entries of the core's answer; none when the dictionary is off or can't be read. */
export function readDictionary(answer: unknown): DictionaryPair[] {
  return pairs(asRecord(answer)?.entries) ?? [];
}

export const dictionaryPrompt = (entries: readonly DictionaryPair[]): string =>
  [...new Set(entries.map(({ to }) => to))].join(', ');
