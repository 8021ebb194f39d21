import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Variables } from '#shared/variables.ts';

type MediaProgram = 'ffmpeg' | 'ffprobe' | 'yt-dlp';

/** Where a program lies now. It is asked before every start and never fails: the start tells what is missing. */
export type ResolveMediaBinary = (
  program: MediaProgram,
  /** `skipUpdatable`: the yt-dlp that came with the application, whatever has taken its place. */
  options?: { skipUpdatable?: boolean },
) => string;

interface MediaBinaryPlaces {
  isPackaged: boolean;
  /** What a packaged application carries beside its code. */
  resourcesDir: string;
  /** The programs that a source checkout built or fetched for itself. */
  toolsDir: string;
  /** The yt-dlp that the application fetched for itself, once it has been checked in this run. */
  checkedYtDlp?(): string | null;
  env?: Variables;
  platform?: NodeJS.Platform;
}

export const binaryNameOf = (program: MediaProgram, platform = process.platform): string =>
  platform === 'win32' ? `${program}.exe` : program;

/** The yt-dlp that a development run was told to use. */
export function testYtDlpBin(isPackaged: boolean, env: MediaBinaryPlaces['env']): string | null {
  return (!isPackaged && env?.QX_YTDLP_BIN?.trim()) || null;
}

export function createMediaBinaryResolver({
  isPackaged,
  resourcesDir,
  toolsDir,
  checkedYtDlp,
  env = {},
  platform = process.platform,
}: MediaBinaryPlaces): ResolveMediaBinary {
  return (program, { skipUpdatable = false } = {}) => {
    if (program === 'yt-dlp' && !skipUpdatable) {
      // A test copy is meant to be used: one that is missing must show, not be replaced silently.
      const testCopy = testYtDlpBin(isPackaged, env);
      if (testCopy) return testCopy;
      const updated = checkedYtDlp?.();
      if (updated && existsSync(updated)) return updated;
    }
    const file = binaryNameOf(program, platform);
    if (isPackaged) {
      const shipped = join(resourcesDir, 'bin', file);
      return existsSync(shipped) ? shipped : program;
    }
    const ownBuilds = program === 'yt-dlp' ? '' : env.QX_BIN_DIR?.trim();
    const places = [...(ownBuilds ? [ownBuilds] : []), toolsDir];
    return places.map((place) => join(place, file)).find(existsSync) ?? program;
  };
}
