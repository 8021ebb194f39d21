// Corrects words that are almost spelled like a dictionary word. Whisper runs without the dictionary, because it would
// make whisper repeat and drop lines.

import { lettersOf } from '#shared/letters.ts';
import { textOfWords } from '#shared/project/captions/caption-builder.ts';
import type { Transcript, TranscriptWord } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { splitSyllable } from '#shared/syllables.ts';
import { alignOps } from '../words/align-chars.ts';

const MIN_TERM_CHARS = 4;
/** Terms of at least this length may differ in two characters and may lack their last ones. */
const LONG_TERM_CHARS = 7;
const MAX_REST_CHARS = 2;

/** Particles. Two words that differ only in these are forms of the same word. */
const ENDING_PARTICLES = '은는이가을를의에께도로와과만랑';
/** Characters that may follow a term within a word. */
const TAIL_CHARS = `${ENDING_PARTICLES}나야서게고요`;

const LEADING_MARKS = /^[^\p{L}\p{N}]*/u;
const TRAILING_MARKS = /[^\p{L}\p{N}]*$/u;
const CHARACTER_CLASSES = [
  [/[\uAC00-\uD7A3]/, 'H'],
  [/\p{Nd}/u, 'D'],
  [/[A-Za-z]/, 'L'],
] as const;

interface DictChange {
  from: string;
  to: string;
}

interface Term {
  text: string;
  /** The parts of the term, one for each word that it covers. */
  parts: string[];
  letters: string;
  chars: string[];
}

/** Returns the dictionary's words from the text that is sent with a transcription. */
export function termsFromPrompt(prompt: string): string[] {
  return prompt
    .split(', ')
    .map((term) => term.trim())
    .filter((term) => term !== '');
}

/** Returns the characters that count when texts are compared. */
export const normChars = (text: string): string[] => [...lettersOf(text)];

const classOf = (char: string) => CHARACTER_CLASSES.find(([test]) => test.test(char))?.[1] ?? 'O';
const classesOf = (chars: readonly string[]) => chars.map(classOf).join('');
const digitsIn = (chars: readonly string[]) => chars.filter((char) => classOf(char) === 'D').join('');

/**
 * Whether one syllable can be misheard as the other, which differs in one sound: 특 and 톡, but not 전 and 후. Another letter makes
 * another word of a short one in Latin: never isn't Naver.
 */
function soundsAlike(one: string, other: string, isLong: boolean): boolean {
  const [first, second] = [splitSyllable(one), splitSyllable(other)];
  if (!first || !second) return isLong;
  const sounds = ['initial', 'vowel', 'final'] as const;
  return sounds.filter((sound) => first[sound] !== second[sound]).length < 2;
}

/** Returns in how many characters a text differs from a term, or null when it names something else. */
function distanceTo(term: readonly string[], text: readonly string[]): number | null {
  if (digitsIn(text) !== digitsIn(term)) return null;
  const changed = alignOps(text, term).filter(({ op }) => op !== '=');
  const isMisheard = changed.every(
    ({ op, one, other }) =>
      op !== 'S' || soundsAlike(text[one!]!, term[other!]!, term.length >= LONG_TERM_CHARS),
  );
  return isMisheard ? changed.length : null;
}

const isOtherForm = (one: readonly string[], other: readonly string[]) =>
  ENDING_PARTICLES.includes(one.at(-1)!) &&
  ENDING_PARTICLES.includes(other.at(-1)!) &&
  one.at(-1) !== other.at(-1);

/** Returns how many of the characters match the term, or null when they don't match it. */
function matchLength({ chars: term }: Term, run: readonly string[]): number | null {
  const isLong = term.length >= LONG_TERM_CHARS;
  const tolerance = isLong ? 2 : 1;
  const shortest = Math.max(term.length - (isLong ? tolerance : 0), run.length - MAX_REST_CHARS);
  const longest = Math.min(term.length + tolerance, run.length);
  let best: { length: number; distance: number } | null = null;
  for (let length = shortest; length <= longest; length++) {
    const candidate = run.slice(0, length);
    const distance = distanceTo(term, candidate);
    if (distance === null || distance > (best?.distance ?? tolerance)) continue;
    if (length === term.length) {
      if (classesOf(candidate) !== classesOf(term)) continue;
      if (!isLong && distance === 1 && isOtherForm(candidate, term)) continue;
    }
    if (run.slice(length).every((char) => TAIL_CHARS.includes(char))) best = { length, distance };
  }
  return best?.length ?? null;
}

function usableTerms(terms: readonly string[]): Map<string, Term[]> {
  const byFirstChar = new Map<string, Term[]>();
  for (const text of terms) {
    const chars = normChars(text);
    if (chars.length < MIN_TERM_CHARS) continue;
    const term = { text, parts: text.split(/\s+/), letters: chars.join(''), chars };
    byFirstChar.set(chars[0]!, [...(byFirstChar.get(chars[0]!) ?? []), term]);
  }
  return byFirstChar;
}

/** Returns the word with its letters replaced by a part of a term. */
function rewritten(word: TranscriptWord, text: string): TranscriptWord {
  const [before] = LEADING_MARKS.exec(word.text)!;
  const [after] = TRAILING_MARKS.exec(word.text.slice(before.length))!;
  return { ...word, text: before + text + after };
}

/** Returns the words with almost matching terms corrected, or the same array when there are none. */
export function fixWords(
  words: TranscriptWord[],
  terms: readonly string[],
): { words: TranscriptWord[]; changes: DictChange[] } {
  const usable = usableTerms(terms);
  if (usable.size === 0) return { words, changes: [] };
  const letters = words.map(({ text }) => lettersOf(text));
  const fixed = [...words];
  const changes: DictChange[] = [];

  /** Returns the terms that could begin at this word, each with the letters of as many words as the term has. */
  const runsAt = (place: number) => {
    let first = place;
    while (letters[first] === '') first += 1;
    const [char = ''] = letters[first] ?? '';
    return (usable.get(char) ?? [])
      .filter(({ parts }) => first < place + parts.length && place + parts.length <= words.length)
      .map((term) => ({ term, run: letters.slice(place, place + term.parts.length).join('') }));
  };

  for (let place = 0; place < words.length; place++) {
    const runs = runsAt(place);
    // Text that already matches one term exactly is never changed into another.
    if (runs.some(({ term, run }) => run.startsWith(term.letters))) continue;
    for (const { term, run } of runs) {
      const chars = [...run];
      const length = matchLength(term, chars);
      if (length === null) continue;
      const tail = chars.slice(length).join('');
      const { parts, text } = term;
      const end = place + parts.length;
      changes.push({ from: textOfWords(words, { from: place, to: end - 1 }), to: text + tail });
      for (const [offset, part] of parts.entries()) {
        const ending = offset === parts.length - 1 ? tail : '';
        fixed[place + offset] = rewritten(words[place + offset]!, part + ending);
      }
      place = end - 1;
      break;
    }
  }
  return changes.length > 0 ? { words: fixed, changes } : { words, changes };
}

/** Returns the transcript with almost matching dictionary words corrected, or the same object when there are none. */
export function applyDictPost(
  transcript: Transcript,
  prompt: string,
): { transcript: Transcript; changes: DictChange[] } {
  const { words, changes } = fixWords(transcript.words, termsFromPrompt(prompt));
  if (changes.length === 0) return { transcript, changes };
  const places = words.flatMap((word, place) => (word === transcript.words[place] ? [] : place));
  const sentences = transcript.sentences.map((sentence) => {
    const { wordStart, wordEnd } = sentence;
    const first = places[firstIndex(places, (place) => place >= wordStart)];
    const isTouched = first !== undefined && first <= wordEnd;
    return isTouched ? { ...sentence, text: textOfWords(words, { from: wordStart, to: wordEnd }) } : sentence;
  });
  return { transcript: { ...transcript, words, sentences }, changes };
}
