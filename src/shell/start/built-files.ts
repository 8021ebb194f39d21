import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { type Brand, brandFor } from '#shared/brand.ts';
import type { Flavor } from '#shared/edition.ts';

/** Reads the files that the build has put beside the core. */

export function readText(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}

/** Returns null when the file is missing. All servers are then switched off. */
export function readRuntimeConfig(path: string): unknown {
  try {
    return createRequire(import.meta.url)(path);
  } catch {
    return null;
  }
}

/** Throws when the edition's name file is missing, because the application can't start without a name. */
export function readBrand(appDir: string, flavor: Flavor): Brand {
  const file = flavor === 'church' ? join('church', 'brand-name.json') : 'brand-name.json';
  return brandFor(flavor, JSON.parse(readFileSync(join(appDir, file), 'utf8')));
}
