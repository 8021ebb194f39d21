// Writes a source's chunks as audio files for the server. Answers are cached by these bytes, so they must depend only
// on the source and the chunk's times. Each job therefore reads the source from its beginning, because seeking would
// restart the decoder and change the sound.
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
  /** "scribe" needs better sound quality. */
  engine?: 'scribe';
  /** Fills gaps in the source's timestamps with silence, because the server refuses a chunk with a gap. */
  fillGaps: boolean;
}

/**
 * Makes small files for speech. For "scribe" the peaks are limited, so that loud music also stays within the server's
 * size limit.
 */
const PLAIN_CODEC = ['-c:a', 'libopus', '-b:a', '10k', '-application', 'voip'];
const SCRIBE_CODEC = ['-c:a', 'libopus', '-b:a', '32k', '-vbr', 'constrained'];
const SCRIBE_REDO_CODEC = ['-c:a', 'libopus', '-b:a', '24k', '-vbr', 'off'];

const readSound = ({ fillGaps }: ChunkSound) =>
  `[0:a]aresample=16000${fillGaps ? ':async=1' : ''},asetpts=PTS-STARTPTS`;
const trim = ({ start, duration }: ChunkSpan) =>
  `atrim=start=${decimalText(start)}:duration=${decimalText(duration)},asetpts=PTS-STARTPTS`;
/** The output must be identical in every run, so all variable metadata is left out. */
const output = (label: string, codec: readonly string[], path: string) => [
  ...['-map', label, '-vn', '-ac', '1', ...codec],
  ...['-map_metadata', '-1', '-fflags', '+bitexact', '-flags:a', '+bitexact', path],
];

/** Returns the arguments for writing neighbouring chunks in one run of ffmpeg. */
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

/** Returns the arguments for writing one chunk again at a size that surely fits the limit. */
export function scribeRedoArgs(sound: ChunkSound, range: ChunkRange): string[] {
  const graph = `${readSound(sound)},${trim(range)}[c0]`;
  const written = output('[c0]', SCRIBE_REDO_CODEC, range.path);
  return ['-y', '-i', sound.videoPath, '-filter_complex', graph, ...written];
}

/** Indexes of the job's first chunk and of the one after its last. */
type ChunkJob = readonly [from: number, to: number];

/**
 * The first chunks get jobs of their own, so that the first is ready quickly. Later jobs hold more chunks, because each
 * job reads the source from its beginning, which takes longer for later chunks.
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
  /** Indexed by chunk. Chunks before the first one are missing. */
  made: Promise<ChunkMeasure>[];
  /** Resolves when no ffmpeg is writing any more. */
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
      // Stops the other jobs too. All of them report the first failure.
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
        // Prevents an unhandled rejection when no caller is waiting for this chunk any more.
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
 * Writes all chunks, a few at a time. A chunk is ready once it and all earlier ones are written. When a chunk shows a
 * gap in the source's timestamps, that chunk and all later ones are written again with the gap filled.
 */
export function writeChunks(work: ChunkWork): { ready: Promise<WrittenChunk>[]; stop(): Promise<void> } {
  const plain = startChunkJobs(work, false);
  let filled: ChunkSet | null = null;

  const readyAt = async (index: number): Promise<WrittenChunk> => {
    if (!filled) {
      const measure = await plain.made[index]!;
      if (!measure.timeMismatch) return { measure, fillGaps: false };
      // The first set of jobs must end before the second starts, because both write the same files.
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
