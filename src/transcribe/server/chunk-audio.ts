// Writes a source's chunks as the server hears them. A chunk's bytes depend on nothing but its source and its span,
// since answers are kept by them. That is why every job reads the source from its beginning: a seek would start the
// decoder anew and change the sound.
import { readFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { clamp, decimalText } from '#shared/numbers.ts';
import { runProcess } from '../whisper/whisper-runner.ts';
import type { ChunkSpan } from './chunk-plan.ts';
import { createGate } from './gate.ts';
import { type ChunkMeasure, opusChunkSeconds } from './opus-chunk.ts';

export interface ChunkRange extends ChunkSpan {
  path: string;
}

export const chunkRanges = (plan: readonly ChunkSpan[], tempDir: string): ChunkRange[] =>
  plan.map((span, index) => ({ ...span, path: join(tempDir, `chunk-${index}.ogg`) }));

interface ChunkSound {
  videoPath: string;
  /** "scribe" hears more in a better sound. */
  engine?: 'scribe';
  /** Puts silence where the source's own times leave a gap: the server refuses a chunk with a gap. */
  fillGaps: boolean;
}

/** Small files for speech. For "scribe" the peaks are limited, so that loud music stays within the server's size too. */
const PLAIN_CODEC = ['-c:a', 'libopus', '-b:a', '10k', '-application', 'voip'];
const SCRIBE_CODEC = ['-c:a', 'libopus', '-b:a', '32k', '-vbr', 'constrained'];
const SCRIBE_REDO_CODEC = ['-c:a', 'libopus', '-b:a', '24k', '-vbr', 'off'];

const readSound = ({ fillGaps }: ChunkSound) =>
  `[0:a]aresample=16000${fillGaps ? ':async=1' : ''},asetpts=PTS-STARTPTS`;
const trim = ({ start, duration }: ChunkSpan) =>
  `atrim=start=${decimalText(start)}:duration=${decimalText(duration)},asetpts=PTS-STARTPTS`;
/** Nothing in the file may tell one run from another. */
const output = (label: string, codec: readonly string[], path: string) => [
  ...['-map', label, '-vn', '-ac', '1', ...codec],
  ...['-fflags', '+bitexact', '-flags:a', '+bitexact', path],
];

/** For neighbouring chunks in one run. */
export function chunkJobArgs(sound: ChunkSound, ranges: readonly ChunkRange[]): string[] {
  const codec = sound.engine === 'scribe' ? SCRIBE_CODEC : PLAIN_CODEC;
  const labels = ranges.map((_, index) => `[a${index}]`).join('');
  const graph = [
    `${readSound(sound)},asplit=${ranges.length}${labels}`,
    ...ranges.map((range, index) => `[a${index}]${trim(range)}[c${index}]`),
  ];
  const outputs = ranges.flatMap(({ path }, index) => output(`[c${index}]`, codec, path));
  return ['-y', '-i', sound.videoPath, '-filter_complex', graph.join(';'), ...outputs];
}

/** Writes one chunk again, surely small enough. */
export function scribeRedoArgs(sound: ChunkSound, range: ChunkRange): string[] {
  const graph = `${readSound(sound)},${trim(range)}[c0]`;
  const written = output('[c0]', SCRIBE_REDO_CODEC, range.path);
  return ['-y', '-i', sound.videoPath, '-filter_complex', graph, ...written];
}

/** The first chunk of a job, and the one after its last. */
type ChunkJob = readonly [from: number, to: number];

/**
 * The first chunks stand alone, so that the first is soon there. Later jobs hold more: each reads the source from its
 * beginning, and that takes the longer the later its chunks lie.
 */
export function chunkJobs(count: number, lanes: number): ChunkJob[] {
  const grow = lanes === 1 ? 1 : 8;
  const jobs: ChunkJob[] = [];
  for (let from = 0; from < count; ) {
    const to = Math.min(count, from + 1 + Math.floor(from / grow));
    jobs.push([from, to]);
    from = to;
  }
  return jobs;
}

export function chunkJobLimit(processors = availableParallelism()): number {
  return clamp(Math.floor(processors / 2), 1, 4);
}

interface ChunkSet {
  /** By the chunk's place; those before the first are missing. */
  made: Promise<ChunkMeasure>[];
  /** Resolves when no ffmpeg writes any more. */
  stop(): Promise<void>;
}

interface ChunkWork extends Omit<ChunkSound, 'fillGaps'> {
  ffmpegPath: string;
  ranges: readonly ChunkRange[];
  signal: AbortSignal;
}

function startChunkJobs(work: ChunkWork, fillGaps: boolean, first = 0): ChunkSet {
  const { ffmpegPath, ranges, signal } = work;
  const lanes = chunkJobLimit();
  const own = new AbortController();
  const stop = AbortSignal.any([signal, own.signal]);
  const gate = createGate(lanes, stop);

  const runJob = async (job: readonly ChunkRange[]): Promise<ChunkMeasure[]> => {
    try {
      const args = chunkJobArgs({ ...work, fillGaps }, job);
      await runProcess(ffmpegPath, args, { signal: stop, waitClose: true });
      return await Promise.all(job.map(async ({ path }) => opusChunkSeconds(await readFile(path))));
    } catch (error) {
      // The others end too, and all of them with the failure that was the first.
      own.abort(error);
      throw stop.reason;
    }
  };

  const made: Promise<ChunkMeasure>[] = [];
  const runs = chunkJobs(ranges.length, lanes)
    .filter(([, to]) => to > first)
    .map(([from, to]) => {
      const begin = Math.max(from, first);
      const run = gate.pass(() => runJob(ranges.slice(begin, to)));
      for (let index = begin; index < to; index += 1) {
        made[index] = run.then((measures) => measures[index - begin]!);
        // Nobody may be waiting for it any more.
        made[index]!.catch(() => {});
      }
      return run;
    });

  return {
    made,
    async stop() {
      own.abort();
      await Promise.allSettled(runs);
    },
  };
}

interface WrittenChunk {
  measure: ChunkMeasure;
  fillGaps: boolean;
}

/**
 * Writes all chunks, a few at a time. Each is ready when it and all before it are written, because the first that shows
 * a gap in the source's times has itself and all after it written anew with the gaps filled.
 */
export function writeChunks(work: ChunkWork): { ready: Promise<WrittenChunk>[]; stop(): Promise<void> } {
  const plain = startChunkJobs(work, false);
  let filled: ChunkSet | null = null;

  const readyAt = async (index: number): Promise<WrittenChunk> => {
    if (!filled) {
      const measure = await plain.made[index]!;
      if (!measure.timeMismatch) return { measure, fillGaps: false };
      // Both sets write the same files.
      await plain.stop();
      work.signal.throwIfAborted();
      filled = startChunkJobs(work, true, index);
    }
    return { measure: await filled.made[index]!, fillGaps: true };
  };

  let before: Promise<unknown> = Promise.resolve();
  const ready = work.ranges.map((_, index) => {
    const chunk = before.then(() => readyAt(index));
    chunk.catch(() => {});
    before = chunk;
    return chunk;
  });

  return {
    ready,
    async stop() {
      await Promise.all([plain.stop(), filled?.stop()]);
    },
  };
}
