/**
 * The files that this run of the application made. Outside the application's own folders, the page may show, move or
 * play only these, so that a path from the page alone opens nothing. Films of earlier runs in the library may be shown
 * and played, but not moved.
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
    /** Adds a finished file and returns its real path; null when it isn't one. */
    remember,

    grant(realPath: string): void {
      if (paths.has(realPath)) return;
      paths.add(realPath);
      grantedOnly.add(realPath);
    },

    /** Records that a file was moved, and returns its new real path. */
    moved(fromReal: string, to: string): Promise<string | null> {
      paths.delete(fromReal);
      return remember(to);
    },

    /** The real path of a file that this run made or the library allowed; null for others. */
    resolve,

    /** The same, but only for pictures and videos. */
    resolvePlayable,

    /** The same without films of earlier runs, which may not be moved. */
    async resolveMovable(path: unknown): Promise<string | null> {
      const real = await resolvePlayable(path);
      return real !== null && !grantedOnly.has(real) ? real : null;
    },

    lastVideo: () => lastVideo,
  };
}
