import { isShortened } from '#shared/letters.ts';
import {
  roundSeconds,
  type Transcript,
  type TranscriptSentence,
  type TranscriptWord,
} from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';

/** A pause of at least this length ends a sentence. */
const SENTENCE_GAP_SECONDS = 0.8;
/** Seconds by which a word continues after the start of its last syllable. */
const WORD_TAIL_SECONDS = 0.35;
const DTW_UNIT_MS = 10;

/** Sounds that whisper writes as text: "[MUSIC]", "(음악)", "♪ ♪", "-". */
const NOISE = /^(?:\[[^\]]*\]|\([^)]*\)|[♪♫~\-–—.\s]*)$/;
const SENTENCE_END = /[.?!…。？！]["'”’)\]」』]*$/;
/** Whisper doesn't divide languages without spaces into words, but tells when each phrase is said. */
const PHRASE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]{4}/u;
const LETTER_OR_DIGIT = /[\p{L}\p{N}]/u;

/** Where the alignment found a word in the sound: its first token, and its last one that isn't punctuation. */
interface DtwMarks {
  start: number;
  lastMark: number;
}

const secondsOf = (milliseconds: number) => Math.round(milliseconds) / 1000;

function numberOr(value: unknown, fallback: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
}

const listOfRecords = (value: unknown) =>
  Array.isArray(value) ? value.map(asRecord).filter((item) => item !== null) : [];

/** Accepts the program's output as text or parsed. Throws when it isn't valid JSON. */
function outputOf(json: unknown): Record<string, unknown> {
  const value = typeof json === 'string' ? JSON.parse(json) : json;
  if (value === null) throw new Error('the output of whisper-cli is empty');
  return asRecord(value) ?? {};
}

function readDtwMarks(segment: Record<string, unknown>): DtwMarks | null {
  let marks: DtwMarks | null = null;
  for (const { text, t_dtw } of listOfRecords(segment.tokens)) {
    const units = numberOr(t_dtw, -1);
    const content = typeof text === 'string' ? text.trim() : '';
    if (units < 0 || content === '' || content.startsWith('[_')) continue;
    const at = secondsOf(units * DTW_UNIT_MS);
    marks ??= { start: at, lastMark: at };
    // Punctuation is skipped, because its time often lies in the middle of the following silence.
    if (LETTER_OR_DIGIT.test(content)) marks.lastMark = at;
  }
  return marks;
}

function certaintyOf(segment: Record<string, unknown>): number {
  const values = listOfRecords(segment.tokens)
    .map(({ p }) => p)
    .filter((p): p is number => typeof p === 'number' && Number.isFinite(p));
  return values.length > 0 ? values.reduce((sum, p) => sum + p, 0) / values.length : 1;
}

function readWords(segments: unknown): TranscriptWord[] {
  const rows = listOfRecords(segments)
    .map((segment) => ({ segment, text: typeof segment.text === 'string' ? segment.text.trim() : '' }))
    .filter(({ text }) => !NOISE.test(text))
    .map(({ segment, text }, index) => {
      const offsets = asRecord(segment.offsets);
      const word: TranscriptWord = {
        index,
        text,
        start: secondsOf(numberOr(offsets?.from, 0)),
        end: secondsOf(numberOr(offsets?.to, 0)),
        p: certaintyOf(segment),
      };
      return { word, marks: readDtwMarks(segment) };
    });
  if (!rows.some(({ marks }) => marks)) return rows.map(({ word }) => word);
  return rows.map(({ word, marks }, index) => {
    const start = marks?.start ?? word.start;
    const tail = (marks?.lastMark ?? start) + WORD_TAIL_SECONDS;
    const nextStart = rows[index + 1]?.marks?.start ?? Number.POSITIVE_INFINITY;
    return { ...word, start, end: roundSeconds(Math.max(start, Math.min(tail, nextStart))) };
  });
}

/** Groups words into sentences, which end at punctuation or a pause. Every word belongs to exactly one sentence. */
export function buildSentences(words: readonly TranscriptWord[]): TranscriptSentence[] {
  const sentences: TranscriptSentence[] = [];
  let current: TranscriptWord[] = [];
  for (const [place, word] of words.entries()) {
    current.push(word);
    const next = words[place + 1];
    const isEnd =
      !next ||
      PHRASE.test(word.text) ||
      (SENTENCE_END.test(word.text) && !isShortened(word.text, next.text)) ||
      next.start - word.end >= SENTENCE_GAP_SECONDS;
    if (!isEnd) continue;
    const first = current[0]!;
    sentences.push({
      index: sentences.length,
      text: current.map(({ text }) => text).join(' '),
      start: first.start,
      end: word.end,
      wordStart: first.index,
      wordEnd: word.index,
    });
    current = [];
  }
  return sentences;
}

/** Reads the output that whisper-cli writes with `-ojf`, with one word per segment. */
export function parseWhisperJson(json: unknown): Transcript {
  const { result, params, transcription } = outputOf(json);
  const languages = [asRecord(result)?.language, asRecord(params)?.language];
  const language = languages.find((name): name is string => typeof name === 'string' && name !== '') ?? '';
  const words = readWords(transcription);
  return { language, words, sentences: buildSentences(words) };
}

/** Whether the run aligned its words with the sound. Otherwise their times are guesses. */
export function hasDtwTimings(json: unknown): boolean {
  return listOfRecords(outputOf(json).transcription).some((segment) => readDtwMarks(segment) !== null);
}
