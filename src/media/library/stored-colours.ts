/** Converts the pictures that earlier versions stored with a colour profile, which films ignore. */
import { readFile, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import type { LibraryWrites } from '../library-writes.ts';
import { readAnimatedMeta } from '../pictures/apng-facts.ts';
import { inScreenColours } from '../pictures/upright.ts';
import { isImageKind, LIBRARY_KINDS } from './types.ts';
import type { UserAssets } from './user-assets.ts';

/** Stands in the library's folder when all its pictures are converted. */
const DONE = 'screen-colours';

/** Returns how many pictures were converted. They keep their names and their places in the list. */
export async function mendStoredColours(
  rootDir: string,
  assets: Pick<UserAssets, 'dirOf' | 'list' | 'resolve'>,
  { inAssetsQueue }: Pick<LibraryWrites, 'inAssetsQueue'>,
): Promise<number> {
  const done = join(rootDir, DONE);
  if (await stat(done).catch(() => null)) return 0;
  let converted = 0;
  for (const kind of LIBRARY_KINDS.filter(isImageKind)) {
    for (const { file, path } of await assets.list(kind)) {
      const bytes = readAnimatedMeta(path) ? null : await readFile(path).catch(() => null);
      const picture = bytes && (await inScreenColours(bytes).catch(() => null));
      if (!picture) continue;
      await inAssetsQueue(async () => {
        if (!assets.resolve(kind, file)) return;
        const { atime, mtime } = await stat(path);
        await replaceFile(path, picture);
        await utimes(path, atime, mtime);
        converted += 1;
      });
    }
  }
  await writeFile(done, '').catch(() => {});
  return converted;
}
