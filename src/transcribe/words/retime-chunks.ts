// Divides a long source into chunks and stores each finished one, so that a stop loses at most one chunk.
import { createHash, randomBytes } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import { pruneFolder } from '#kit/prune-folder.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import type { RetimeWindow } from '../types.ts';
import { normalize, type TimedWord } from './word-timing.ts';

/** When false, every source is transcribed in one piece, whatever its length. */
export const RETIME_CHUNKS_ON = false;
export const RETIME_CHUNK_SECONDS = 600;
const RETIME_CHUNK_OVER_SECONDS = 1800;
/** Seconds transcribed on both sides of a chunk, so that every word has its context. */
const RETIME_CHUNK_PAD_SECONDS = 10;
const RETIME_CHUNK_TAIL_MIN_SECONDS = 120;
/** Version of the chunk times and of the stored files. */
const RETIME_CHUNK_VERSION = 'chunk-v1';
const RETIME_CHUNK_KEEP_MS = 7 * 24 * 60 * 60 * 1000;
const BOUNDARY_TWIN_SECONDS = 0.5;

export interface Chunk {
  index: number;
  /** The part whose words are taken from this chunk. */
  core: RetimeWindow;
  /** The part that is transcribed, including the context. */
  hear: RetimeWindow;
}

// ── Planning and merging ──────────────────────────────────────────────────────────────────────────────────

/** Returns no chunks when the sound should be transcribed in one piece. */
export function chunkPlan(duration: number, chunkSeconds = RETIME_CHUNK_SECONDS): Chunk[] {
  if (!(duration > RETIME_CHUNK_OVER_SECONDS) || !(chunkSeconds > 0 && Number.isFinite(chunkSeconds))) {
    return [];
  }
  const cores: RetimeWindow[] = [];
  for (let start = 0; start < duration; start += chunkSeconds) {
    cores.push({ start, end: Math.min(start + chunkSeconds, duration) });
  }
  const tail = cores.at(-1)!;
  if (cores.length > 1 && tail.end - tail.start < RETIME_CHUNK_TAIL_MIN_SECONDS) {
    cores.pop();
    cores.at(-1)!.end = duration;
  }
  return cores.map((core, index) => ({
    index,
    core,
    hear: {
      start: Math.max(0, core.start - RETIME_CHUNK_PAD_SECONDS),
      end: Math.min(duration, core.end + RETIME_CHUNK_PAD_SECONDS),
    },
  }));
}

/** Returns the words that belong to a chunk, without those of its context. */
export function keepCoreWords<Word extends TimedWord>(
  words: readonly Word[],
  { core }: Chunk,
  isLast: boolean,
): Word[] {
  return words.filter(({ start }) => start >= core.start && (isLast ? start <= core.end : start < core.end));
}

const isTwin = (one: TimedWord, other: TimedWord) =>
  normalize(one.text) !== '' &&
  normalize(one.text) === normalize(other.text) &&
  Math.abs(one.start - other.start) <= BOUNDARY_TWIN_SECONDS;

/** Returns all words in order of time. A word found on both sides of a boundary is kept once. */
export function mergeChunkWords(chunks: readonly (readonly TimedWord[])[]): TimedWord[] {
  const merged: TimedWord[] = [];
  for (const words of chunks) {
    const before = merged.at(-1);
    for (const [place, { text, start, end }] of words.entries()) {
      if (place === 0 && before && isTwin(before, words[0]!)) continue;
      const from = Math.max(merged.at(-1)?.start ?? 0, start);
      merged.push({ text, start: from, end: Math.max(from, end) });
    }
  }
  return merged;
}

// ── Stored chunks ─────────────────────────────────────────────────────────────────────────────────────────

interface ChunkKeyParts {
  fingerprint: string;
  modelFile: string;
  modelPrint: string;
  enginePrint: string;
  language: string;
  chunkSeconds: number;
}

/** The result depends on all these values, so a change of any of them leads to a new folder. */
export function chunkCacheKey(parts: ChunkKeyParts): string {
  const { fingerprint, modelFile, modelPrint, enginePrint, language, chunkSeconds } = parts;
  const text = [
    ...[fingerprint, modelFile, modelPrint, enginePrint, language],
    ...[chunkSeconds, RETIME_CHUNK_PAD_SECONDS, RETIME_CHUNK_VERSION],
  ].join('|');
  return createHash('sha256').update(text).digest('hex').slice(0, 32);
}

/** Folder with the finished chunks of one transcription. */
export interface ChunkFolder {
  dir: string;
  key: string;
}

/** Throws when the key isn't a plain name, because it could point outside the folder. */
function pathOf({ dir, key }: ChunkFolder): string {
  if (!isValidId(key)) throw new Error('not the key of a hearing');
  return join(dir, key);
}

const recordPath = (folder: ChunkFolder, { index }: Chunk) =>
  join(pathOf(folder), `chunk-${String(index).padStart(3, '0')}.json`);

function isTimedWord(value: unknown): value is TimedWord {
  const { text, start, end } = asRecord(value) ?? {};
  return typeof text === 'string' && Number.isFinite(start) && Number.isFinite(end);
}

/** Returns null for a chunk that must still be transcribed. */
export async function readChunk(folder: ChunkFolder, chunk: Chunk): Promise<TimedWord[] | null> {
  try {
    const { v, index, core, words } = JSON.parse(await readFile(recordPath(folder, chunk), 'utf8'));
    const fits =
      v === RETIME_CHUNK_VERSION &&
      index === chunk.index &&
      core.start === chunk.core.start &&
      core.end === chunk.core.end;
    return fits && Array.isArray(words) && words.every(isTimedWord) ? words : null;
  } catch {
    return null;
  }
}

export async function writeChunk(
  folder: ChunkFolder,
  chunk: Chunk,
  words: readonly TimedWord[],
): Promise<void> {
  const path = recordPath(folder, chunk);
  await mkdir(pathOf(folder), { recursive: true });
  const record = {
    v: RETIME_CHUNK_VERSION,
    index: chunk.index,
    core: chunk.core,
    words: words.map(({ text, start, end }) => ({ text, start, end })),
  };
  await replaceFile(path, JSON.stringify(record), {
    temporaryPath: `${path}.${process.pid}-${randomBytes(4).toString('hex')}.tmp`,
  });
}

/** Removes the chunks of a finished transcription. */
export async function dropChunks(folder: ChunkFolder): Promise<void> {
  await rm(pathOf(folder), { recursive: true, force: true }).catch(() => {});
}

/** Removes folders that were unchanged for a week. Returns their number. */
export const pruneChunks = (dir: string): Promise<number> => pruneFolder(dir, RETIME_CHUNK_KEEP_MS);
