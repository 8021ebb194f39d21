import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { sanitizeFileName } from '#media/export-name.ts';
import { DesktopError } from '#platform/desktop-error.ts';
import type { Core } from '../core.ts';
import { noWindowText } from './missing-programs.ts';
import { sampleFilm } from './sample-film.ts';
import { headlessModeOf } from './start-args.ts';

/** Ends a run that can't open its window: with one line where the reason is known, else with the whole error. */
export async function failToStart(
  { shell, os, brand, args }: Pick<Core, 'shell' | 'os' | 'brand' | 'args'>,
  error: unknown,
): Promise<void> {
  console.error(error instanceof DesktopError ? error.message : error);
  const text = shell.isPackaged && !headlessModeOf(args) && noWindowText(error);
  if (text) await os.showMessage(brand.displayName, text);
  shell.exit(1);
}

/** Without a display there is a film to look at all the same: that of the sample video. */
export async function startWithoutWindow(core: Core, error: unknown): Promise<void> {
  const { shell, slots, folders, mediaProbe } = core;
  const noDisplay = error instanceof DesktopError && error.code === 'no-display';
  const sampleDir = folders.getSampleAssetsDir();
  const payload = noDisplay ? await sampleFilm(sampleDir, mediaProbe).catch(() => null) : null;
  if (!payload || !slots.renderer) return failToStart(core, error);

  console.error(`${(error as Error).message} Rendering the short of the sample video instead …`);
  const folder = folders.shortsTempRoot();
  const path = join(folder, `${sanitizeFileName(payload.candidate?.title)}.mp4`);
  try {
    await mkdir(folder, { recursive: true });
    await slots.renderer.renderShortPayloadToFile(payload, path, { dropTempDir: true });
    console.log(path);
    shell.exit(0);
  } catch (failure) {
    await failToStart(core, failure);
  }
}
