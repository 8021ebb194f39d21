import {
  roundSeconds,
  type SpeakerRow,
  type Transcript,
  type TranscriptSentence,
  type TranscriptWord,
  type WordRange,
} from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { reasonError } from '../cancelled-error.ts';
import type { ChunkSpan } from './chunk-plan.ts';

/** What was recognised in one chunk, unprocessed. Times are seconds from the chunk's start. */
export interface ChunkRecord extends ChunkSpan {
  segments: unknown;
  provider?: unknown;
  /** Word times from the speech engine. */
  words?: unknown;
}

/**
 * Recognisers may round to whole seconds. Neighbours then seem to overlap, short ones to have no length, and the last
 * words to begin after the sound's end.
 */
const ROUNDING_SEC = 1;
/** Length given to each character of a segment that has none. */
const CHARACTER_SEC = 0.1;
/** A word that starts closer than this to its end, or its segment's, has no length left. */
const LEAST_WORD_SEC = 0.0005;
const MAX_SPEAKER_LENGTH = 16;

interface Span {
  text: string;
  start: number;
  end: number;
}

interface Segment extends Span {
  speaker: string;
}

const tokensOf = (text: string) => text.split(/\s+/);

/** The end may lie after the sound's, where the callers cut it. */
function readSpan(value: unknown): Span | null {
  const { text, start, end } = asRecord(value) ?? {};
  const isSpan =
    typeof text === 'string' &&
    typeof start === 'number' &&
    typeof end === 'number' &&
    start >= 0 &&
    end >= start &&
    Number.isFinite(end);
  return isSpan ? { text, start, end } : null;
}

/** Returns the segments that have a text, without overlaps and within the chunk. */
function readSegments({ segments, duration }: ChunkRecord): Segment[] {
  if (!Array.isArray(segments)) throw reasonError('parse-failed');
  const read: Segment[] = [];
  for (const value of segments) {
    const span = readSpan(value);
    if (!span) throw reasonError('parse-failed');
    const text = span.text.trim();
    if (!text) continue;
    const last = read.at(-1);
    const start = Math.max(span.start, last?.end ?? 0);
    const end = span.end > start ? span.end : start + text.length * CHARACTER_SEC;
    if (Math.max(start - span.start, end - span.end) > ROUNDING_SEC) throw reasonError('parse-failed');
    if (last && start >= duration && start <= duration + ROUNDING_SEC) {
      last.text += ` ${text}`;
      continue;
    }
    if (start >= duration) throw reasonError('parse-failed');
    const speaker = typeof value.speaker === 'string' ? value.speaker.trim() : '';
    read.push({ text, start, end: Math.min(duration, end), speaker });
  }
  return read;
}

/** Returns the engine's word times, grouped by segment. Returns null when they don't match the texts word by word. */
function nativeWords({ provider, words }: ChunkRecord, segments: readonly Segment[]): Span[][] | null {
  if (provider !== 'scribe' || !Array.isArray(words)) return null;
  const spans = words.map(readSpan);
  let at = 0;
  let lastStart = 0;
  const rows = segments.map(({ text, end }) =>
    tokensOf(text).map((token) => {
      const word = spans[at];
      at += 1;
      if (word?.text !== token || word.start < lastStart) return null;
      lastStart = word.start;
      const wordEnd = Math.min(end, word.end);
      return word.start + LEAST_WORD_SEC < wordEnd ? { ...word, end: wordEnd } : null;
    }),
  );
  const isWhole = at === spans.length && rows.every((row) => row.every((word) => word !== null));
  return isWhole ? (rows as Span[][]) : null;
}

/** Divides a segment's time among its words by their length. */
function spreadWords({ text, start, end }: Span): Span[] {
  const tokens = tokensOf(text);
  const weight = tokens.join('').length;
  let used = 0;
  const nextTime = () => start + ((end - start) * used) / weight;
  return tokens.map((token) => {
    const wordStart = nextTime();
    used += token.length;
    return { text: token, start: wordStart, end: nextTime() };
  });
}

/** Throws "parse-failed" for an answer that can't belong to its chunk. */
export function transcriptFromChunks(
  chunks: readonly ChunkRecord[],
  language: string,
  model: string,
): Transcript {
  const words: TranscriptWord[] = [];
  const sentences: TranscriptSentence[] = [];
  const speakers: SpeakerRow[] = [];
  /** Ranges of words whose times come from the engine. */
  const exactRanges: WordRange[] = [];
  let isEstimated = false;

  for (const chunk of chunks) {
    const segments = readSegments(chunk);
    if (segments.length === 0) continue;
    const native = nativeWords(chunk, segments);
    const from = words.length;
    const sourceTime = (seconds: number) => roundSeconds(chunk.start + seconds);
    for (const [place, segment] of segments.entries()) {
      const wordStart = words.length;
      for (const { text, start, end } of native?.[place] ?? spreadWords(segment)) {
        words.push({ index: words.length, text, start: sourceTime(start), end: sourceTime(end), p: 0 });
      }
      const [start, end] = [sourceTime(segment.start), sourceTime(segment.end)];
      const wordEnd = words.length - 1;
      sentences.push({ index: sentences.length, text: segment.text, start, end, wordStart, wordEnd });
      const { speaker } = segment;
      // Speaker labels are only valid within one chunk: "A" may be somebody else in the next.
      if (speaker && speaker.length <= MAX_SPEAKER_LENGTH) {
        speakers.push([start, end, `${Math.round(chunk.start)}:${speaker}`]);
      }
    }
    const to = words.length - 1;
    const lastRange = exactRanges.at(-1);
    if (!native) isEstimated = true;
    else if (lastRange?.to === from - 1) lastRange.to = to;
    else exactRanges.push({ from, to });
  }

  const isExact = exactRanges.length > 0 && !isEstimated;
  return {
    language,
    words,
    sentences,
    provider: isExact ? 'scribe' : 'gemini',
    transcriptionModel: model,
    ...(!isExact && { timing: 'estimated' }),
    ...(speakers.length > 0 && { speakers }),
    ...(!isExact && exactRanges.length > 0 && { exactRanges }),
  };
}
