// How the thumbnail folders are written, looked at and tidied. No link in them is ever followed.
import { randomBytes } from 'node:crypto';
import { copyFile, lstat, mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';

export const hiddenName = (name: string, ending: string) =>
  `.${name}.${process.pid}.${randomBytes(6).toString('hex')}.${ending}`;

/** What killed writes leave: of records, and of pictures that ffmpeg wrote. */
export const LEFTOVER_RE = /^\..*\.tmp(\.png)?$/;

export async function writeAtomic(path: string, content: string | Uint8Array): Promise<void> {
  const dir = dirname(path);
  await mkdir(dir, { recursive: true });
  await replaceFile(path, content, { temporaryPath: join(dir, hiddenName(basename(path), 'tmp')) });
}

/** A record that people may read. A broken one that it replaces is kept beside it. */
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

/** Why there is no plain file at a path; null when there is one. */
export async function fileProblem(path: string): Promise<'missing' | 'invalid' | null> {
  const kind = await kindAt(path);
  if (kind === 'file') return null;
  return kind === 'nothing' ? 'missing' : 'invalid';
}

export const namesIn = (dir: string): Promise<string[]> => readdir(dir).catch(() => []);
export const removeQuietly = (path: string) => rm(path, { force: true }).catch(() => {});
