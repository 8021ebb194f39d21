/**
 * Copies the shipped pictures into the user-data folder. Projects and cards name them by path, and this path must stay
 * valid when the application is updated or moved.
 */
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { INDEX_FILE } from './picture-lists.ts';

async function isSame(from: string, to: string, bySize: boolean): Promise<boolean> {
  if ((await fileSize(from)) !== (await fileSize(to))) return false;
  if (bySize) return true;
  const both = await Promise.all([readFile(from), readFile(to)]).catch(() => null);
  return both?.[0].equals(both[1]) ?? false;
}

/** Returns whether the copy is valid afterwards. */
async function copyOne(from: string, to: string): Promise<boolean> {
  try {
    if (await isSame(from, to, /\.png$/i.test(from))) return true;
    await replaceFile(to, await readFile(from), { temporaryPath: `${to}.${process.pid}.${Date.now()}.part` });
    return true;
  } catch {
    return false;
  }
}

/**
 * Makes the files of one kind in `outDir` equal to those in `sourceDir`, and copies only what has changed. Never
 * rejects.
 */
export async function copyOut(sourceDir: string, outDir: string, ofKind: RegExp): Promise<void> {
  const wanted = (await readdir(sourceDir).catch(() => [])).filter((name) => ofKind.test(name));
  // If the installation has lost its pictures, the copies must stay.
  if (wanted.length === 0) return;
  await mkdir(outDir, { recursive: true }).catch(() => {});
  const there: string[] = await readdir(outDir).catch(() => []);

  // The index contains checksums of its pictures, so an equal index means equal pictures.
  const index = [join(sourceDir, INDEX_FILE), join(outDir, INDEX_FILE)] as const;
  if (!wanted.every((name) => there.includes(name)) || !(await isSame(...index, false))) {
    let isWhole = true;
    for (const name of wanted.filter((each) => each !== INDEX_FILE)) {
      if (!(await copyOne(join(sourceDir, name), join(outDir, name)))) isWhole = false;
    }
    // While a picture couldn't be copied, the old index stays, so that the next start compares again.
    if (wanted.includes(INDEX_FILE) && (isWhole || !there.includes(INDEX_FILE))) await copyOne(...index);
  }

  const stale = there.filter(
    (name) => name.endsWith('.part') || (ofKind.test(name) && !wanted.includes(name)),
  );
  await Promise.allSettled(stale.map((name) => rm(join(outDir, name))));
}
