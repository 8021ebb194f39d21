/** Finds the file that yt-dlp left in a work folder, and names it. */
import { lstat, readdir } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { rename } from '#kit/patient-files.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { extensionOf, VIDEO_EXTENSIONS } from '#shared/limits.ts';
import type { VideoInfo } from './yt-dlp.ts';

/** The extensions that yt-dlp uses for unknown formats and for partial files. */
const NO_FORMATS = ['', 'unknown_video', 'part', 'ytdl'];

export const namesIn = (dir: string): Promise<string[]> => readdir(dir).catch(() => []);

/** The largest file that isn't empty; null when there is none. */
async function largestFile(dir: string, isMeant: (name: string) => boolean): Promise<string | null> {
  let largest: { path: string | null; size: number } = { path: null, size: 0 };
  for (const name of (await namesIn(dir)).filter(isMeant)) {
    const path = join(dir, name);
    const file = await lstat(path).catch(() => null);
    if (file?.isFile() && file.size > largest.size) largest = { path, size: file.size };
  }
  return largest.path;
}

export const findStream = (dir: string, prefix: string, extensions: readonly string[]) =>
  largestFile(dir, (name) => name.startsWith(`${prefix}.`) && extensions.includes(extensionOf(name)));

export const findDownloadedVideoFile = (dir: string) =>
  largestFile(dir, (name) => VIDEO_EXTENSIONS.includes(extensionOf(name)));

const titleOf = (info: VideoInfo | null) => String(info?.title || info?.id || '');

export const youtubeFileTitle = (info: VideoInfo | null): string =>
  sanitizeFileName(titleOf(info), { fallback: 'youtube-video' });

/** The file name for a Google Drive video. Its title is the name of the uploaded file. */
export function driveFileTitle(info: VideoInfo): string {
  const stem = titleOf(info).replace(/\.[A-Za-z0-9]{2,4}$/, '');
  return sanitizeFileName(stem.replaceAll('%', '％'), { fallback: 'drive-video' });
}

/**
 * Renames a downloaded file to its title, because the source library shows the name that a file had when it was
 * imported.
 */
export async function nameAfterTitle(path: string, title: string): Promise<string> {
  const named = join(dirname(path), title + extname(path));
  await rename(path, named);
  return named;
}

/**
 * The extension if it belongs to a format that isn't supported. A file with an unclear extension is downloaded first
 * and checked afterwards.
 */
export function unsupportedDriveFormat(extension: unknown): string | null {
  const format = typeof extension === 'string' ? extension.trim().replace(/^\./, '').toLowerCase() : '';
  return NO_FORMATS.includes(format) || VIDEO_EXTENSIONS.includes(format) ? null : format;
}
