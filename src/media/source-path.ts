/**
 * The one check of a path that the page or a project file names, before a program gets it. ffmpeg would fetch an
 * address, take "-…" for an option and wait for ever on a pipe: only the absolute path of a regular file passes.
 */
import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { fileExists } from '#kit/file-facts.ts';

const NO_SOURCE_TEXT = '원본 영상을 찾을 수 없어요';

/** Null for whatever doesn't pass. */
export async function sourceFileStats(path: unknown): Promise<Stats | null> {
  const stats = typeof path === 'string' && isAbsolute(path) ? await stat(path).catch(() => null) : null;
  return stats?.isFile() ? stats : null;
}

/** Fails for whatever doesn't pass. */
export async function requireSourceFile(path: unknown): Promise<Stats> {
  const stats = await sourceFileStats(path);
  if (!stats) throw new Error(NO_SOURCE_TEXT);
  return stats;
}

/** For callers with an answer of their own for a file that is gone: such a path passes too, as it leads nowhere. */
export async function isSourceFileOrGone(path: unknown): Promise<boolean> {
  if (typeof path !== 'string' || !isAbsolute(path)) return false;
  return (await sourceFileStats(path)) !== null || !(await fileExists(path));
}
