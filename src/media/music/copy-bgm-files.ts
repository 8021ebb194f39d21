import { access, constants, copyFile, lstat, mkdir, readdir, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { replaceThrough, temporaryPathOf } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { hashFileWith } from '#kit/hash-file.ts';
import { foldedName, MAX_NAMESAKES } from '../library/copy-into-music.ts';
import { extensionOf, MUSIC_EXTENSIONS } from '../library/file-kinds.ts';
import type { BgmCopyResult } from './types.ts';

type Copied = { file: string } | Pick<BgmCopyResult['failed'][number], 'reason'>;

async function sameFileBytes(left: string, right: string): Promise<boolean> {
  try {
    if ((await fileSize(left)) !== (await fileSize(right))) return false;
    return (await hashFileWith('sha1', left)) === (await hashFileWith('sha1', right));
  } catch {
    return false;
  }
}

const isReadableFile = (path: string) =>
  access(path, constants.R_OK)
    .then(async () => (await stat(path)).isFile())
    .catch(() => false);

async function copyOne(source: string, dir: string): Promise<Copied> {
  const extension = extensionOf(source);
  if (!MUSIC_EXTENSIONS.includes(extension)) return { reason: 'unsupported' };
  if (!(await isReadableFile(source))) return { reason: 'unreadable' };

  const names = await readdir(dir).catch((): string[] => []);
  for (let count = 1; count <= MAX_NAMESAKES; count += 1) {
    const file =
      count === 1 ? basename(source) : `${basename(source, extname(source))} (${count})${extension}`;
    const target = join(dir, file);
    if (!(await lstat(target).catch(() => null))) {
      return replaceThrough(target, temporaryPathOf(target), (beside) => copyFile(source, beside)).then(
        (): Copied => ({ file }),
        (): Copied => ({ reason: 'unwritable' }),
      );
    }
    const written = names.includes(file) ? file : names.find((name) => foldedName(name) === foldedName(file));
    if (written && (await sameFileBytes(source, join(dir, written)))) return { file: written };
  }
  return { reason: 'unwritable' };
}

/**
 * Copies sounds into the user's music under their own names, with a number when another sound has the name. A sound
 * that exists already counts as added. Throws only when the folder can't be created.
 */
export async function copyToMusicFolder(sources: readonly string[], dir: string): Promise<BgmCopyResult> {
  await mkdir(dir, { recursive: true });
  const result: BgmCopyResult = { added: [], failed: [] };
  for (const source of sources) {
    const copied = await copyOne(source, dir);
    if ('file' in copied) result.added.push({ file: copied.file, path: join(dir, copied.file) });
    else result.failed.push({ name: basename(source), reason: copied.reason });
  }
  return result;
}
