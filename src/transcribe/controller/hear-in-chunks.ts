import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { rm } from '#kit/patient-files.ts';
import { failed } from '#shared/answer.ts';
import { stepFailed } from '../cancelled-error.ts';
import { sectionPrint, shiftWords } from '../transcribe-section.ts';
import type { RetimeFailure, TranscribeSection } from '../types.ts';
import { cutWav } from '../whisper/whisper-runner.ts';
import {
  type Chunk,
  type ChunkFolder,
  chunkCacheKey,
  keepCoreWords,
  mergeChunkWords,
  readChunk,
  writeChunk,
} from '../words/retime-chunks.ts';
import type { TimedWord } from '../words/word-timing.ts';
import type { ControllerContext } from './context.ts';
import type { HearLong } from './long-hearing.ts';
import type { RetimeCommand } from './retime-pass.ts';

/** Where finished chunks are stored, and the key that identifies a source there. */
export interface ChunkRecords {
  dir: string;
  fingerprintOf(videoPath: string): Promise<string>;
}

export interface ChunkReport {
  index: number;
  count: number;
  /** Length of the source. */
  seconds: number;
  /** True when the chunk came from an earlier run. */
  cached: boolean;
  ms: number;
}

/** Returns the file's size and time, which change with its content. */
async function statPrint(path: string): Promise<string> {
  const info = await stat(path).catch(() => null);
  return info ? `${info.size}:${Math.round(info.mtimeMs)}` : '';
}

interface ChunkedSound {
  plan: readonly Chunk[];
  chunkSeconds: number;
  whisper: RetimeCommand;
  /** The source and the sound file extracted from it. */
  videoPath: string;
  section: TranscribeSection | null;
  wavPath: string;
  tempDir: string;
  records?: ChunkRecords;
  hearLong: HearLong;
  /** Receives percent of the whole sound. */
  onProgress(percent: number): void;
  onChunk?: (report: ChunkReport) => void;
}

interface ChunkedHearing {
  timed: TimedWord[];
  chunks: number;
  cachedChunks: number;
  /** Folder of the stored chunks. It is deleted when the whole transcription has finished. */
  folder: ChunkFolder | null;
}

/** Finds chunks stored by earlier runs with the same settings. Returns null when nothing can be stored. */
async function findFolder(
  { manifest }: ControllerContext['model'],
  { records, whisper, videoPath, section, chunkSeconds }: ChunkedSound,
): Promise<ChunkFolder | null> {
  const fingerprint = await records?.fingerprintOf(videoPath).catch(() => null);
  if (!records || !fingerprint) return null;
  const { fileName, sha256, sizeBytes } = manifest;
  const key = chunkCacheKey({
    fingerprint: sectionPrint(fingerprint, section),
    modelFile: fileName,
    modelPrint: [sha256, sizeBytes, await statPrint(whisper.modelPath)].join(':'),
    enginePrint: await statPrint(whisper.binPath),
    language: whisper.language,
    chunkSeconds,
  });
  return { dir: records.dir, key };
}

/** Transcribes a sound in chunks, and skips those stored by an earlier run. */
export async function hearInChunks(
  { ffmpegPath, model }: Pick<ControllerContext, 'ffmpegPath' | 'model'>,
  sound: ChunkedSound,
): Promise<ChunkedHearing | RetimeFailure> {
  const { plan, wavPath, tempDir, hearLong, onProgress, onChunk } = sound;
  const { signal } = sound.whisper;
  const folder = await findFolder(model, sound);
  const total = plan.at(-1)!.core.end;
  let shown = 0;
  const show = (seconds: number) => {
    // The progress bar doesn't move back when a chunk starts again.
    shown = Math.max(shown, Math.min(100, Math.round((seconds / total) * 100)));
    onProgress(shown);
  };

  const hearChunk = async (chunk: Chunk): Promise<TimedWord[] | RetimeFailure> => {
    const { index, core, hear } = chunk;
    const outBase = join(tempDir, `chunk-${String(index).padStart(3, '0')}`);
    const chunkPath = `${outBase}.wav`;
    const seconds = hear.end - hear.start;
    try {
      await cutWav(ffmpegPath, wavPath, chunkPath, hear.start, seconds, signal);
    } catch (error) {
      return stepFailed('audio-failed', error, signal);
    }
    const words = await hearLong({
      wavPath: chunkPath,
      outBase,
      seconds,
      onProgress: (percent) => show(core.start + ((core.end - core.start) * percent) / 100),
    });
    if ('reason' in words) return words;
    const kept = keepCoreWords(shiftWords(words, hear.start), chunk, index === plan.length - 1);
    // A chunk that can't be stored only costs time: it is transcribed again after a stop.
    if (folder) await writeChunk(folder, chunk, kept).catch(() => {});
    await rm(chunkPath, { force: true }).catch(() => {});
    return kept;
  };

  const heard: TimedWord[][] = [];
  let cachedChunks = 0;
  for (const chunk of plan) {
    const startedAt = Date.now();
    const known = folder && (await readChunk(folder, chunk));
    if (signal.aborted) return failed('cancelled');
    const words = known ?? (await hearChunk(chunk));
    if ('reason' in words) return words;
    heard.push(words);
    if (known) cachedChunks += 1;
    const { index, core } = chunk;
    show(core.end);
    onChunk?.({
      index,
      count: plan.length,
      seconds: core.end - core.start,
      cached: known !== null,
      ms: Date.now() - startedAt,
    });
  }
  return { timed: mergeChunkWords(heard), chunks: plan.length, cachedChunks, folder };
}
