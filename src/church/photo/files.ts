import { rm } from '#kit/patient-files.ts';

/** Removes files. A failure is ignored, since the run's folder is removed later. */
export async function discard(...paths: (string | undefined)[]): Promise<void> {
  await Promise.allSettled(paths.map((path) => path && rm(path, { recursive: true, force: true })));
}
