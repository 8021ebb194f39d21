/**
 * The music that a clip names by its id: "user:" and a file of the user's music, or a file that the application
 * brings along.
 */
import { existsSync } from 'node:fs';
import { basename, extname, join } from 'node:path';

const MUSIC_EXTENSIONS = ['.mp3', '.wav', '.m4a', '.aac', '.ogg', '.flac'];
const USER_PREFIX = 'user:';

export interface MusicFolders {
  getUserBgmDir(): string;
  getBgmAssetsDir(): string;
}

export interface MusicFile {
  id: string;
  label: string;
  path: string;
}

/** "Title - Artist.mp3" is called "Title - Artist"; spaces around its parts don't count. */
function labelOf(fileName: string): string {
  const base = basename(fileName, extname(fileName));
  const [title = '', ...artist] = base.split(' - ');
  return [title.trim() || base.trim(), artist.join(' - ').trim()].filter(Boolean).join(' - ');
}

/** Null when there is no such file. */
export function findMusicFile(
  id: string,
  { getUserBgmDir, getBgmAssetsDir }: MusicFolders,
): MusicFile | null {
  const isUsers = id.startsWith(USER_PREFIX);
  const fileName = isUsers ? id.slice(USER_PREFIX.length) : id;
  const isName = fileName === basename(fileName) && !fileName.includes('\\');
  if (!isName || !MUSIC_EXTENSIONS.includes(extname(fileName).toLowerCase())) return null;
  const path = join(isUsers ? getUserBgmDir() : getBgmAssetsDir(), fileName);
  return existsSync(path) ? { id, label: labelOf(fileName), path } : null;
}
