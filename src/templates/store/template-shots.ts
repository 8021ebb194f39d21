import { copyFile, mkdir, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { fileStamp } from '#shared/local-time.ts';
import { asRecord } from '#shared/record.ts';

const NO_SHOTS = '내보낼 서식 견본이 없습니다. 3단계에서 서식이 다 그려진 뒤에 눌러 주세요.';
const NONE_FOUND = '서식 견본을 찾지 못했습니다. 3단계를 한 번 열어 그림이 다 나온 뒤에 눌러 주세요.';

export interface ShotFolders {
  defaultDownloadsDir(): string;
  getShortsFrameCacheDir(): Promise<string>;
}

/** Copies stills that the core has made into a new folder in the downloads folder. Other files are ignored. */
export async function saveTemplateShots(shots: unknown, folders: ShotFolders, now = new Date()) {
  if (!Array.isArray(shots) || shots.length === 0) throw new Error(NO_SHOTS);
  const stamp = fileStamp(now).slice(0, 13);
  const directory = join(folders.defaultDownloadsDir(), `tessaline-templates-${stamp}`);
  await mkdir(directory, { recursive: true });
  const cacheDir = await realpath(await folders.getShortsFrameCacheDir());
  const saved: string[] = [];
  for (const [index, shot] of shots.entries()) {
    const { path, name } = asRecord(shot) ?? {};
    const real = typeof path === 'string' && path ? await realpath(path).catch(() => null) : null;
    if (!real || !isPathInside(cacheDir, real)) continue;
    const label = typeof name === 'string' && name ? sanitizeFileName(name) : `template-${index + 1}`;
    const file = `${String(index + 1).padStart(2, '0')}-${label}.png`;
    await copyFile(real, join(directory, file));
    saved.push(file);
  }
  if (saved.length === 0) throw new Error(NONE_FOUND);
  return { directory, saved };
}
