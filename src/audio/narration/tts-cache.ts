// Keeps the narration folder small, and knows how long its sounds are. What was used last is deleted last.
//
// The manifest is read, changed and written in one go, so that two sentences never write over each other's entry.
import { readdirSync, readFileSync, rmSync, statSync, utimesSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { replacePrivateFileSync, sweepKilledCopies, sweepTemporaryFiles } from '#kit/atomic-file.ts';
import { jsonOf } from '#server/http-call.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { TtsRequest } from '#shared/speech.ts';
import { RECIPE_NAME, STITCH_NAME } from './narration-stitch.ts';
import type { SpokenSentence } from './requests.ts';
import type { TtsClient } from './tts-client.ts';

const MAX_CACHE_FILES = 200;
const MAX_STITCH_FILES = 40;
const MAX_STITCH_RECIPES = 1000;
const MAX_INLINE_AUDIO_BYTES = 2 * 1024 * 1024;
const STALE_PART_MS = 3_600_000;
const PENDING_WAV_MAX_AGE_MS = 7 * 24 * 3_600_000;

const CACHE_FILE = /\.mp3$/;
const PART_NAME = /\.part$/;
const STYLE_TEMP_NAME = /^\.style-[0-9a-f]{12}\.(?:wav|mp3)$/;
const PENDING_WAV_NAME = /^[0-9a-f]{40}\.wav(?:\.json)?$/;

/** Tidying up never fails what it follows. */
function attempt<Value>(work: () => Value): Value | null {
  try {
    return work();
  } catch {
    return null;
  }
}

export function touchNarrationFile(path: string): void {
  const now = new Date();
  attempt(() => utimesSync(path, now, now));
}

const namesIn = (dir: string, pattern: RegExp) =>
  (attempt(() => readdirSync(dir)) ?? []).filter((name) => pattern.test(name));
const usedAt = (dir: string, name: string) => attempt(() => statSync(join(dir, name)).mtimeMs);
const remove = (dir: string, name: string) => attempt(() => rmSync(join(dir, name)));

/** All but those that were used last. */
function oldestOf(dir: string, pattern: RegExp, keep: number): { name: string; at: number }[] {
  const names = namesIn(dir, pattern);
  if (names.length <= keep) return [];
  return names
    .flatMap((name) => {
      const at = usedAt(dir, name);
      return at === null ? [] : { name, at };
    })
    .sort((one, other) => other.at - one.at)
    .slice(keep);
}

/** Answers the names that had to go. */
function pruneOldest(dir: string, pattern: RegExp, keep: number): string[] {
  const names = oldestOf(dir, pattern, keep).map(({ name }) => name);
  for (const name of names) remove(dir, name);
  return names;
}

function pruneOlderThan(dir: string, pattern: RegExp, ageMs: number): void {
  for (const name of namesIn(dir, pattern))
    if (Date.now() - (usedAt(dir, name) ?? Date.now()) >= ageMs) remove(dir, name);
}

const manifestPathOf = (dir: string) => join(dir, 'manifest.json');
const readManifest = (dir: string) =>
  asRecord(jsonOf(attempt(() => readFileSync(manifestPathOf(dir))))) ?? {};

/** Without its entry a sound is only measured again by the page. */
function noteSeconds(
  dir: string,
  sounds: Readonly<Record<string, number | undefined>>,
  pruned: readonly string[] = [],
): void {
  const manifest = { ...readManifest(dir), ...sounds };
  for (const name of pruned) delete manifest[parse(name).name];
  const path = manifestPathOf(dir);
  attempt(() => replacePrivateFileSync(path, JSON.stringify(manifest), `${path}.${process.pid}.tmp`));
}

/** Any track may go: it is made again from its recipe. */
export function recordStitch(dir: string, stem: string, seconds: number): void {
  pruneOlderThan(dir, PART_NAME, STALE_PART_MS);
  noteSeconds(dir, { [stem]: seconds }, pruneOldest(dir, STITCH_NAME, MAX_STITCH_FILES));
}

/**
 * Sentences were paid for, and without them and its recipe a track can't be made again: what saved work names stays,
 * however much it is. `inUse` answers null when that can't be told.
 */
export async function pruneSentences(
  dir: string,
  inUse: (paths: readonly string[]) => Promise<ReadonlySet<string> | null>,
): Promise<void> {
  const oldest = [
    ...oldestOf(dir, CACHE_FILE, MAX_CACHE_FILES),
    ...oldestOf(dir, RECIPE_NAME, MAX_STITCH_RECIPES),
  ];
  /** Projects name the track, never its recipe. */
  const soundOf = (name: string) => join(dir, name.replace(/\.json$/, '.m4a'));
  const used = oldest.length > 0 && (await inUse(oldest.map(({ name }) => soundOf(name))));
  if (!used) return;
  // One that was asked for meanwhile is about to be used.
  const idle = oldest.filter(({ name, at }) => !used.has(soundOf(name)) && usedAt(dir, name) === at);
  const names = idle.map(({ name }) => name);
  for (const name of names) remove(dir, name);
  noteSeconds(dir, {}, names);
}

/** For the start, when nothing is being converted or written. */
export async function removeStaleStyleTemps(dir: string): Promise<void> {
  for (const name of namesIn(dir, STYLE_TEMP_NAME)) remove(dir, name);
  pruneOlderThan(dir, PENDING_WAV_NAME, PENDING_WAV_MAX_AGE_MS);
  await Promise.all([sweepKilledCopies(dir), sweepTemporaryFiles(dir)]);
}

export async function speakWithCache(
  client: Pick<TtsClient, 'speak'>,
  request: TtsRequest,
): Promise<OkAnswer<SpokenSentence>> {
  const spoken = await client.speak(request);
  if (!spoken.ok) return spoken;
  const { dir, name: key } = parse(spoken.path);
  touchNarrationFile(spoken.path);
  if (!spoken.cached) noteSeconds(dir, { [key]: spoken.seconds });
  const seconds = spoken.seconds ?? finiteNumber(readManifest(dir)[key]) ?? 0;
  const bytes = await readFile(spoken.path).catch(() => null);
  const isSmall = bytes && bytes.length <= MAX_INLINE_AUDIO_BYTES;
  return { ...spoken, seconds, ...(isSmall && { audioBase64: bytes.toString('base64') }) };
}
