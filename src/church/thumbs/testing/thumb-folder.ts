import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import { createThumbCards } from '../cards/thumb-cards.ts';
import type { CutoutServices } from '../cutout/cutouts.ts';
import { createThumbFiles, type ThumbFileServices } from '../thumb-files.ts';

/** Creates the stores for files and cards in a data folder that exists for one test. */
export function thumbFolder(own: Partial<ThumbFileServices> = {}, cutout: Partial<CutoutServices> = {}) {
  const userDataDir = mkdtempSync(join(tmpdir(), 'thumbs-'));
  onTestFinished(() => rm(userDataDir, { recursive: true, force: true, maxRetries: 9 }));
  const files = createThumbFiles(
    {
      userDataDir,
      ffmpegPath: () => 'ffmpeg',
      runFfmpeg: (args, options) => runProcess('ffmpeg', args, options),
      workerPath: (name) => name,
      resolveManifest: (manifest) => manifest,
      exportDir: async () => join(userDataDir, 'out'),
      reveal() {},
      isAllowedImagePath: () => false,
      isAllowedMarkPath: () => false,
      sourceAllowed: async () => false,
      ...own,
    },
    cutout,
  );
  return {
    files,
    cards: createThumbCards({ userDataDir, forgetPhotos: files.forget, now: () => 1000 }),
    inData: (...names: string[]) => join(userDataDir, ...names),
    photosDir: join(userDataDir, 'church-thumb', 'photos'),
  };
}

/** Returns the fields of an answer, and fails the test when it isn't ok. */
export async function good<Answer extends { ok: boolean }>(asked: Promise<Answer>) {
  const answer = await asked;
  if (!answer.ok) throw new Error(JSON.stringify(answer));
  return answer as Extract<Answer, { ok: true }>;
}
