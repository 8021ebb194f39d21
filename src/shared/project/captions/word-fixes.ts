// Corrects misheard words. A correction changes the transcript, its sentences, and every caption line that contains the
// word, even when the user has rewritten the rest of the line.

import { placeOfWord } from '../../letters.ts';
import { particleAfter } from '../../particles.ts';
import { firstIndex } from '../../sorted.ts';
import type { Caption, Transcript, TranscriptWord } from '../project-types.ts';
import { hasWords, textOfWords } from './caption-builder.ts';

const occurrences = (text: string, word: string) => text.split(' ').filter((other) => other === word).length;

function replaceOccurrence(text: string, word: string, replacement: string, occurrence: number): string {
  let seen = 0;
  return text
    .split(' ')
    .map((other) => (other === word && seen++ === occurrence ? replacement : other))
    .join(' ');
}

/**
 * Corrects a word in a line that the user has rewritten. It replaces the same occurrence of the old word. `words` are
 * the transcript's words before the correction.
 */
function replayWordFix<Line extends Pick<Caption, 'text' | 'wordStart' | 'wordEnd' | 'cues'>>(
  caption: Line,
  words: readonly TranscriptWord[],
  index: number,
  from: string,
  to: string,
): Line {
  const { wordStart, wordEnd } = caption;
  if (wordStart === null || wordEnd === null || index < wordStart || index > wordEnd) return caption;
  const before = words.slice(wordStart, index).filter((word) => word.text === from).length;
  const text = replaceOccurrence(caption.text, from, to, before);
  if (text === caption.text) return caption;
  if (!caption.cues) return { ...caption, text };
  let left = before;
  const cues = caption.cues.map((cue) => {
    const fixed = left >= 0 ? replaceOccurrence(cue.text, from, to, left) : cue.text;
    left -= occurrences(cue.text, from);
    return fixed === cue.text ? cue : { ...cue, text: fixed };
  });
  return { ...caption, text, cues };
}

/** A line with the unchanged spoken text gets the corrected text. */
export function captionWithWord(
  caption: Caption,
  before: Transcript,
  after: Transcript,
  index: number,
): Caption {
  const fixed = replayWordFix(
    caption,
    before.words,
    index,
    before.words[index]!.text,
    after.words[index]!.text,
  );
  if (!hasWords(caption) || index < caption.wordStart || index > caption.wordEnd) return caption;
  const range = { from: caption.wordStart, to: caption.wordEnd };
  const followsWords = caption.text === textOfWords(before.words, range);
  const text = followsWords ? textOfWords(after.words, range) : fixed.text;
  if (text === caption.text) return fixed;
  // The translation belongs to the old text, so it is dropped.
  const { translation, ...rest } = fixed;
  return { ...rest, text };
}

/** Replaces the text of one word. Returns the same transcript when nothing changes. */
export function withWordText(transcript: Transcript, index: number, text: string): Transcript {
  const word = transcript.words[index];
  if (!word || word.text === text) return transcript;
  const words = transcript.words.with(index, { ...word, text });
  const place = firstIndex(transcript.sentences, (sentence) => sentence.wordEnd >= index);
  const sentence = transcript.sentences[place];
  if (!sentence || sentence.wordStart > index) return { ...transcript, words };
  const range = { from: sentence.wordStart, to: sentence.wordEnd };
  const fixed = sentence.corrected
    ? replayWordFix(sentence, transcript.words, index, word.text, text)
    : { ...sentence, text: textOfWords(words, range) };
  return { ...transcript, words, sentences: transcript.sentences.with(place, fixed) };
}

/** Korean words may have endings of up to two syllables, which stay when the word is corrected. */
const MAX_ENDING_CHARS = 2;

/** Applies the user's dictionary of corrections to all words of a transcript. */
export function applyWordSwaps(
  transcript: Transcript,
  swaps: readonly { from: string; to: string }[],
): Transcript {
  const usable = swaps.filter(({ from, to }) => from && to && from !== to);
  if (usable.length === 0) return transcript;
  /** Whether 한빛교회 or 한빛 교회 stands there already, where 한빛 is to become 한빛 교회. */
  const isRight = (text: string, place: number, from: string, to: string) => {
    const parts = to.split(/\s+/);
    const following = transcript.words.slice(place + 1, place + parts.length).map((word) => word.text);
    return to.startsWith(from) && [text, ...following].join('').startsWith(parts.join(''));
  };
  const corrected = (word: TranscriptWord, place: number) =>
    usable.reduce((text, { from, to }) => {
      if (isRight(text, place, from, to)) return text;
      const ending =
        placeOfWord(text, from) === 0 ? text.slice(from.length).replace(/[^\p{L}\p{N}]/gu, '') : null;
      // Endings are ignored for a word of one syllable, because too many other words begin with it.
      const longest = from.length > 1 ? MAX_ENDING_CHARS : 0;
      if (ending === null || ending.length > longest) return text;
      return to + text.slice(from.length).replace(ending, particleAfter(to, ending));
    }, word.text);
  const words = transcript.words.map((word, place) => {
    const text = corrected(word, place);
    return text === word.text ? word : { ...word, text };
  });
  const isFixed = (word: TranscriptWord) => word !== transcript.words[word.index];
  if (!words.some(isFixed)) return transcript;
  const sentences = transcript.sentences.map((sentence) => {
    const { wordStart: from, wordEnd: to } = sentence;
    const fixed = words.slice(from, to + 1).some(isFixed);
    return fixed ? { ...sentence, text: textOfWords(words, { from, to }) } : sentence;
  });
  return { ...transcript, words, sentences };
}

/**
 * Finds the words of one transcript in another one of the same speech. Returns null for words without a match.
 * Transcripts that share most words are compared word by word; otherwise only their common beginning and end match.
 */
export function wordPlaces(before: Transcript, after: Transcript): (index: number) => number | null {
  const [old, next] = [before.words, after.words];
  const equal = old.filter((word, index) => word.text === next[index]?.text).length;
  if (old.length === next.length && equal >= old.length * 0.8) return (index) => index;
  let head = 0;
  while (head < old.length && old[head]!.text === next[head]?.text) head++;
  const room = Math.min(old.length, next.length) - head;
  let tail = 0;
  while (tail < room && old.at(-1 - tail)!.text === next.at(-1 - tail)!.text) tail++;
  return (index) => {
    if (index < head) return index;
    return index >= old.length - tail ? index + next.length - old.length : null;
  };
}
