/**
 * For records that name what was paid for, and for the user's work. A disk may damage one, so a copy of each lies beside
 * it. At any time at least one of them is whole.
 */
import { copyFile, link, readFile } from 'node:fs/promises';
import { unlessMissing } from './file-facts.ts';
import { rename, rm } from './patient-files.ts';

const copyOf = (path: string) => `${path}.copy`;

/** Copies a record that has just been written. A full disk leaves it without a copy. */
export const keepSpareCopy = (path: string): Promise<void> => copyFile(path, copyOf(path)).catch(() => {});

/**
 * Keeps what a record has held so far, when it is about to be replaced. Nothing is written again, so that large records
 * are saved as fast as without a copy.
 */
export async function spareFormer(path: string): Promise<void> {
  await rm(copyOf(path), { force: true });
  // Some drives can't link files, and then there is no copy.
  await link(path, copyOf(path)).catch(() => {});
}

/** Puts the copy in the place of a damaged record. Returns false when there is nothing to mend, or nothing to mend it with. */
export async function mendBySpare(path: string, isWhole: (text: string) => boolean): Promise<boolean> {
  const [text, spare] = await Promise.all([path, copyOf(path)].map((each) => readFile(each, 'utf8')));
  if (isWhole(text!) || !isWhole(spare!)) return false;
  await rename(copyOf(path), path);
  return true;
}

/**
 * Returns what `read` finds in the record, or else in its copy. Null stands for a missing record, and for one that
 * is damaged like its copy. Rejects when the record can't be read now.
 */
export async function readOrSpare<Value>(
  path: string,
  read: (text: string) => Value | null,
): Promise<Value | null> {
  const text = await readFile(path, 'utf8').catch(unlessMissing);
  if (text === null) return null;
  return read(text) ?? read(await readFile(copyOf(path), 'utf8').catch(() => ''));
}
