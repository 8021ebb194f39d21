/**
 * The page is not trusted with the file system: a path from it is used only when it leads to a file that the user
 * gave to the read channel in this run.
 */
import { realpath } from 'node:fs/promises';
import { isAbsolute } from 'node:path';

/** Real paths. In memory only, and only ever added to. */
export interface PickedPaths {
  scratchPickedPhotos: Set<string>;
  scratchPickedVideos: Set<string>;
}

export const createPickedPaths = (): PickedPaths => ({
  scratchPickedPhotos: new Set(),
  scratchPickedVideos: new Set(),
});

/** Links and ".." are resolved by the file system, never by folding the text. */
export async function realPathOf(value: unknown): Promise<string | null> {
  return typeof value === 'string' && isAbsolute(value) ? realpath(value).catch(() => null) : null;
}

/** A path that leads nowhere is passed over. */
export async function addPicked(picked: Set<string>, path: unknown): Promise<void> {
  const real = await realPathOf(path);
  if (real) picked.add(real);
}

/** The real path of a photo or a video when it is in the set, else null. */
export async function pickedPhoto(picked: ReadonlySet<string>, value: unknown): Promise<string | null> {
  const real = await realPathOf(value);
  return real !== null && picked.has(real) ? real : null;
}
