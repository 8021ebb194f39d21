// A long source can be heard in chunks, each kept on the disk as soon as it is finished, so that a stop costs one chunk
// at the most.
import { createHash, randomBytes } from 'node:crypto';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { pruneFolder } from '#kit/prune-folder.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import type { RetimeWindow } from '../types.ts';
import { normalize, type TimedWord } from './word-timing.ts';

/** Off: sources are heard whole, whatever their length. */
export const RETIME_CHUNKS_ON = false;
export const RETIME_CHUNK_SECONDS = 600;
const RETIME_CHUNK_OVER_SECONDS = 1800;
/** Heard on both sides of a chunk, so that no word stands without its neighbours. */
const RETIME_CHUNK_PAD_SECONDS = 10;
const RETIME_CHUNK_TAIL_MIN_SECONDS = 120;
/** Of the arithmetic and of the files. */
const RETIME_CHUNK_VERSION = 'chunk-v1';
const RETIME_CHUNK_KEEP_MS = 7 * 24 * 60 * 60 * 1000;
const BOUNDARY_TWIN_SECONDS = 0.5;

export interface Chunk {
  index: number;
  /** The stretch for whose words it answers. */
  core: RetimeWindow;
  /** The stretch that is heard. */
  hear: RetimeWindow;
}

// ── Arithmetic ──────────────────────────────────────────────────────────────────────────────────────────

/** Empty when the sound is to be heard whole. */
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

/** The words for which a chunk answers, of all that were heard in it. */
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

/** All words in order of time. One that was heard on both sides of a boundary stays once. */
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

// ── Records ─────────────────────────────────────────────────────────────────────────────────────────────

interface ChunkKeyParts {
  fingerprint: string;
  modelFile: string;
  modelPrint: string;
  enginePrint: string;
  language: string;
  chunkSeconds: number;
}

/** What is heard depends on all of these, so any change of one leads to a fresh folder. */
export function chunkCacheKey(parts: ChunkKeyParts): string {
  const { fingerprint, modelFile, modelPrint, enginePrint, language, chunkSeconds } = parts;
  const text = [
    ...[fingerprint, modelFile, modelPrint, enginePrint, language],
    ...[chunkSeconds, RETIME_CHUNK_PAD_SECONDS, RETIME_CHUNK_VERSION],
  ].join('|');
  return createHash('sha256').update(text).digest('hex').slice(0, 32);
}

/** The finished chunks of one hearing. */
export interface ChunkFolder {
  dir: string;
  key: string;
}

/** Fails for a key that is no plain name: it would lead out of the folder. */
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

/** Null for a chunk that has to be heard. */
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

/** For a hearing that has reached its end: the next one starts afresh. */
export async function dropChunks(folder: ChunkFolder): Promise<void> {
  await rm(pathOf(folder), { recursive: true, force: true }).catch(() => {});
}

/** Removes what nobody has added to for a week. Answers how much that was. */
export const pruneChunks = (dir: string, now?: number): Promise<number> =>
  pruneFolder(dir, RETIME_CHUNK_KEEP_MS, now);
