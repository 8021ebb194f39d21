// Writes, checks and cleans the thumbnail folders. Links in them are never followed.
import { randomBytes } from 'node:crypto';
import { copyFile, lstat, mkdir, readdir, readFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';

export const hiddenName = (name: string, ending: string) =>
  `.${name}.${process.pid}.${randomBytes(6).toString('hex')}.${ending}`;

/** Names of files left by interrupted writes, both of records and of pictures made by ffmpeg. */
export const LEFTOVER_RE = /^\..*\.tmp(\.png)?$/;

export async function writeAtomic(path: string, content: string | Uint8Array): Promise<void> {
  const dir = dirname(path);
  await mkdir(dir, { recursive: true });
  await replaceFile(path, content, { temporaryPath: join(dir, hiddenName(basename(path), 'tmp')) });
}

/** Writes a readable record. When it replaces a damaged one, that one is kept beside it. */
export async function writeRecord(path: string, record: object, wasBroken: boolean): Promise<void> {
  if (wasBroken) await copyFile(path, `${path}.bak`).catch(() => {});
  await writeAtomic(path, JSON.stringify({ version: 1, ...record }, null, 2));
}

export async function readJson(
  path: string,
): Promise<{ value?: unknown; fault?: 'missing' | 'unreadable' | 'corrupt' }> {
  try {
    return { value: JSON.parse(await readFile(path, 'utf8')) };
  } catch (error) {
    if (error instanceof SyntaxError) return { fault: 'corrupt' };
    return { fault: (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'missing' : 'unreadable' };
  }
}

export async function kindAt(path: string): Promise<'file' | 'folder' | 'other' | 'nothing'> {
  const info = await lstat(path).catch(() => null);
  if (!info) return 'nothing';
  if (info.isFile()) return 'file';
  return info.isDirectory() ? 'folder' : 'other';
}

/** Returns why there is no regular file at a path, or null when there is one. */
export async function fileProblem(path: string): Promise<'missing' | 'invalid' | null> {
  const kind = await kindAt(path);
  if (kind === 'file') return null;
  return kind === 'nothing' ? 'missing' : 'invalid';
}

export const namesIn = (dir: string): Promise<string[]> => readdir(dir).catch(() => []);
export const removeQuietly = (path: string) => rm(path, { force: true }).catch(() => {});
