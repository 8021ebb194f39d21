/** A paused flow may go on when the user has long moved his photos, so it works with copies of them. */
import { constants, copyFile, mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { ScratchRun } from '#shared/scratch/run.ts';

/** Names the copies in the record. A photo that can't be copied stays where it is. */
export async function copyOwnPhotos(run: ScratchRun, dir: string): Promise<void> {
  const paths = [...run.scenes, ...(run.spares ?? [])].flatMap(({ photo }) => photo ?? []);
  const copies = new Map<string, string>();
  for (const [index, path] of [...new Set([...paths, ...(run.productRefs ?? [])])].entries()) {
    // The film's project tells the photo's name.
    const copy = join(dir, 'own', String(index), basename(path));
    await mkdir(dirname(copy), { recursive: true })
      .then(() => copyFile(path, copy, constants.COPYFILE_FICLONE))
      .then(
        () => copies.set(path, copy),
        () => {},
      );
  }
  const copyOf = (path: string) => copies.get(path) ?? path;
  for (const scene of run.scenes) scene.photo &&= copyOf(scene.photo);
  for (const spare of run.spares ?? []) spare.photo = copyOf(spare.photo);
  run.productRefs = run.productRefs?.map(copyOf);
}
