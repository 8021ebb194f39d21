import { existsSync } from 'node:fs';
import { join } from 'node:path';

export type MediaProgram = 'ffmpeg' | 'ffprobe' | 'yt-dlp';

/** Where a program lies now. It is asked before every start and never fails: the start tells what is missing. */
export type ResolveMediaBinary = (program: MediaProgram) => string;

export interface MediaBinaryPlaces {
  isPackaged: boolean;
  /** What a packaged application carries beside its code. */
  resourcesDir: string;
  /** The programs that a source checkout built or fetched for itself. */
  toolsDir: string;
  env?: Readonly<Record<string, string | undefined>>;
  platform?: NodeJS.Platform;
}

export function createMediaBinaryResolver({
  isPackaged,
  resourcesDir,
  toolsDir,
  env = process.env,
  platform = process.platform,
}: MediaBinaryPlaces): ResolveMediaBinary {
  return (program) => {
    const file = platform === 'win32' ? `${program}.exe` : program;
    if (isPackaged) {
      const shipped = join(resourcesDir, 'bin', file);
      return existsSync(shipped) ? shipped : program;
    }
    const testCopy = env.QX_YTDLP_BIN?.trim();
    // A test copy is meant to be used: one that is missing must show, not be replaced silently.
    if (program === 'yt-dlp' && testCopy) return testCopy;
    const ownBuilds = program === 'yt-dlp' ? '' : env.QX_BIN_DIR?.trim();
    const places = [...(ownBuilds ? [ownBuilds] : []), toolsDir];
    return places.map((place) => join(place, file)).find(existsSync) ?? program;
  };
}
