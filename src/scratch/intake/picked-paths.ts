/**
 * Remembers which files the user has given to the application in this run. The page isn't trusted with the file system,
 * so only paths to these files are accepted from it.
 */
import { realpath } from 'node:fs/promises';
import { isAbsolute } from 'node:path';

/** Real paths. They are only kept in memory, and none is ever removed. */
export interface PickedPaths {
  scratchPickedPhotos: Set<string>;
  scratchPickedVideos: Set<string>;
}

export const createPickedPaths = (): PickedPaths => ({
  scratchPickedPhotos: new Set(),
  scratchPickedVideos: new Set(),
});

/** Lets the file system resolve links and "..", instead of changing the text of the path. */
export async function realPathOf(value: unknown): Promise<string | null> {
  return typeof value === 'string' && isAbsolute(value) ? realpath(value).catch(() => null) : null;
}

/** Ignores a path that doesn't exist. */
export async function addPicked(picked: Set<string>, path: unknown): Promise<void> {
  const real = await realPathOf(path);
  if (real) picked.add(real);
}

/** Returns the real path of a photo or video if it is in the set, else null. */
export async function pickedPhoto(picked: ReadonlySet<string>, value: unknown): Promise<string | null> {
  const real = await realPathOf(value);
  return real !== null && picked.has(real) ? real : null;
}

/** Returns the real paths of those files that are in the set. */
export async function allPicked(picked: ReadonlySet<string>, values: readonly unknown[]): Promise<string[]> {
  const real = await Promise.all(values.map((value) => pickedPhoto(picked, value)));
  return real.filter((path) => path !== null);
}
