/**
 * Checks every path that the page or a project file names before a program uses it. ffmpeg would download an address,
 * read "-…" as an option and wait forever on a pipe, so only absolute paths of regular files are accepted.
 */
import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { fileExists } from '#kit/file-facts.ts';

const NO_SOURCE_TEXT = '원본 영상을 찾을 수 없어요';

/** Returns null for a path that isn't accepted. */
export async function sourceFileStats(path: unknown): Promise<Stats | null> {
  const stats = typeof path === 'string' && isAbsolute(path) ? await stat(path).catch(() => null) : null;
  return stats?.isFile() ? stats : null;
}

/** Rejects for a path that isn't accepted. */
export async function requireSourceFile(path: unknown): Promise<Stats> {
  const stats = await sourceFileStats(path);
  if (!stats) throw new Error(NO_SOURCE_TEXT);
  return stats;
}

/**
 * For callers that handle missing files themselves. A path that doesn't exist is accepted too, since nothing can be
 * read there.
 */
export async function isSourceFileOrGone(path: unknown): Promise<boolean> {
  if (typeof path !== 'string' || !isAbsolute(path)) return false;
  return (await sourceFileStats(path)) !== null || !(await fileExists(path));
}
