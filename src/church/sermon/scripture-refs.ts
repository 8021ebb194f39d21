/**
 * Writes spoken Bible references with digits: "로마서 팔장 이십팔절" becomes "로마서 8장 28절". Wrong changes must be avoided above
 * all. So a number word is only changed directly after the full name of a book, and only when that book has such a
 * chapter.
 */
import { PARTICLES } from '#shared/particles.ts';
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
const NUMBER_WORD = /^\s*(?:\d+|[일이삼사오육칠팔구십백]+)\s*$/;
const UNIT_WORD = /^\s*(\d+|[일이삼사오육칠팔구십백]+)([장편절])([가-힣]*)([.,?!]*)\s*$/;
/** The verb 이다 in any of its forms: 입니다, 이죠, 인데, 이었습니다, 일까요. */
const COPULA = /^(?:이|인|일|입니)(?!.*[장편절])/;

/** Reads a number from 1 to 999, in digits or in Sino-Korean words. */
function koreanNumber(text: string): number | null {
  if (/^\d+$/.test(text)) return Number(text) >= 1 && Number(text) <= 999 ? Number(text) : null;
  const [, hundreds, tens, ones] = KOREAN_NUMBER.exec(text) ?? [];
  // Without a digit before them, 백 and 십 mean 100 and 10.
  const times = (part?: string) => (part ? DIGITS.indexOf(part[0]!) + 1 || 1 : 0);
  return 100 * times(hundreds) + 10 * times(tens) + times(ones) || null;
}

/** Whether an ending leaves the word before it a noun of its own. In 사장님 and 이장단, the unit is part of another word. */
function followsNoun(ending: string): boolean {
  const rest = ending.replace(/^말씀/, '');
  return rest === '' || PARTICLES.includes(rest) || COPULA.test(rest);
}

function readUnit(text = '') {
  const [, number = '', unit, tail = '', marks] = UNIT_WORD.exec(text) ?? [];
  const value = koreanNumber(number);
  return value === null || !followsNoun(tail) ? null : { number, value, unit, tail, marks };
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

  const rewrite = (at: number, number: string, value: number) => {
    const word = given[at]!;
    if (/^\d/.test(number)) return;
    const text = word.text.replace(number, String(value));
    words[at] = { ...word, text };
    changes.push({ index: word.index, from: word.text, to: text });
  };
  /** After a chapter, the number of a verse may be a word of its own: "로마서 8장 이십팔 절". But 이 절 means "this verse". */
  const verseAt = (at: number) => {
    const own = given[at]?.text ?? '';
    const isApart = NUMBER_WORD.test(own) && own.trim() !== '이';
    const verse = readUnit(isApart ? `${own.trim()}${given[at + 1]?.text.trim()}` : own);
    return verse?.unit === '절' && verse.value <= MAX_VERSE
      ? { ...verse, next: at + (isApart ? 2 : 1) }
      : null;
  };
  const chapterAt = (at: number, book: BibleBook) => {
    const chapter = readUnit(given[at]?.text);
    const isChapter = chapter?.unit === '장' || (chapter && chapter.unit === book.unit);
    return isChapter && chapter.value <= book.chapters ? chapter : null;
  };
  const takeVerses = (first: number, book: BibleBook) => {
    let at = first;
    // Without a number, 구절 is the ordinary word for a passage.
    if (verseAt(at)?.number === '구') return;
    for (let verse = verseAt(at); verse; verse = verseAt(at)) {
      rewrite(at, verse.number, verse.value);
      at = verse.next;
      if (verse.tail ? !CHAINS.includes(verse.tail) : verse.marks !== ',') return;
      // "8장 28절부터 구장 삼절까지": 구장 alone could be another word.
      const chapter = verseAt(at + 1) && chapterAt(at, book);
      if (chapter) rewrite(at++, chapter.number, chapter.value);
    }
  };

  // A chapter or verse is never the name of a book, so no word is used twice.
  for (let at = 0; at < given.length - 1; at += 1) {
    const book = bookAt(given, at);
    if (!book) continue;
    const chapter = chapterAt(at + 1, book);
    if (chapter) {
      rewrite(at + 1, chapter.number, chapter.value);
      takeVerses(at + 2, book);
    } else if (book.chapters === 1) takeVerses(at + 1, book);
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
