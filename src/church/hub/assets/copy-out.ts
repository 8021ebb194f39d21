/**
 * An installed application works with copies of its pictures in the user-data folder. Projects and cards name them by
 * path, and that path must outlive an update or a move of the installation.
 */
import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { INDEX_FILE } from './picture-lists.ts';

async function isSame(from: string, to: string, bySize: boolean): Promise<boolean> {
  if ((await fileSize(from)) !== (await fileSize(to))) return false;
  if (bySize) return true;
  const both = await Promise.all([readFile(from), readFile(to)]).catch(() => null);
  return both?.[0].equals(both[1]) ?? false;
}

/** Answers whether the copy is good now. */
async function copyOne(from: string, to: string): Promise<boolean> {
  try {
    if (await isSame(from, to, /\.png$/i.test(from))) return true;
    await replaceFile(to, await readFile(from), { temporaryPath: `${to}.${process.pid}.${Date.now()}.part` });
    return true;
  } catch {
    return false;
  }
}

/** Makes the files of one kind in `outDir` those of `sourceDir`, copying only what has changed. Never fails. */
export async function copyOut(sourceDir: string, outDir: string, ofKind: RegExp): Promise<void> {
  const wanted = (await readdir(sourceDir).catch(() => [])).filter((name) => ofKind.test(name));
  // A package that has lost its pictures must not take the copies with it.
  if (wanted.length === 0) return;
  await mkdir(outDir, { recursive: true }).catch(() => {});
  const there: string[] = await readdir(outDir).catch(() => []);

  // An index holds the digests of its pictures, so the same index means the same set.
  const index = [join(sourceDir, INDEX_FILE), join(outDir, INDEX_FILE)] as const;
  if (!wanted.every((name) => there.includes(name)) || !(await isSame(...index, false))) {
    let isWhole = true;
    for (const name of wanted.filter((each) => each !== INDEX_FILE)) {
      if (!(await copyOne(join(sourceDir, name), join(outDir, name)))) isWhole = false;
    }
    // While a picture is behind, the old index stays, and the next start compares again.
    if (wanted.includes(INDEX_FILE) && (isWhole || !there.includes(INDEX_FILE))) await copyOne(...index);
  }

  const stale = there.filter(
    (name) => name.endsWith('.part') || (ofKind.test(name) && !wanted.includes(name)),
  );
  await Promise.allSettled(stale.map((name) => rm(join(outDir, name))));
}
