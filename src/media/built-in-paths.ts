// Stored records name built-in pictures by their path, which changes when the installation is moved.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createMediaProtocolUrl, pathOfMediaUrl } from '#bridge/media-url.ts';
import { jsonOf } from '#server/http-call.ts';
import type { LibraryFolders } from './library-paths.ts';

/** Matches a complete JSON string that is the path or media address of a PNG picture. */
const PICTURE_STRING = /(?<!\\)"(?:qx-media:|[A-Za-z]:|[/\\])(?:[^"\\]|\\.)*\.png"/g;
const BUILT_IN = /[/\\]assets[/\\](backgrounds|stickers)[/\\]([\w-]+\.png)$/;

/** Returns a stored JSON text in which built-in pictures have their paths in this installation. */
export type MendBuiltInPaths = (json: string) => string;

export function createBuiltInPathMender({
  getBackgroundsDir,
  getStickersDir,
}: Pick<LibraryFolders, 'getBackgroundsDir' | 'getStickersDir'>): MendBuiltInPaths {
  return (json) =>
    json.replace(PICTURE_STRING, (quoted) => {
      const value = String(jsonOf(quoted));
      const addressed = pathOfMediaUrl(value);
      const [, kind, name] = BUILT_IN.exec(addressed ?? value) ?? [];
      if (!name) return quoted;
      const here = join(kind === 'stickers' ? getStickersDir() : getBackgroundsDir(), name);
      // The user's library has folders with the same names, but no file with the name of a built-in picture.
      if (!existsSync(here)) return quoted;
      return JSON.stringify(addressed ? createMediaProtocolUrl(here) : here);
    });
}
