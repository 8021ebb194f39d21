/*
 * Builds transcripts for tests in which a word's start in seconds equals its index, counted on
 * across all texts. From 'a b' and 'c', the second sentence holds word 2 and runs from 2 to 2.5.
 */
import type { Transcript } from '../project-types.ts';

/** One word a second, half a second long; a sentence for each text. */
export function transcriptOf(...texts: string[]): Transcript {
  const transcript: Transcript = { language: 'ko', words: [], sentences: [] };
  for (const [index, text] of texts.entries()) {
    const wordStart = transcript.words.length;
    for (const word of text.split(' ')) {
      const place = transcript.words.length;
      transcript.words.push({ index: place, text: word, start: place, end: place + 0.5, p: 1 });
    }
    const wordEnd = transcript.words.length - 1;
    transcript.sentences.push({ index, text, start: wordStart, end: wordEnd + 0.5, wordStart, wordEnd });
  }
  return transcript;
}
