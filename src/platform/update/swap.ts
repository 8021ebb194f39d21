// Replaces an installed version with an unpacked release. Everything of one version is in the resources folder, so only
// that folder is exchanged. Other files beside the launcher stay.
import { mkdirSync, readdirSync, renameSync, statSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';

/**
 * The folder of the old version during the exchange. If it was interrupted, the launcher finds no resources folder and
 * restores this one.
 */
export const retiredDirOf = (resourcesDir: string) => `${resourcesDir}.old`;

export interface SwapPlaces {
  installRoot: string;
  resourcesDir: string;
  /** The folder of the new release. It has the same structure as `installRoot`. */
  newRoot: string;
}

/**
 * Exchanges the versions. When it throws, either the old version is in place, or the new one with an older launcher.
 */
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
  // Also replaces the launcher and the bundle's description, file by file.
  for (const name of readdirSync(newRoot, { recursive: true, encoding: 'utf8' })) {
    if (statSync(join(newRoot, name)).isDirectory()) continue;
    mkdirSync(dirname(join(installRoot, name)), { recursive: true });
    move(join(newRoot, name), join(installRoot, name));
  }
}
