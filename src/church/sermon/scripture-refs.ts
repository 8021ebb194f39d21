/**
 * Writes spoken Bible references with digits: "로마서 팔장 이십팔절" becomes "로마서 8장 28절". Wrong changes must be avoided above
 * all. So a number word is only changed directly after the full name of a book, and only when that book has such a
 * chapter.
 */
import type { Transcript } from '#shared/project/project-types.ts';
import BIBLE_BOOKS from './bible-books.json' with { type: 'json' };

interface BibleBook {
  name: string;
  chapters: number;
  /** Another word for the chapters of this book. */
  unit?: string;
}

interface Word {
  index: number;
  text: string;
}

interface ScriptureChange {
  index: number;
  from: string;
  to: string;
}

const BOOKS = new Map<string, BibleBook>(BIBLE_BOOKS.map((book) => [book.name, book]));
const MAX_VERSE = 176;
const DIGITS = '일이삼사오육칠팔구';
/** Connecting words after which a second verse may follow. */
const CHAINS = ['에서', '부터', '과', '와'];
const KOREAN_NUMBER = /^([이삼사오육칠팔구]?백)?([이삼사오육칠팔구]?십)?([일이삼사오육칠팔구])?$/;
const UNIT_WORD =
  /^\s*(\d+|[일이삼사오육칠팔구십백]+)([장편절])(에서|에|의|을|를|은|는|이라고|라고|이|가|과|와|도|로|으로|까지|부터|말씀)?([.,?!]*)\s*$/;

/** Reads a number from 1 to 999, in digits or in Sino-Korean words. */
function koreanNumber(text: string): number | null {
  if (/^\d+$/.test(text)) return Number(text) >= 1 && Number(text) <= 999 ? Number(text) : null;
  const [, hundreds, tens, ones] = KOREAN_NUMBER.exec(text) ?? [];
  // Without a digit before them, 백 and 십 mean 100 and 10.
  const times = (part?: string) => (part ? DIGITS.indexOf(part[0]!) + 1 || 1 : 0);
  return 100 * times(hundreds) + 10 * times(tens) + times(ones) || null;
}

function readUnit(word: Word | undefined) {
  const [, number = '', unit, tail = '', marks] = UNIT_WORD.exec(word?.text ?? '') ?? [];
  const value = koreanNumber(number);
  return value === null ? null : { number, value, unit, tail, marks };
}

/** A name may be written as two words. If it ends a sentence, the next word isn't its chapter. */
function bookAt(words: readonly Word[], at: number): BibleBook | undefined {
  const text = words[at]?.text?.trim();
  if (!text || /[.?!]$/.test(text)) return undefined;
  const bare = text.replace(/[.,?!]+$/, '');
  const joined = BOOKS.get(`${words[at - 1]?.text?.trim() ?? ''}${bare}`);
  return BOOKS.get(bare) ?? joined;
}

/** Number, order and times of the words stay the same. Unchanged words are returned as the same objects. */
export function fixScriptureWords<Each extends Word>(given: readonly Each[]) {
  const words = [...given];
  const changes: ScriptureChange[] = [];

  const rewrite = (at: number) => {
    const word = given[at]!;
    const { number, value } = readUnit(word)!;
    if (/^\d/.test(number)) return;
    const text = word.text.replace(number, String(value));
    words[at] = { ...word, text };
    changes.push({ index: word.index, from: word.text, to: text });
  };
  const verseAt = (at: number) => {
    const verse = readUnit(given[at]);
    return verse?.unit === '절' && verse.value <= MAX_VERSE ? verse : null;
  };
  const takeVerses = (at: number) => {
    const first = verseAt(at);
    // Without a number, 구절 is the ordinary word for a passage.
    if (!first || first.number === '구') return;
    rewrite(at);
    const goesOn = first.tail ? CHAINS.includes(first.tail) : first.marks === ',';
    if (goesOn && verseAt(at + 1)) rewrite(at + 1);
  };

  // A chapter or verse is never the name of a book, so no word is used twice.
  for (let at = 0; at < given.length - 1; at += 1) {
    const book = bookAt(given, at);
    const next = book && readUnit(given[at + 1]);
    if (!next) continue;
    if (next.unit === '절' && book.chapters === 1) takeVerses(at + 1);
    else if ((next.unit === '장' || next.unit === book.unit) && next.value <= book.chapters) {
      rewrite(at + 1);
      takeVerses(at + 2);
    }
  }
  return { words, changes };
}

/** Returns the same object when nothing changes. */
export function fixScriptureTranscript(transcript: Transcript) {
  const { words, changes } = fixScriptureWords(transcript.words);
  if (changes.length === 0) return { transcript, changes };
  const changed = new Set(changes.map(({ index }) => index));
  const sentences = transcript.sentences.map((sentence) => {
    const own = words.slice(sentence.wordStart, sentence.wordEnd + 1);
    const isRebuilt = sentence.wordEnd < words.length && own.some(({ index }) => changed.has(index));
    return isRebuilt ? { ...sentence, text: own.map(({ text }) => text).join(' ') } : sentence;
  });
  return { transcript: { ...transcript, words, sentences }, changes };
}
