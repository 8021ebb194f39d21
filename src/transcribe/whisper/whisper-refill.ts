// Transcribes parts that whisper has skipped. Without the preceding text as context whisper repeats and invents less,
// but it sometimes misses a whole passage. Parts that have sound but no words are transcribed again.
import { open } from 'node:fs/promises';
import { roundSeconds, type Transcript, type TranscriptWord } from '#shared/project/project-types.ts';
import type { RetimeWindow } from '../types.ts';
import { repeatLoopMask } from '../words/word-timing.ts';
import { buildSentences } from './whisper-transcript.ts';

/** Aligned word times are late by this many milliseconds. */
const WHISPER_SHIFT_MS = 100;
/** No text is carried over as context from one window to the next, because whisper then repeats and invents less. */
export const WHISPER_MAX_CONTEXT = 0;
/** Version that marks word times which need no second measurement. */
export { RETIME_TIMING_VERSION as WHISPER_TIMING_VERSION } from '#shared/project/captions/word-retime.ts';

const REFILL_GAP_SECONDS = 10;
/** Length of the window that whisper processes at once. */
const REFILL_WINDOW_SECONDS = 30;
const REFILL_MAX_WINDOWS = 6;
const REFILL_MIN_VOICED_SHARE = 0.25;
const REFILL_MIN_VOICED_SECONDS = 2;
/** Words this close to the edges of a window are parts of neighbouring words and are dropped. */
const REFILL_EDGE_SECONDS = 0.2;

const FRAMES_PER_SECOND = 100;
const FRAME_SAMPLES = 160;
const FRAME_BYTES = 2 * FRAME_SAMPLES;
const BLOCK_FRAMES = 1000;
const WAV_HEAD_BYTES = 4096;

const EDGE = 1e-9;

// ── Where words are missing ─────────────────────────────────────────────────────────────────────────────

/** Returns the parts without words that are too long to be ordinary pauses. */
export function wordGaps(words: readonly RetimeWindow[], audioSeconds: number | undefined): RetimeWindow[] {
  const gaps: RetimeWindow[] = [];
  let heardUntil = 0;
  const until = (start: number) => {
    if (start - heardUntil > REFILL_GAP_SECONDS + EDGE) {
      gaps.push({ start: roundSeconds(heardUntil), end: roundSeconds(start) });
    }
  };
  for (const { start, end } of words) {
    until(start);
    heardUntil = Math.max(heardUntil, end);
  }
  until(audioSeconds ?? heardUntil);
  return gaps;
}

/** Divides gaps into equal parts that fit into whisper's window. */
export function gapPieces(gaps: readonly RetimeWindow[]): RetimeWindow[] {
  return gaps.flatMap(({ start, end }) => {
    const length = end - start;
    const count = Math.max(1, Math.ceil(length / REFILL_WINDOW_SECONDS - EDGE));
    const edge = (place: number) => (place === count ? end : roundSeconds(start + (place * length) / count));
    return Array.from({ length: count }, (_, place) => ({ start: edge(place), end: edge(place + 1) }));
  });
}

// ── Where there is sound ────────────────────────────────────────────────────────────────────────────────

/** Finds the samples in a WAV file. ffmpeg writes other data before them. */
function dataChunk(head: Buffer): { offset: number; size: number } | null {
  if (head.toString('latin1', 0, 4) !== 'RIFF' || head.toString('latin1', 8, 12) !== 'WAVE') return null;
  for (let at = 12; at + 8 <= head.length; ) {
    const size = head.readUInt32LE(at + 4);
    if (head.toString('latin1', at, at + 4) === 'data') return { offset: at + 8, size };
    at += 8 + size + (size % 2);
  }
  return null;
}

function levelOf(block: Buffer, from: number): number {
  let sum = 0;
  for (let at = from; at < from + FRAME_BYTES; at += 2) sum += (block.readInt16LE(at) / 32_768) ** 2;
  return 20 * Math.log10(Math.sqrt(sum / FRAME_SAMPLES + 1e-12));
}

/** Returns the level of each hundredth of a second in dB, or an empty list when the file can't be read. */
async function frameLevels(wavPath: string): Promise<Float32Array> {
  const file = await open(wavPath).catch(() => null);
  if (!file) return new Float32Array();
  try {
    const { bytesRead, buffer } = await file.read(Buffer.alloc(WAV_HEAD_BYTES), 0, WAV_HEAD_BYTES, 0);
    const data = dataChunk(buffer.subarray(0, bytesRead));
    if (!data) return new Float32Array();
    const { size } = await file.stat();
    const levels = new Float32Array(Math.floor(Math.min(data.size, size - data.offset) / FRAME_BYTES));
    const block = Buffer.alloc(BLOCK_FRAMES * FRAME_BYTES);
    for (let done = 0; done < levels.length; ) {
      const wanted = Math.min(BLOCK_FRAMES, levels.length - done) * FRAME_BYTES;
      const read = await file.read(block, 0, wanted, data.offset + done * FRAME_BYTES);
      const frames = Math.floor(read.bytesRead / FRAME_BYTES);
      if (frames === 0) return levels.subarray(0, done);
      for (let frame = 0; frame < frames; frame++) levels[done + frame] = levelOf(block, frame * FRAME_BYTES);
      done += frames;
    }
    return levels;
  } catch {
    return new Float32Array();
  } finally {
    await file.close();
  }
}

function percentile(sorted: Float32Array, percent: number): number {
  const place = ((sorted.length - 1) * percent) / 100;
  const below = sorted[Math.floor(place)]!;
  return below + (sorted[Math.ceil(place)]! - below) * (place % 1);
}

/** Returns the level above which sound may be speech: above the noise, and not too far below the loudest speech. */
function voicedThreshold(levels: Float32Array): number {
  if (levels.length === 0) return Number.POSITIVE_INFINITY;
  const sorted = levels.toSorted();
  return Math.max(percentile(sorted, 10) + 15, percentile(sorted, 95) - 35);
}

/** Returns for each part of a sound file how many seconds are loud enough to be speech. */
export async function voicedSeconds(wavPath: string, pieces: readonly RetimeWindow[]): Promise<number[]> {
  const levels = await frameLevels(wavPath);
  const threshold = voicedThreshold(levels);
  return pieces.map(({ start, end }) => {
    const frames = levels.subarray(
      Math.floor(start * FRAMES_PER_SECOND + EDGE),
      Math.ceil(end * FRAMES_PER_SECOND - EDGE),
    );
    return frames.reduce((count, level) => count + (level > threshold ? 1 : 0), 0) / FRAMES_PER_SECOND;
  });
}

/**
 * Chooses the parts to transcribe again. When there are too many, those with the most speech are taken. The file is
 * only read when there are gaps.
 */
export async function planRefill(
  words: readonly RetimeWindow[],
  audioSeconds: number | undefined,
  voicedSecondsOf: (pieces: readonly RetimeWindow[]) => Promise<readonly number[]>,
): Promise<RetimeWindow[]> {
  const pieces = gapPieces(wordGaps(words, audioSeconds));
  if (pieces.length === 0) return [];
  const voiced = await voicedSecondsOf(pieces);
  return pieces
    .map((piece, place) => ({ piece, seconds: voiced[place]! }))
    .filter(
      ({ piece, seconds }) =>
        seconds >= REFILL_MIN_VOICED_SECONDS &&
        seconds >= (piece.end - piece.start) * REFILL_MIN_VOICED_SHARE - EDGE,
    )
    .toSorted((one, other) => other.seconds - one.seconds)
    .slice(0, REFILL_MAX_WINDOWS)
    .map(({ piece }) => piece)
    .toSorted((one, other) => one.start - other.start);
}

// ── Adding the new words ──────────────────────────────────────────────────────────────────────────────────

export interface HeardWindow extends RetimeWindow {
  words: readonly TranscriptWord[];
}

interface RefillResult {
  transcript: Transcript;
  added: number;
  /** Number of words that were dropped as whisper's repetitions. */
  dropped: number;
}

/** Adds the words of the second run to the transcript at their times. Returns the same object when there are none. */
export function mergeRefill(transcript: Transcript, heard: readonly HeardWindow[]): RefillResult {
  let dropped = 0;
  const refill = heard.flatMap((window) => {
    const loops = repeatLoopMask(window.words);
    dropped += loops.filter(Boolean).length;
    return window.words
      .filter(
        ({ text, start }, place) =>
          !loops[place] &&
          text.trim() !== '' &&
          start >= window.start + REFILL_EDGE_SECONDS - EDGE &&
          start < window.end - REFILL_EDGE_SECONDS - EDGE,
      )
      .map((word) => {
        const start = roundSeconds(word.start);
        return { ...word, start, end: roundSeconds(Math.min(window.end, Math.max(start, word.end))) };
      });
  });
  if (refill.length === 0) return { transcript, added: 0, dropped };
  const isRefill = new Set<TranscriptWord>(refill);
  const words = [...transcript.words, ...refill]
    .toSorted((one, other) => one.start - other.start)
    .map((word, index, all) => {
      const next = all[index + 1];
      if (!next || !isRefill.has(word)) return { ...word, index };
      return { ...word, index, end: Math.max(word.start, Math.min(word.end, next.start)) };
    });
  return {
    transcript: { ...transcript, words, sentences: buildSentences(words) },
    added: refill.length,
    dropped,
  };
}

/** Moves all times earlier. No time becomes negative, and no word ends before it starts. */
export function shiftEarlier(transcript: Transcript): Transcript {
  const seconds = WHISPER_SHIFT_MS / 1000;
  const shifted = <Span extends { start: number; end: number }>(span: Span): Span => {
    const start = roundSeconds(Math.max(0, span.start - seconds));
    return { ...span, start, end: roundSeconds(Math.max(start, span.end - seconds)) };
  };
  return {
    ...transcript,
    words: transcript.words.map(shifted),
    sentences: transcript.sentences.map(shifted),
  };
}
