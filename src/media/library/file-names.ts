import { existsSync } from 'node:fs';
import { join, parse } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { readUnlessMissing } from '#kit/file-facts.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';
import { ASSET_KINDS } from './types.ts';

/**
 * Remembers how the user named a picture or video, because it is stored under a name made of its content. All kinds
 * share the names.
 */
export function createFileNames(rootDir: string) {
  const path = join(rootDir, 'names.json');

  /** Throws when there is a list that can't be read now. */
  function load(): Map<string, string> {
    const names = Object.entries(asRecord(asRecord(jsonOf(readUnlessMissing(path)))?.names) ?? {});
    return new Map(names.filter((entry): entry is [string, string] => typeof entry[1] === 'string'));
  }

  return {
    /** Returns names by stored file. Without a readable list there are none. */
    read(): Map<string, string> {
      try {
        return load();
      } catch {
        return new Map();
      }
    },

    /** `name` is the file's name where the user took it from. Names of deleted files are dropped. */
    async nameFiles(files: readonly { file: string; name: string }[]): Promise<void> {
      const names = load();
      for (const { file, name } of files) names.set(file, parse(name).name.normalize('NFC'));
      const kept = [...names].filter(([file]) =>
        ASSET_KINDS.some((kind) => existsSync(join(rootDir, kind, file))),
      );
      await replaceFile(path, JSON.stringify({ version: 1, names: Object.fromEntries(kept) }, null, 2));
    },
  };
}
