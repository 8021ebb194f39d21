import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { rm } from '#kit/patient-files.ts';
import { clamp } from '#shared/numbers.ts';
import { runProcess } from '../whisper/whisper-runner.ts';
import { LEVEL_FLOOR_DB, type LevelCurve } from './quiet-cut.ts';

const LEVEL_RATE = 16_000;
const LEVEL_STEP_SEC = 0.02;
const WINDOW_SAMPLES = LEVEL_RATE * LEVEL_STEP_SEC;
const FULL_SCALE = 32_768;
const BLOCK_BYTES = 1024 * 1024;

const LEVELS_MS_PER_SEC = 15;
const LEVELS_MIN_MS = 10_000;
const LEVELS_MAX_MS = 135_000;

/**
 * Time limit for computing a source's loudness curve. After that, starting sooner is worth more than well-placed chunks.
 * It is ten times what an old computer needs, since a sound that is divided elsewhere next time is paid for again.
 */
export function levelsTimeoutMs(audioSeconds: number): number {
  return clamp(Math.round(audioSeconds * LEVELS_MS_PER_SEC), LEVELS_MIN_MS, LEVELS_MAX_MS);
}

function levelOf(squares: number, samples: number): number {
  return Math.max(LEVEL_FLOOR_DB, 10 * Math.log10(squares / samples / FULL_SCALE ** 2));
}

/** Reads a file that consists only of 16-bit samples. */
export async function readLevelFile(path: string, signal?: AbortSignal): Promise<LevelCurve> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const db = new Float32Array(Math.ceil(Math.floor(size / 2) / WINDOW_SAMPLES));
    const samples = new Int16Array(BLOCK_BYTES / 2);
    const bytes = new Uint8Array(samples.buffer);
    let window = 0;
    let squares = 0;
    let count = 0;
    const closeWindow = () => {
      db[window] = levelOf(squares, count);
      window += 1;
      squares = 0;
      count = 0;
    };
    /** A block may end in the middle of a sample. Its first byte is then kept for the next block. */
    let held = 0;
    for (;;) {
      signal?.throwIfAborted();
      const { bytesRead } = await file.read(bytes, held, bytes.length - held);
      if (bytesRead === 0) break;
      const filled = held + bytesRead;
      for (let place = 0; place < filled >> 1; place += 1) {
        const sample = samples[place]!;
        squares += sample * sample;
        count += 1;
        if (count === WINDOW_SAMPLES) closeWindow();
      }
      held = filled % 2;
      if (held) bytes[0] = bytes[filled - 1]!;
    }
    if (count > 0) closeWindow();
    return { step: LEVEL_STEP_SEC, db };
  } finally {
    await file.close();
  }
}

/** Decodes the sound with the same timing as the chunks. */
function levelArgs(videoPath: string, outPath: string): string[] {
  return [
    ...['-y', '-i', videoPath],
    ...['-filter_complex', `[0:a]aresample=${LEVEL_RATE},asetpts=PTS-STARTPTS[l]`, '-map', '[l]'],
    ...['-vn', '-ac', '1', '-c:a', 'pcm_s16le', '-f', 's16le', outPath],
  ];
}

interface LevelRequest {
  ffmpegPath: string;
  videoPath: string;
  tempDir: string;
  signal: AbortSignal;
}

export async function readLevels({
  ffmpegPath,
  videoPath,
  tempDir,
  signal,
}: LevelRequest): Promise<LevelCurve> {
  const path = join(tempDir, 'levels.pcm');
  try {
    await runProcess(ffmpegPath, levelArgs(videoPath, path), { signal, waitClose: true });
    return await readLevelFile(path, signal);
  } finally {
    // The file can have hundreds of megabytes, and the chunks need the space.
    await rm(path, { force: true }).catch(() => {});
  }
}
