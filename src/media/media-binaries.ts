import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Variables } from '#shared/variables.ts';

type MediaProgram = 'ffmpeg' | 'ffprobe' | 'yt-dlp';

/**
 * Returns the current path of a program. It is called before every start and never throws. A missing program is
 * reported when it is started.
 */
export type ResolveMediaBinary = (
  program: MediaProgram,
  /** `skipUpdatable` returns the yt-dlp that came with the application instead of an updated one. */
  options?: { skipUpdatable?: boolean },
) => string;

interface MediaBinaryPlaces {
  isPackaged: boolean;
  /** Folder of the files that are packaged beside the application's code. */
  resourcesDir: string;
  /** Folder of programs that a source checkout built or downloaded. */
  toolsDir: string;
  /** The folder of the machine's own ffmpeg and ffprobe, once it is known. */
  ffmpegDir?(): string | null;
  /** The yt-dlp that the application downloaded, once it was verified in this run. */
  checkedYtDlp?(): string | null;
  env?: Variables;
  platform?: NodeJS.Platform;
}

export const binaryNameOf = (program: MediaProgram, platform = process.platform): string =>
  platform === 'win32' ? `${program}.exe` : program;

/** Returns the yt-dlp that a development run was told to use. */
export function testYtDlpBin(isPackaged: boolean, env: MediaBinaryPlaces['env']): string | null {
  return (!isPackaged && env?.QX_YTDLP_BIN?.trim()) || null;
}

export function createMediaBinaryResolver({
  isPackaged,
  resourcesDir,
  toolsDir,
  ffmpegDir,
  checkedYtDlp,
  env = {},
  platform = process.platform,
}: MediaBinaryPlaces): ResolveMediaBinary {
  return (program, { skipUpdatable = false } = {}) => {
    if (program === 'yt-dlp' && !skipUpdatable) {
      // A missing test copy must cause an error, not be silently replaced by another program.
      const testCopy = testYtDlpBin(isPackaged, env);
      if (testCopy) return testCopy;
      const updated = checkedYtDlp?.();
      if (updated && existsSync(updated)) return updated;
    }
    const isYtDlp = program === 'yt-dlp';
    const ownBuilds = isYtDlp ? '' : env.QX_BIN_DIR?.trim();
    const places = [
      ...(isPackaged ? [join(resourcesDir, 'bin')] : [ownBuilds, toolsDir]),
      isYtDlp ? null : ffmpegDir?.(),
    ];
    const file = binaryNameOf(program, platform);
    const paths = places.flatMap((place) => (place ? [join(place, file)] : []));
    return paths.find(existsSync) ?? program;
  };
}
