import { join, sep } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { replacePrivateFileSync, temporaryPathOf } from '#kit/atomic-file.ts';
import { type Fs, isOfDesktop, userDataFs } from './folder-probe.ts';

/** How the path and the media address of a file in this folder begin in the text of a JSON file. */
function startsOf(folder: string): string[] {
  const path = join(folder, sep);
  return [path, createMediaProtocolUrl(path)].map((start) => JSON.stringify(start).slice(0, -1));
}

function renameIn(path: string, before: string, now: string, fs: Fs): void {
  const text = fs.readFileSync(path, 'utf8');
  const starts = startsOf(now);
  const renamed = startsOf(before).reduce(
    (json, start, at) => json.replaceAll(start, () => starts[at]!),
    text,
  );
  if (renamed === text) return;
  const { atime, mtime } = fs.statSync(path);
  replacePrivateFileSync(path, renamed, temporaryPathOf(path));
  fs.utimesSync(path, atime, mtime);
}

/**
 * Projects and lists name videos, voices and pictures in the user-data folder by their whole paths. After a move from
 * `before` to `now`, this gives them the new ones. Returns whether all files could be read and written.
 */
export function renamePathsSync(before: string, now: string, fs: Fs = userDataFs, folder = now): boolean {
  let isDone = true;
  for (const entry of fs.readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    try {
      if (entry.isDirectory() && !isOfDesktop(entry.name))
        isDone = renamePathsSync(before, now, fs, path) && isDone;
      else if (entry.isFile() && entry.name.endsWith('.json')) renameIn(path, before, now, fs);
    } catch {
      isDone = false;
    }
  }
  return isDone;
}
