/** Finding what yt-dlp left in a work folder, and naming it. */
import { lstat, readdir, rename } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { sanitizeFileName } from '#media/export-name.ts';
import { extensionOf, VIDEO_EXTENSIONS } from '#shared/limits.ts';
import type { VideoInfo } from './yt-dlp.ts';

/** Leaves room for an extension in a name of 255 bytes. */
const TITLE_MAX_BYTES = 200;
/** yt-dlp's names for a format that it couldn't tell, and for pieces. */
const NO_FORMATS = ['', 'unknown_video', 'part', 'ytdl'];

export const namesIn = (dir: string): Promise<string[]> => readdir(dir).catch(() => []);

/** The largest file that isn't empty. */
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

/** Cut between whole characters. Empty when nothing of it makes a name. */
function fileTitle(text: string): string {
  const plain = text.replace(/\p{Cc}/gu, ' ').trim();
  const name = plain && sanitizeFileName(plain);
  const { read } = new TextEncoder().encodeInto(name, new Uint8Array(TITLE_MAX_BYTES));
  return name.slice(0, read).trim();
}

const titleOf = (info: VideoInfo | null) => String(info?.title || info?.id || '');

export const youtubeFileTitle = (info: VideoInfo | null): string =>
  fileTitle(titleOf(info)) || 'youtube-video';

/** On Drive the title is the name of the uploaded file. */
export function driveFileTitle(info: VideoInfo): string {
  const stem = titleOf(info).replace(/\.[A-Za-z0-9]{2,4}$/, '');
  return fileTitle(stem.replaceAll('%', '％')) || 'drive-video';
}

/** The source library knows a video by the name that it came in under. */
export async function nameAfterTitle(path: string, title: string): Promise<string> {
  const named = join(dirname(path), title + extname(path));
  await rename(path, named);
  return named;
}

/** The extension when it names a format that we don't take. An undecided one is downloaded and judged afterwards. */
export function unsupportedDriveFormat(extension: unknown): string | null {
  const format = typeof extension === 'string' ? extension.trim().replace(/^\./, '').toLowerCase() : '';
  return NO_FORMATS.includes(format) || VIDEO_EXTENSIONS.includes(format) ? null : format;
}
