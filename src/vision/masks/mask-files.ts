/**
 * Manages the masks in a project's folder. A mask exists only once its description file does, which is written last.
 */

import { open, readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { rm } from '#kit/patient-files.ts';
import { MASK_VERSION, type StoredMask, wholePngs } from './person-mask.ts';

async function readMask(dir: string, stem: string): Promise<StoredMask | null> {
  const path = join(dir, `${stem}.pngs`);
  const head = JSON.parse(await readFile(join(dir, `${stem}.json`), 'utf8'));
  const { version, fingerprint, start, end, fps, frames, width, height } = head;
  const isValid =
    [version, fingerprint].every((text) => typeof text === 'string') &&
    [start, end, fps, frames, width, height].every(Number.isFinite) &&
    Math.min(end - start, fps, frames, width, height) > 0;
  if (!isValid) return null;
  const { size: fileBytes, mtimeMs } = await stat(path);
  return { ...head, stem, path, fileBytes, mtimeMs };
}

/** An unreadable mask counts as missing. */
export async function readPersonMaskMetas(dir: string): Promise<StoredMask[]> {
  const names = await readdir(dir).catch(() => []);
  const stems = names.filter((name) => name.endsWith('.json')).map((name) => name.slice(0, -'.json'.length));
  const masks = await Promise.all(stems.map((stem) => readMask(dir, stem).catch(() => null)));
  return masks.filter((mask) => mask !== null);
}

/** Far more than one frame needs. */
const WINDOW_BYTES = 2 ** 22;

/** Returns where each frame begins in a mask's file, which may be too long to be read as a whole. */
export async function maskFrameStarts(path: string): Promise<number[]> {
  const file = await open(path);
  try {
    const starts: number[] = [];
    const window = Buffer.alloc(WINDOW_BYTES);
    for (let at = 0; ; ) {
      const { bytesRead } = await file.read(window, 0, WINDOW_BYTES, at);
      const frames = wholePngs(window.subarray(0, bytesRead));
      const last = frames.at(-1);
      if (!last) return starts;
      for (const [offset] of frames) starts.push(at + offset);
      at += last[0] + last[1];
    }
  } finally {
    await file.close();
  }
}

const removeAll = (dir: string, names: string[]) =>
  Promise.allSettled(names.map((name) => rm(join(dir, name))));

export const removePersonMaskStem = (dir: string, stem: string) =>
  removeAll(dir, [`${stem}.json`, `${stem}.pngs`]);

/** Removes masks that are incomplete, from another source or made by another version. Returns the remaining ones. */
export async function sweepMaskFolder(dir: string, fingerprint: string): Promise<StoredMask[]> {
  const masks = (await readPersonMaskMetas(dir)).filter(
    (mask) => mask.fingerprint === fingerprint && mask.version === MASK_VERSION,
  );
  const kept = new Set(masks.flatMap(({ stem }) => [`${stem}.json`, `${stem}.pngs`]));
  const own = (await readdir(dir)).filter((name) => /\.(pngs(\.part)?|json(\.tmp)?)$/.test(name));
  await removeAll(
    dir,
    own.filter((name) => !kept.has(name)),
  );
  return masks;
}
