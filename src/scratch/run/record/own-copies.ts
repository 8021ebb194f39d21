/** The user may move his photos and videos while a film is planned or paused, so the application works with copies. */
import { constants, copyFile, link, mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { rm } from '#kit/patient-files.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import type { ScratchRun } from '#shared/scratch/run.ts';
import { realPathOf } from '../../intake/picked-paths.ts';

type Copy = (from: string, to: string) => Promise<unknown>;

const copyPhoto: Copy = (from, to) => copyFile(from, to, constants.COPYFILE_FICLONE);

/** A video may have gigabytes. So its copy shares them: it is a clone, or another name of the same file. */
const copyVideo: Copy = async (from, to) => {
  await rm(to, { force: true });
  await copyFile(from, to, constants.COPYFILE_FICLONE_FORCE).catch(() => link(from, to));
};

/** Returns the path of the copy, or that of the file if it can't be copied. */
async function copyInto(dir: string, path: string, copy: Copy, name = basename(path)): Promise<string> {
  // The film's project tells the photo's name.
  const to = join(dir, name);
  return mkdir(dir, { recursive: true })
    .then(() => copy(path, to))
    .then(
      () => to,
      () => path,
    );
}

const printOf = (path: string) => quickFingerprint(path).catch(() => null);

/** Returns the names of the photos in a film and its earlier versions, by their content. */
async function photoNamesIn(film: ScratchRun): Promise<ReadonlyMap<string | null, string>> {
  const names = new Map<string | null, string>();
  const scenes = [film, ...(film.earlier ?? [])].flatMap((version) => version.scenes);
  for (const path of new Set(scenes.flatMap(({ photo }) => photo ?? []))) {
    const print = await printOf(path);
    if (print && !names.has(print)) names.set(print, basename(path));
  }
  return names;
}

export const copyOwnPhoto = (path: string, dir: string) => copyInto(dir, path, copyPhoto);
export const copyOwnVideo = (path: string, dir: string) => copyInto(dir, path, copyVideo);

/**
 * Names copies in the flow's folder instead of the user's files. A photo keeps the name that it had in the film `before`,
 * since what was made of it is found by that.
 */
export async function copyOwnFiles(run: ScratchRun, dir: string, before?: ScratchRun | null): Promise<void> {
  const names = before ? await photoNamesIn(before) : null;
  const copyKnown = async (path: string, into: string) =>
    copyInto(into, path, copyPhoto, names?.get(await printOf(path)));
  const photos = [...run.scenes, ...(run.spares ?? [])].flatMap(({ photo }) => photo ?? []);
  const copies = new Map<string, string>();
  const copyAll = async (paths: readonly string[], copy: typeof copyOwnPhoto) => {
    for (const path of new Set(paths))
      copies.set(path, await copy(path, join(dir, 'own', String(copies.size))));
  };
  await copyAll([...photos, ...(run.productRefs ?? [])], copyKnown);
  await copyAll(
    run.scenes.flatMap(({ clip }) => clip?.path ?? []),
    copyOwnVideo,
  );
  const copyOf = (path: string) => copies.get(path)!;
  for (const scene of run.scenes) {
    scene.photo &&= copyOf(scene.photo);
    // A resumed flow may cut only a video whose real path its record tells.
    if (scene.clip) scene.clip.path = (await realPathOf(copyOf(scene.clip.path))) ?? scene.clip.path;
  }
  for (const spare of run.spares ?? []) spare.photo = copyOf(spare.photo);
  run.productRefs = run.productRefs?.map(copyOf);
}
