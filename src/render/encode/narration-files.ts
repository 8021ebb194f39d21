/**
 * The narration sounds that films read. Sentences are joined into one file, beside which a recipe lies: a joined file
 * that was cleared away is made again from it, as long as its sentences are there.
 */
import { existsSync } from 'node:fs';
import { mkdir, readFile, rename, rm, utimes, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { createNarrationGate, StitchAnswer, StitchInput } from '#audio/narration-gate.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { normalizeNarration } from './sound-inputs.ts';

const STITCH_TIMEOUT_MS = 60_000;

/** How joined narrations are named and made. */
export interface StitchRules {
  isStitchName(name: string): boolean;
  recipeNameOf(name: string): string;
  partNameOf(name: string, pid: number): string;
  /** What a recipe tells to join; null when it is damaged or another file's. */
  recipeFor(name: string, recipe: unknown): StitchInput | null;
  stitchArgs(input: StitchInput & { out: string }): string[];
}

export interface NarrationStitcherOptions {
  getTtsDir: () => string;
  resolveMediaBinary: ResolveMediaBinary;
  rules: StitchRules;
  /** Notes the length of a new file and clears old ones away. Never fails. */
  recordStitch: (stem: string, totalSeconds: number) => Promise<unknown>;
}

/** What was used last is deleted last. */
async function touch(path: string): Promise<void> {
  const now = new Date();
  await utimes(path, now, now).catch(() => {});
}

/** Joins once. Whoever may ask at the same time as others asks the narration gate. */
export function createNarrationStitcher(options: NarrationStitcherOptions) {
  const { getTtsDir, resolveMediaBinary, rules, recordStitch } = options;
  return async function runNarrationStitchOnce(input: StitchInput, name: string): Promise<StitchAnswer> {
    const dir = getTtsDir();
    const path = join(dir, name);
    const part = join(dir, rules.partNameOf(name, process.pid));
    try {
      await Promise.all(input.inputs.map((sentence) => touch(sentence.path)));
      await mkdir(dir, { recursive: true });
      await writeFile(join(dir, rules.recipeNameOf(name)), JSON.stringify(input));
      if (existsSync(path)) {
        await touch(path);
        return { ok: true, path, cached: true };
      }
      await runProcess(resolveMediaBinary('ffmpeg'), rules.stitchArgs({ ...input, out: part }), {
        timeoutMs: STITCH_TIMEOUT_MS,
        killSignal: 'SIGKILL',
      });
      await rename(part, path);
    } catch {
      await rm(part, { force: true });
      return { ok: false, reason: 'failed' };
    }
    await recordStitch(basename(name, '.m4a'), input.totalSeconds);
    return { ok: true, path, cached: false };
  };
}

/** What the render plan asks before it reads a narration. Without rules none that is gone can be made again. */
export function createNarrationFiles(gate: ReturnType<typeof createNarrationGate>, rules?: StitchRules) {
  const { isNarrationPathAllowed } = gate;
  return {
    normalizeNarration: (value: unknown) => normalizeNarration(value, isNarrationPathAllowed),

    /** "gone": it was one of ours and can't be made again. */
    async ensureNarrationFile(path: unknown): Promise<'ok' | 'outside' | 'gone'> {
      if (isNarrationPathAllowed(path)) {
        gate.touchNarrationFile(path);
        return 'ok';
      }
      if (!gate.isInTtsDir(path)) return 'outside';
      const name = basename(path);
      if (!rules?.isStitchName(name)) return 'gone';
      const recipe = await readFile(join(dirname(path), rules.recipeNameOf(name)), 'utf8')
        .then(JSON.parse)
        .catch(() => null);
      const input = rules.recipeFor(name, recipe);
      if (!input?.inputs.every((sentence) => isNarrationPathAllowed(sentence.path))) return 'gone';
      const { ok } = await gate.runNarrationStitch(input);
      return ok && isNarrationPathAllowed(path) ? 'ok' : 'gone';
    },
  };
}
