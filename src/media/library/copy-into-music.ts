/*
 * Brings a sound into the music folder and tells which file there now holds it. It first looks for
 * the same content, by size and then by hash, and only without a match picks a free name and
 * copies. Unsupported or unreadable sources and failures while comparing or copying come back as
 * reasons.
 */
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { copyThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { hashFileWith } from '#kit/hash-file.ts';
import { failed } from '#shared/answer.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { sourceFileStats } from '../source-path.ts';
import { extensionOf, isListedName, MUSIC_EXTENSIONS } from './file-kinds.ts';
import type { MusicCopy } from './types.ts';

const MAX_NAME_LETTERS = 40;
/**
 * Counts the plain name too, so the last name tried ends in (99).
 */
export const MAX_NAMESAKES = 99;

/** Some volumes treat names as equal when they differ only in case or Unicode form. */
export const foldedName = (name: string) => name.normalize('NFC').toLowerCase();

/**
 * Copies a sound into the user's music under a free name. A sound that is there already under any name isn't copied
 * again.
 */
export async function copyIntoMusic({
  sourcePath,
  targetDir,
  baseName,
}: Record<'sourcePath' | 'targetDir' | 'baseName', string>): Promise<MusicCopy> {
  const extension = extensionOf(sourcePath);
  if (!MUSIC_EXTENSIONS.includes(extension)) return failed('unsupported');
  const source = await sourceFileStats(sourcePath);
  if (!source) return failed('unreadable');
  try {
    await mkdir(targetDir, { recursive: true });
    const names = await readdir(targetDir);
    let sourceHash: string | undefined;
    for (const file of names.filter((name) => isListedName('music', name))) {
      const path = join(targetDir, file);
      if ((await fileSize(path)) !== source.size) continue;
      // Computed at the first file of equal size and then kept, so a sound of a new size is never
      // hashed here.
      sourceHash ??= await hashFileWith('sha1', sourcePath);
      // A stored file that can't be hashed counts as different, while a failure on the source ends
      // the call as 'unwritable'.
      const hash = await hashFileWith('sha1', path).catch(() => null);
      if (hash === sourceHash) return { ok: true, file, path, copied: false };
    }

    const taken = new Set(names.map(foldedName));
    const base = sanitizeFileName(baseName, { max: MAX_NAME_LETTERS, instead: ' ', fallback: 'sound' });
    // With rain.mp3 and Rain (2).mp3 taken, the base "rain" gives rain (3).mp3.
    const file = Array.from({ length: MAX_NAMESAKES }, (_, index) =>
      index === 0 ? base + extension : `${base} (${index + 1})${extension}`,
    ).find((name) => !taken.has(foldedName(name)));
    if (!file) return failed('unwritable');
    const path = join(targetDir, file);
    await copyThrough(sourcePath, path);
    return { ok: true, file, path, copied: true };
  } catch {
    return failed('unwritable');
  }
}
