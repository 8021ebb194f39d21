import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import { createThumbCards } from '../cards/thumb-cards.ts';
import type { CutoutServices } from '../cutout/cutouts.ts';
import { createThumbFiles, type ThumbFileServices } from '../thumb-files.ts';

/** Files and cards on a data folder that lasts for one test. */
export function thumbFolder(own: Partial<ThumbFileServices> = {}, cutout: Partial<CutoutServices> = {}) {
  const userDataDir = mkdtempSync(join(tmpdir(), 'thumbs-'));
  onTestFinished(() => rmSync(userDataDir, { recursive: true, force: true }));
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

/** The fields of an answer that must be a good one. */
export async function good<Answer extends { ok: boolean }>(asked: Promise<Answer>) {
  const answer = await asked;
  if (!answer.ok) throw new Error(JSON.stringify(answer));
  return answer as Extract<Answer, { ok: true }>;
}
