// Limits the size of the narration folder, and stores the lengths of its sounds. The sounds used last are deleted last.
//
// The list of lengths is read, changed and written synchronously, so that two sentences never overwrite each other's
// entry.
import { readdirSync, readFileSync, statSync, utimesSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import { replacePrivateFileSync, sweepKilledCopies, sweepTemporaryFiles } from '#kit/atomic-file.ts';
import { unlessMissing } from '#kit/file-facts.ts';
import { rmSync } from '#kit/patient-files.ts';
import { jsonOf } from '#server/http-call.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { TtsRequest } from '#shared/speech.ts';
import { RECIPE_NAME, readRecipe, STITCH_NAME } from './narration-stitch.ts';
import type { SpokenSentence } from './requests.ts';
import type { TtsClient } from './tts-client.ts';

const MAX_CACHE_FILES = 200;
const MAX_AI_VOICES = 500;
export const MAX_DUBBED_LINES = 1000;
const MAX_STITCH_FILES = 40;
const MAX_STITCH_RECIPES = 1000;
const MAX_INLINE_AUDIO_BYTES = 2 * 1024 * 1024;
const STALE_PART_MS = 3_600_000;
const PENDING_WAV_MAX_AGE_MS = 7 * 24 * 3_600_000;

const CACHE_FILE = /^(?!ai-).*\.mp3$/;
/** What `ai/voice` has made. It was paid for, and may wait at its clip, so other sentences don't take its place. */
const AI_VOICE = /^ai-(?!line-).*\.mp3$/;
/** The sounds from which dubs and changed voices are joined. Without one, a corrected clip orders it again. */
const DUBBED_LINE = /^ai-line-.*\.mp3$/;
const PART_NAME = /\.part$/;
const STYLE_TEMP_NAME = /^\.style-[0-9a-f]{12}\.(?:wav|mp3)$/;
const PENDING_WAV_NAME = /^[0-9a-f]{40}\.wav(?:\.json)?$/;

/** Ignores errors, so that a failed clean-up never affects the work before it. */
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

/** Returns all files except the `keep` ones that were used last. */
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

/** Returns the names of the deleted files. */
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

/** If the length isn't stored, the page just measures the sound again. */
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

/** Joined tracks can always be deleted, because they are made again from their recipes. */
export function recordStitch(dir: string, stem: string, seconds: number): void {
  pruneOlderThan(dir, PART_NAME, STALE_PART_MS);
  noteSeconds(dir, { [stem]: seconds }, pruneOldest(dir, STITCH_NAME, MAX_STITCH_FILES));
}

/** The names of the sentences from which a track is made. Rejects when its recipe can't be read now. */
async function sentencesOf(recipePath: string): Promise<string[]> {
  const recipe = readRecipe(jsonOf(await readFile(recipePath).catch(unlessMissing)));
  return recipe?.inputs.map(({ path }) => basename(path)) ?? [];
}

/**
 * Deletes old sentences. They were paid for, and without them and its recipe a track can't be made again. So everything
 * that saved projects use is kept, however much it is, and so are the sentences of every recipe: a clip can have its earlier
 * voices back, which no project names. `inUse` returns null when it can't tell what projects use.
 */
export async function pruneSentences(
  dir: string,
  inUse: (paths: readonly string[]) => Promise<ReadonlySet<string> | null>,
): Promise<void> {
  const oldest = [
    ...oldestOf(dir, CACHE_FILE, MAX_CACHE_FILES),
    ...oldestOf(dir, AI_VOICE, MAX_AI_VOICES),
    ...oldestOf(dir, DUBBED_LINE, MAX_DUBBED_LINES),
    ...oldestOf(dir, RECIPE_NAME, MAX_STITCH_RECIPES),
  ];
  /** Projects refer to the track, never to its recipe. */
  const soundOf = (name: string) => join(dir, name.replace(/\.json$/, '.m4a'));
  const used = oldest.length > 0 && (await inUse(oldest.map(({ name }) => soundOf(name))));
  if (!used) return;
  // A file that was requested meanwhile is about to be used, so it stays.
  const idle = oldest.filter(({ name, at }) => !used.has(soundOf(name)) && usedAt(dir, name) === at);
  const old = new Set(idle.map(({ name }) => name));
  const recipes = namesIn(dir, RECIPE_NAME).filter((name) => !old.has(name));
  const needed = await Promise.all(recipes.map((name) => sentencesOf(join(dir, name)))).catch(() => null);
  if (!needed) return;
  for (const name of needed.flat()) old.delete(name);
  for (const name of old) remove(dir, name);
  noteSeconds(dir, {}, [...old]);
}

/** Must run at the start, when nothing is being converted or written. */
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
