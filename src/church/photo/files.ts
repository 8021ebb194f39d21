import { rm } from 'node:fs/promises';

/** Tidying up never fails: what stays goes with the run's folder. */
export async function discard(...paths: (string | undefined)[]): Promise<void> {
  await Promise.allSettled(paths.map((path) => path && rm(path, { recursive: true, force: true })));
}
