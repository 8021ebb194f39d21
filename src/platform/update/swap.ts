// Puts an unpacked release in the place of the installed one. All that belongs to one version lies in the resources
// folder, so only that folder changes hands; whatever else the user keeps beside the launcher stays.
import { mkdirSync, readdirSync, renameSync, statSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';

/** The launcher puts this folder back when it finds no resources: that mends a swap that was cut off halfway. */
export const retiredDirOf = (resourcesDir: string) => `${resourcesDir}.old`;

export interface SwapPlaces {
  installRoot: string;
  resourcesDir: string;
  /** Laid out like the install root. */
  newRoot: string;
}

/** Throws with the old version in its place, or with the new one and an older launcher. */
export function swapInstall(
  { installRoot, resourcesDir, newRoot }: SwapPlaces,
  move: (from: string, to: string) => void = renameSync,
): void {
  const retired = retiredDirOf(resourcesDir);
  move(resourcesDir, retired);
  try {
    move(join(newRoot, relative(installRoot, resourcesDir)), resourcesDir);
  } catch (error) {
    move(retired, resourcesDir);
    throw error;
  }
  // The launcher and the bundle's description, each in one step.
  for (const name of readdirSync(newRoot, { recursive: true, encoding: 'utf8' })) {
    if (statSync(join(newRoot, name)).isDirectory()) continue;
    mkdirSync(dirname(join(installRoot, name)), { recursive: true });
    move(join(newRoot, name), join(installRoot, name));
  }
}
