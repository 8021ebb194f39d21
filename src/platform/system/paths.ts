import { readFileSync } from 'node:fs';
import { posix, win32 } from 'node:path';
import type { PathName } from '../types.ts';
import type { RegistryTexts } from './registry.ts';

interface PathSources {
  platform: NodeJS.Platform;
  env: Readonly<Record<string, string | undefined>>;
  home: string;
  temp: string;
  readText?(path: string): string;
  /** Windows' own list of the user's folders. */
  shellFolders?(): RegistryTexts;
}

type SystemPath = Exclude<PathName, 'userData' | 'logs'>;

export const SHELL_FOLDERS_KEY =
  'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders';

/** Each folder's English name, and its names in the user's settings on Linux and Windows. */
const USER_FOLDERS = {
  downloads: {
    name: 'Downloads',
    xdg: 'XDG_DOWNLOAD_DIR',
    registry: '{374DE290-123F-4565-9164-39C4925E467B}',
  },
  documents: { name: 'Documents', xdg: 'XDG_DOCUMENTS_DIR', registry: 'Personal' },
  music: { name: 'Music', xdg: 'XDG_MUSIC_DIR', registry: 'My Music' },
  pictures: { name: 'Pictures', xdg: 'XDG_PICTURES_DIR', registry: 'My Pictures' },
  videos: { name: 'Videos', xdg: 'XDG_VIDEOS_DIR', registry: 'My Video' },
};

/**
 * The path of one of the system's folders. On Linux they depend on the language, and on Windows they are often moved to
 * another disk or to OneDrive, so the user's settings name them.
 */
export function systemPath(name: SystemPath, sources: PathSources): string {
  const { platform, env, home, temp, readText = (path) => readFileSync(path, 'utf8') } = sources;
  const { join } = platform === 'win32' ? win32 : posix;
  if (name === 'home') return home;
  if (name === 'temp') return temp;
  const config = env.XDG_CONFIG_HOME || join(home, '.config');
  if (name === 'appData') {
    if (platform === 'darwin') return join(home, 'Library', 'Application Support');
    return platform === 'win32' ? env.APPDATA || join(home, 'AppData', 'Roaming') : config;
  }

  const folder = USER_FOLDERS[name];
  if (platform === 'darwin') return join(home, name === 'videos' ? 'Movies' : folder.name);
  if (platform === 'win32') {
    const path = sources.shellFolders?.().get(folder.registry) ?? '';
    const full = path.replaceAll(/%([^%]+)%/g, (variable, key: string) =>
      key.toUpperCase() === 'USERPROFILE' ? home : (env[key] ?? variable),
    );
    if (win32.isAbsolute(full)) return full;
  } else {
    try {
      const line = new RegExp(`^${folder.xdg}="(.+)"`, 'm').exec(readText(join(config, 'user-dirs.dirs')));
      if (line) return line[1]!.replace(/^\$HOME(?=\/|$)/, home);
    } catch {
      // Without that file the folders have their English names.
    }
  }
  return join(home, folder.name);
}
