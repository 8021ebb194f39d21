import { existsSync, readdirSync, realpathSync } from 'node:fs';
import { join } from 'node:path';
import { binaryNameOf } from '../media-binaries.ts';
import { checkFfmpeg } from './check-ffmpeg.ts';

interface Machine {
  platform?: NodeJS.Platform;
  env?: Readonly<Record<string, string | undefined>>;
}

/** Where winget puts a program whose link it isn't allowed to make. */
const WINGET_PACKAGE = /^Gyan\.FFmpeg/;
const HOMEBREW = ['/opt/homebrew', '/usr/local'];

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/**
 * Lists folders of package managers that PATH may lack: Homebrew never adds its complete ffmpeg, and a terminal that was
 * open before winget installed its first program doesn't know it.
 */
function unlistedFolders({ platform, env = {} }: Machine): string[] {
  if (platform === 'darwin') return HOMEBREW.map((root) => join(root, 'opt/ffmpeg-full/bin'));
  if (platform !== 'win32') return [];
  const links = ['ProgramFiles', 'LOCALAPPDATA'].flatMap((name) => env[name] ?? []);
  const packages = join(env.LOCALAPPDATA ?? '', 'Microsoft/WinGet/Packages');
  return [
    ...links.flatMap((root) => [join(root, 'WinGet/Links'), join(root, 'Microsoft/WinGet/Links')]),
    ...namesIn(packages)
      .filter((name) => WINGET_PACKAGE.test(name))
      .flatMap((name) =>
        namesIn(join(packages, name)).map((version) => join(packages, name, version, 'bin')),
      ),
  ];
}

/**
 * Returns the folder of the first ffmpeg that can make every film, else of the first one; null without any. Only where
 * there are several are they started.
 */
export async function findFfmpeg({
  platform = process.platform,
  env = process.env,
}: Machine = {}): Promise<string | null> {
  const listed = (env.PATH ?? '').split(platform === 'win32' ? ';' : ':').filter(Boolean);
  const found = new Map<string, string>();
  for (const folder of [...listed, ...unlistedFolders({ platform, env })]) {
    const program = join(folder, binaryNameOf('ffmpeg', platform));
    if (!existsSync(program)) continue;
    const file = realpathSync(program);
    if (!found.has(file)) found.set(file, folder);
  }
  const folders = [...found.values()];
  if (folders.length > 1) {
    for (const folder of folders) {
      const { need } = await checkFfmpeg((program) => join(folder, binaryNameOf(program, platform)));
      if (!need) return folder;
    }
  }
  return folders[0] ?? null;
}
