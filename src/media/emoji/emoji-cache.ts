/** Manages the folder in which emoji are kept, and limits the space that its moving ones take. */
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { rm, rmSync } from '#kit/patient-files.ts';
import type { EmojiStyle } from './requests.ts';

/** Pixels. Size of the pictures that become layers. */
export const LAYER_SIZE = 512;
export const PICTURE_NAME = /^emoji_u([0-9a-z_-]+)\.png$/;

const MAX_ANIMATED_CACHE_BYTES = 300 * 1024 * 1024;
const ANIM_TEMP_NAME = /^emoji_u[0-9a-z_-]+\.png\.\d+-\d+\.(?:webp|work|part)$/;
const ANIM_TEMP_AGE_MS = 60 * 60_000;

export const emojiFolder = (rootDir: string, style: EmojiStyle, size = LAYER_SIZE) =>
  join(rootDir, `${style}-${size}`);

export const emojiPath = (rootDir: string, code: string, style: EmojiStyle, size = LAYER_SIZE) =>
  join(emojiFolder(rootDir, style, size), `emoji_u${code}.png`);

export const temporaryBeside = (path: string, ending: 'webp' | 'work' | 'part') =>
  `${path}.${process.pid}-${Date.now()}.${ending}`;

interface Sweep {
  rootDir: string;
  inUse(paths: readonly string[]): Promise<ReadonlySet<string> | null>;
  busy(): boolean;
  /** Whether the path's folder really lies in the user-data folder. */
  insideUserData(path: string): boolean;
  maxBytes?: number;
}

interface Swept {
  removed: string[];
  temps: string[];
  /** Why the clean-up stopped early. */
  skipped?: 'outside' | 'unsure' | 'busy';
}

/**
 * Removes old temporary files. Above the size limit it also removes pictures that nothing uses, the longest unused
 * first.
 */
export async function sweepAnimatedCache(sweep: Sweep): Promise<Swept> {
  const { rootDir, inUse, busy, insideUserData, maxBytes = MAX_ANIMATED_CACHE_BYTES } = sweep;
  const folder = emojiFolder(rootDir, 'anim');
  const swept: Swept = { removed: [], temps: [] };
  const names = await readdir(folder).catch(() => null);
  if (!names) return swept;
  if (!insideUserData(join(folder, 'any'))) return { ...swept, skipped: 'outside' };

  const pictures: { path: string; size: number; usedMs: number }[] = [];
  for (const name of names) {
    const path = join(folder, name);
    const stats = await lstat(path).catch(() => null);
    if (stats?.isFile() && PICTURE_NAME.test(name)) {
      pictures.push({ path, size: stats.size, usedMs: stats.mtimeMs });
    } else if (stats && ANIM_TEMP_NAME.test(name) && Date.now() - stats.mtimeMs > ANIM_TEMP_AGE_MS) {
      await rm(path, { recursive: true, force: true }).catch(() => {});
      swept.temps.push(name);
    }
  }

  let total = pictures.reduce((sum, { size }) => sum + size, 0);
  if (total <= maxBytes) return swept;
  if (busy()) return { ...swept, skipped: 'busy' };
  const used = await inUse(pictures.map(({ path }) => path)).catch(() => null);
  if (!used) return { ...swept, skipped: 'unsure' };
  for (const { path, size } of pictures.sort((one, other) => one.usedMs - other.usedMs)) {
    if (total <= maxBytes) break;
    if (used.has(path)) continue;
    if (busy()) return { ...swept, skipped: 'busy' };
    try {
      // The file is removed synchronously, so that nothing can start using it after the check.
      rmSync(path);
      total -= size;
      swept.removed.push(path);
    } catch {
      // A file that can't be removed is tried again at the next start.
    }
  }
  return swept;
}
