// What the user sees during transcription: progress, recognised text, and the options after a failure.

import { endsSentence, tidy } from '#editing/script/speech.ts';
import { parseSubtitleFile, type SubtitleCue } from '#editing/script/subtitle-file.ts';
import { withoutSubtitleNotes } from '#editing/script/subtitle-notes.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import { clamp, positiveOr } from '#shared/numbers.ts';
import { roundSeconds } from '#shared/project/project-types.ts';
import type { ChunkSentence, ChunkView, TranscribeJob } from '#transcribe/types.ts';
import { SUBTITLE_FILE } from './ko-prepare.ts';

// ── How far it is ───────────────────────────────────────────────────────────────────────────────────────

export interface ProgressCell {
  key: string;
  from: number;
  to: number;
  state: 'wait' | 'run' | 'done';
  peaks: string | null;
}

/** A server reports each piece. This computer reports only the total progress. */
export type TranscribeProgressView =
  | { mode: 'cells'; cells: ProgressCell[]; done: number; of: number; duration: number }
  | { mode: 'fill'; filled: number; duration: number };

const CELL_STATES: Record<string, ProgressCell['state']> = { w: 'wait', r: 'run', d: 'done' };
const HEARING: readonly TranscribeJob['phase'][] = ['transcribing', 'parsing', 'refilling'];

export function transcribeProgressView(
  job: TranscribeJob | null | undefined,
  sourceDuration: number,
): TranscribeProgressView | null {
  if (!job) return null;
  const { chunks, provider, progress, phase } = job;
  if (chunks && chunks.spans?.length > 0 && chunks.spans.length === chunks.of)
    return cellView(chunks, sourceDuration);
  const isKnown = sourceDuration > 0 && Number.isFinite(progress) && HEARING.includes(phase);
  if (provider === 'gemini' || !isKnown) return null;
  return { mode: 'fill', filled: clamp(progress / 100, 0, 1), duration: sourceDuration };
}

function cellView({ spans, state, peaks, of }: ChunkView, sourceDuration: number): TranscribeProgressView {
  const cells = spans.map(
    ([start, length], index): ProgressCell => ({
      key: String(index),
      from: start,
      to: start + length,
      state: CELL_STATES[state[index] ?? ''] ?? 'wait',
      peaks: peaks?.[index] ?? null,
    }),
  );
  const done = cells.filter((cell) => cell.state === 'done').length;
  const duration = positiveOr(Math.max(...cells.map(({ to }) => to)), sourceDuration);
  return { mode: 'cells', cells, done, of, duration };
}

// ── What has been heard ─────────────────────────────────────────────────────────────────────────────────

export interface ChunkTexts {
  /** The job that the texts belong to. */
  key: string;
  texts: Readonly<Record<number, readonly ChunkSentence[]>>;
  /** Indexes of the pieces, in the order in which their texts arrived. */
  order: readonly number[];
}

/** Adds new texts from a state, and returns the same record when there are none. The first text of a piece is kept. */
export function collectChunkTexts(
  previous: ChunkTexts | null,
  job: TranscribeJob | null | undefined,
): ChunkTexts | null {
  if (!job?.chunks) return previous;
  const { fresh, texts = {} } = job.chunks;
  const key = `${job.videoPath}:${job.startedAt ?? 0}`;
  const before = previous?.key === key ? previous : { key, texts: {}, order: [] };
  const arrived: [number, unknown][] = Object.entries(texts).map(([index, text]) => [Number(index), text]);
  if (fresh) arrived.push([fresh.index, fresh.sentences]);
  const added = new Map<number, ChunkSentence[]>();
  for (const [index, sentences] of arrived) {
    const isNew = Number.isInteger(index) && !(index in before.texts) && !added.has(index);
    if (isNew && Array.isArray(sentences)) added.set(index, sentences);
  }
  if (added.size === 0) return before;
  return {
    key,
    texts: { ...before.texts, ...Object.fromEntries(added) },
    order: [...before.order, ...added.keys()],
  };
}

/** Splits a text with little or no punctuation into sentences. The last one may be incomplete. */
export function sentencesOf(text: string): string[] {
  const sentences: string[][] = [[]];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    sentences.at(-1)!.push(word);
    if (endsSentence(word)) sentences.push([]);
  }
  return sentences.filter((words) => words.length > 0).map((words) => words.join(' '));
}

// ── When it fails ───────────────────────────────────────────────────────────────────────────────────────

export type FailChoice = 'retry' | 'local' | 'attach' | 'skip';

/**
 * Returns the options after a failure, the most helpful first. Retrying doesn't help with an unreadable file or too
 * little memory.
 */
export function failChoices(code: FailCode | null, canLocal: boolean): FailChoice[] {
  const again: FailChoice[] = canLocal ? ['retry', 'local'] : ['retry'];
  if (code === 'file') return ['attach', 'skip', 'retry'];
  if (code === 'memory') return ['attach', 'retry', 'skip'];
  if (code === 'network' && canLocal) return ['local', 'retry', 'attach', 'skip'];
  return [...again, 'attach', 'skip'];
}

// ── Subtitles instead of speech ─────────────────────────────────────────────────────────────────────────

const SUBTITLE_NAME = /\.(?:srt|vtt|txt)$/i;
const SECONDS_PER_LINE = 3;

/** Gives lines without times a duration in proportion to their length. */
export function spreadTextLines(text: string, seconds: number): SubtitleCue[] {
  const lines = text
    .replace(/^\uFEFF/, '')
    .split(/\r\n?|\n/)
    .map(tidy)
    .filter(Boolean);
  const total = positiveOr(seconds, SECONDS_PER_LINE * lines.length);
  const all = lines.reduce((sum, line) => sum + line.length, 0);
  let before = 0;
  return lines.map((line) => {
    const start = roundSeconds((total * before) / all);
    before += line.length;
    return { start, end: roundSeconds((total * before) / all), text: line };
  });
}

export interface AttachedSubtitles {
  cues: SubtitleCue[];
  summary: {
    lines: number;
    /** How much of the video the subtitles cover, in percent; null when the file has no times. */
    matchPercent: number | null;
    text: string;
  };
}

/** Returns null for other kinds of files. */
export function readAttachedSubtitles(
  name: string,
  text: string,
  sourceSeconds: number,
): AttachedSubtitles | null {
  if (!SUBTITLE_NAME.test(name)) return null;
  const cues = withoutSubtitleNotes(parseSubtitleFile(text).cues);
  if (cues.length === 0 && /\.txt$/i.test(name)) {
    const spread = spreadTextLines(text, sourceSeconds);
    const line = spread.length > 0 ? SUBTITLE_FILE.spread(spread.length) : SUBTITLE_FILE.empty;
    return { cues: spread, summary: { lines: spread.length, matchPercent: null, text: line } };
  }
  const end = cues.at(-1)?.end ?? 0;
  const matchPercent = cues.length > 0 && sourceSeconds > 0 ? spanPercent(end, sourceSeconds) : null;
  const line = cues.length > 0 ? SUBTITLE_FILE.read(cues.length, matchPercent) : SUBTITLE_FILE.empty;
  return { cues, summary: { lines: cues.length, matchPercent, text: line } };
}

/**
 * Subtitles that continue after the video's end are as likely to belong to another video as those that end too soon.
 */
const spanPercent = (end: number, sourceSeconds: number) =>
  Math.round((100 * Math.min(end, sourceSeconds)) / Math.max(end, sourceSeconds));
