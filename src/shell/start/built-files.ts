import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { type Brand, brandFor } from '#shared/brand.ts';
import type { Flavor } from '#shared/edition.ts';

/** What the build left beside the core. */

export function readText(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}

/** Null when there is none: then all servers are off. */
export function readRuntimeConfig(path: string): unknown {
  try {
    return createRequire(import.meta.url)(path);
  } catch {
    return null;
  }
}

/** Fails without the edition's name file: an application without a name can't start. */
export function readBrand(appDir: string, flavor: Flavor): Brand {
  const file = flavor === 'church' ? join('church', 'brand-name.json') : 'brand-name.json';
  return brandFor(flavor, JSON.parse(readFileSync(join(appDir, file), 'utf8')));
}
