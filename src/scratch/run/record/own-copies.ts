/** The user may move his photos while a film is planned or paused, so the application works with copies of them. */
import { constants, copyFile, mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ScratchRun } from '#shared/scratch/run.ts';

/** Returns the path of the copy, or that of the photo if it can't be copied. */
export async function copyOwnPhoto(path: string, dir: string): Promise<string> {
  // The film's project tells the photo's name.
  const copy = join(dir, basename(path));
  return mkdir(dir, { recursive: true })
    .then(() => copyFile(path, copy, constants.COPYFILE_FICLONE))
    .then(
      () => copy,
      () => path,
    );
}

/** Names copies in the flow's folder instead of the photos. */
export async function copyOwnPhotos(run: ScratchRun, dir: string): Promise<void> {
  const paths = [...run.scenes, ...(run.spares ?? [])].flatMap(({ photo }) => photo ?? []);
  const copies = new Map<string, string>();
  for (const [index, path] of [...new Set([...paths, ...(run.productRefs ?? [])])].entries())
    copies.set(path, await copyOwnPhoto(path, join(dir, 'own', String(index))));
  const copyOf = (path: string) => copies.get(path)!;
  for (const scene of run.scenes) scene.photo &&= copyOf(scene.photo);
  for (const spare of run.spares ?? []) spare.photo = copyOf(spare.photo);
  run.productRefs = run.productRefs?.map(copyOf);
}
