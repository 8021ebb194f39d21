// Searches the spoken text. Spaces are ignored, and an incompletely typed syllable also matches.

import { jamo } from '#editing/script/hangul.ts';
import type { TranscriptSentence } from '#shared/project/project-types.ts';

const forms = new Map<string, string>();
const MOST_FORMS = 50_000;

/** Converts a text for comparison. The results are cached, because each key press searches thousands of lines. */
export function findable(text: string): string {
  const known = forms.get(text);
  if (known !== undefined) return known;
  const form = jamo(text.normalize('NFC').toLowerCase().replace(/\s+/g, ''));
  if (forms.size >= MOST_FORMS) forms.clear();
  forms.set(text, form);
  return form;
}

export function findSentences(sentences: readonly TranscriptSentence[], query: string): Set<number> {
  const wanted = findable(query);
  if (!wanted) return new Set();
  return new Set(sentences.flatMap(({ text }, place) => (findable(text).includes(wanted) ? place : [])));
}

/** Returns the indexes of consecutive words that contain a text. */
export function findWords(texts: readonly string[], query: string): Set<number> {
  const wanted = findable(query);
  const hits = new Set<number>();
  if (!wanted) return hits;
  const parts = texts.map(findable);
  const whole = parts.join('');
  for (let at = whole.indexOf(wanted); at >= 0; at = whole.indexOf(wanted, at + 1)) {
    let begin = 0;
    for (const [place, { length }] of parts.entries()) {
      if (begin < at + wanted.length && begin + length > at) hits.add(place);
      begin += length;
    }
  }
  return hits;
}
