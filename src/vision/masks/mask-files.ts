/** The masks that lie in a project's folder. A mask exists once its head does, which is written last. */

import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { StoredMask } from './person-mask.ts';

async function readMask(dir: string, stem: string): Promise<StoredMask | null> {
  const path = join(dir, `${stem}.pngs`);
  const head = JSON.parse(await readFile(join(dir, `${stem}.json`), 'utf8'));
  const { version, fingerprint, start, end, fps, frames, width, height } = head;
  const isValid =
    [version, fingerprint].every((text) => typeof text === 'string') &&
    [start, end, fps, frames, width, height].every(Number.isFinite) &&
    Math.min(end - start, fps, frames, width, height) > 0;
  return isValid ? { ...head, path, fileBytes: (await stat(path)).size } : null;
}

/** What can't be read counts as absent. */
export async function readPersonMaskMetas(dir: string): Promise<StoredMask[]> {
  const names = await readdir(dir).catch(() => []);
  const stems = names.filter((name) => name.endsWith('.json')).map((name) => name.slice(0, -'.json'.length));
  const masks = await Promise.all(stems.map((stem) => readMask(dir, stem).catch(() => null)));
  return masks.filter((mask) => mask !== null);
}
