import { readFileSync } from 'node:fs';
import { posix, win32 } from 'node:path';
import type { PathName } from '../types.ts';

interface PathSources {
  platform: NodeJS.Platform;
  env: Readonly<Record<string, string | undefined>>;
  home: string;
  temp: string;
  readText?(path: string): string;
}

type SystemPath = Exclude<PathName, 'userData' | 'logs'>;

const USER_FOLDERS = {
  downloads: { name: 'Downloads', xdg: 'XDG_DOWNLOAD_DIR' },
  documents: { name: 'Documents', xdg: 'XDG_DOCUMENTS_DIR' },
  music: { name: 'Music', xdg: 'XDG_MUSIC_DIR' },
  pictures: { name: 'Pictures', xdg: 'XDG_PICTURES_DIR' },
  videos: { name: 'Videos', xdg: 'XDG_VIDEOS_DIR' },
};

/**
 * The path of one of the system's folders. On Linux a file of the user names them, since they depend on the language.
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
  if (platform !== 'win32') {
    try {
      const line = new RegExp(`^${folder.xdg}="(.+)"`, 'm').exec(readText(join(config, 'user-dirs.dirs')));
      if (line) return line[1]!.replace(/^\$HOME(?=\/|$)/, home);
    } catch {
      // Without that file the folders have their English names.
    }
  }
  return join(home, folder.name);
}
