/**
 * The files that this run made. Only these may be shown in their folder, moved or played from outside the
 * application's own folders: a path that the page sends opens nothing by itself. The library's films of earlier runs
 * are granted: they may be shown and played, but never moved.
 */
import { realpath } from 'node:fs/promises';
import { extname } from 'node:path';
import { fileSize } from '#kit/file-facts.ts';

const MADE = ['.mp4', '.png', '.xml', '.fcpxml', '.pdf'];
const PLAYABLE = ['.mp4', '.webm', '.mov', '.m4v', '.png', '.jpg', '.jpeg'];

const extensionOf = (path: string) => extname(path).toLowerCase();

export type MadeFiles = ReturnType<typeof createMadeFiles>;

export function createMadeFiles() {
  const paths = new Set<string>();
  const grantedOnly = new Set<string>();
  let lastVideo: string | null = null;

  const resolve = async (path: unknown): Promise<string | null> => {
    const real = typeof path === 'string' ? await realpath(path).catch(() => null) : null;
    return real !== null && paths.has(real) ? real : null;
  };

  const resolvePlayable = async (path: unknown): Promise<string | null> => {
    const real = await resolve(path);
    return real !== null && PLAYABLE.includes(extensionOf(real)) ? real : null;
  };

  const remember = async (path: string): Promise<string | null> => {
    const real = await realpath(path).catch(() => null);
    if (real === null || !MADE.includes(extensionOf(path)) || (await fileSize(real)) === 0) return null;
    paths.add(real);
    grantedOnly.delete(real);
    if (extensionOf(path) === '.mp4') lastVideo = real;
    return real;
  };

  return {
    /** Answers the file's real path, or null for what is no finished file. */
    remember,

    grant(realPath: string): void {
      if (paths.has(realPath)) return;
      paths.add(realPath);
      grantedOnly.add(realPath);
    },

    /** Follows a file to its new place, and answers its real path there. */
    moved(fromReal: string, to: string): Promise<string | null> {
      paths.delete(fromReal);
      return remember(to);
    },

    /** The real path of a file that this run made; null for any other. */
    resolve,

    /** The same for pictures and videos only. */
    resolvePlayable,

    /** The same without those that are only granted. */
    async resolveMovable(path: unknown): Promise<string | null> {
      const real = await resolvePlayable(path);
      return real !== null && !grantedOnly.has(real) ? real : null;
    },

    lastVideo: () => lastVideo,
  };
}
