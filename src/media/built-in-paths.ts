// Stored records name built-in pictures by their path, which changes when the installation is moved.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { createMediaProtocolUrl, pathOfMediaUrl } from '#bridge/media-url.ts';
import { jsonOf } from '#server/http-call.ts';
import type { LibraryFolders } from './library-paths.ts';

/** A whole string of a JSON text that is the path or the media address of a picture. */
const PICTURE_STRING = /(?<!\\)"(?:qx-media:|[A-Za-z]:|[/\\])(?:[^"\\]|\\.)*\.png"/g;
const BUILT_IN = /[/\\]assets[/\\](backgrounds|stickers)[/\\]([\w-]+\.png)$/;

/** Takes a stored JSON text and answers it with every built-in picture where it lies in this installation. */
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
      // The library has folders like these, but no file with the name of a built-in one.
      if (!existsSync(here)) return quoted;
      return JSON.stringify(addressed ? createMediaProtocolUrl(here) : here);
    });
}
