/**
 * For records that name what was paid for. A disk may damage one, so a copy of each lies beside it. It is written after
 * the record, so that at any time at least one of them is whole.
 */
import { copyFile, readFile } from 'node:fs/promises';
import { unlessMissing } from './file-facts.ts';

const copyOf = (path: string) => `${path}.copy`;

/** Copies a record that has just been written. A full disk leaves it without a copy. */
export const keepSpareCopy = (path: string): Promise<void> => copyFile(path, copyOf(path)).catch(() => {});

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
