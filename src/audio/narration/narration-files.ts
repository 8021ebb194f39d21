/**
 * Manages the narration sounds for films. Sentences are joined into one file with a recipe beside it. If the joined
 * file was deleted, it is made again from the recipe, as long as its sentences exist.
 */
import { existsSync } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { replaceFile, replaceThrough } from '#kit/atomic-file.ts';
import { HANG_MS, runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { jsonOf } from '#server/http-call.ts';
import { createNarrationGate } from './narration-gate.ts';
import {
  isStitchName,
  partNameOf,
  readRecipe,
  recipeNameOf,
  type StitchRecipe,
  stitchArgs,
  stitchName,
} from './narration-stitch.ts';
import { recordStitch, touchNarrationFile } from './tts-cache.ts';

type StitchAnswer = { ok: true; path: string; cached: boolean } | { ok: false; reason: 'failed' };

interface NarrationFileServices {
  getTtsDir: () => string;
  resolveMediaBinary: ResolveMediaBinary;
}

export type NarrationFiles = ReturnType<typeof createNarrationFiles>;

export function createNarrationFiles({ getTtsDir, resolveMediaBinary }: NarrationFileServices) {
  const gate = createNarrationGate({ getTtsDir });
  const narrationStitchJobs = new Map<string, Promise<StitchAnswer>>();

  async function runNarrationStitchOnce(recipe: StitchRecipe, name: string): Promise<StitchAnswer> {
    const dir = getTtsDir();
    const path = join(dir, name);
    for (const sentence of recipe.inputs) touchNarrationFile(sentence.path);
    await mkdir(dir, { recursive: true });
    await replaceFile(join(dir, recipeNameOf(name)), JSON.stringify(recipe));
    if (existsSync(path)) {
      touchNarrationFile(path);
      return { ok: true, path, cached: true };
    }
    await replaceThrough(path, join(dir, partNameOf(name, process.pid)), (part) =>
      runProcess(resolveMediaBinary('ffmpeg'), stitchArgs(recipe, part), {
        timeoutMs: HANG_MS,
        killSignal: 'SIGKILL',
      }),
    );
    recordStitch(dir, basename(name, '.m4a'), recipe.totalSeconds);
    return { ok: true, path, cached: false };
  }

  /** Stage, render and page may request the same track at once, but it is written only once. */
  function runNarrationStitch(recipe: StitchRecipe, name = stitchName(recipe)): Promise<StitchAnswer> {
    const running =
      narrationStitchJobs.get(name) ??
      runNarrationStitchOnce(recipe, name)
        .catch((): StitchAnswer => ({ ok: false, reason: 'failed' }))
        .finally(() => narrationStitchJobs.delete(name));
    narrationStitchJobs.set(name, running);
    return running;
  }

  return {
    ...gate,
    runNarrationStitch,

    /** "gone" means that the file was a narration but can't be made again. */
    async ensureNarrationFile(path: unknown): Promise<'ok' | 'outside' | 'gone'> {
      if (gate.isNarrationPathAllowed(path)) {
        touchNarrationFile(path);
        return 'ok';
      }
      if (!gate.isInTtsDir(path)) return 'outside';
      const name = basename(path);
      if (!isStitchName(name)) return 'gone';
      const kept = await readFile(join(getTtsDir(), recipeNameOf(name))).catch(() => null);
      const recipe = readRecipe(jsonOf(kept));
      if (!recipe?.inputs.every((sentence) => gate.isNarrationPathAllowed(sentence.path))) return 'gone';
      // Projects know the track by this name. Its recipe would give another one after the user's data has moved.
      return (await runNarrationStitch(recipe, name)).ok ? 'ok' : 'gone';
    },
  };
}
