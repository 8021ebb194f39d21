import { join } from 'node:path';
import { replacePrivateFileSync } from '#kit/atomic-file.ts';
import { readUnlessMissing } from '#kit/file-facts.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { LibraryKind } from './types.ts';

export type HiddenList = ReturnType<typeof createHiddenList>;

/**
 * Remembers files that the user removed while something still used them. It reads and writes synchronously, so that
 * nothing can happen between the last check for uses and the removal.
 */
export function createHiddenList(rootDir: string) {
  const path = join(rootDir, 'hidden.json');

  /** Throws when there is a list that can't be read now. */
  const load = () =>
    new Set(
      listOf(asRecord(jsonOf(readUnlessMissing(path)))?.hidden).filter((key) => typeof key === 'string'),
    );

  /** Returns an empty set when the list can't be read. */
  function read(): Set<string> {
    try {
      return load();
    } catch {
      return new Set();
    }
  }

  function write(keys: ReadonlySet<string>): boolean {
    try {
      const text = JSON.stringify({ version: 1, hidden: [...keys].sort() }, null, 2);
      replacePrivateFileSync(path, `${text}\n`, `${path}.tmp`);
      return true;
    } catch {
      return false;
    }
  }

  /** Returns false when the list can't be read or written. */
  function setHidden(kind: LibraryKind, file: string, on: boolean): boolean {
    let keys: Set<string>;
    try {
      keys = load();
    } catch {
      return false;
    }
    const key = `${kind}/${file}`;
    if (keys.has(key) === on) return true;
    if (on) keys.add(key);
    else keys.delete(key);
    return write(keys);
  }

  const filesOf = (kind: LibraryKind): Set<string> =>
    new Set([...read()].filter((key) => key.startsWith(`${kind}/`)).map((key) => key.slice(kind.length + 1)));

  return { read, write, setHidden, filesOf };
}
