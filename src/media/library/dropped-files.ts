/** Checks the paths of dropped files before the library takes them, because they come from the page. */
import { constants, lstat, open } from 'node:fs/promises';
import { basename, isAbsolute } from 'node:path';
import { hasLetters } from '#kit/read-parts.ts';
import { isJpeg, isPng, sniffImage } from '../pictures/picture-heads.ts';
import { assetKindOf, ENTRIES } from './file-kinds.ts';
import { type EntryKind, type LibraryAddResult, MAX_DROP_FILES } from './types.ts';
import { isMp4, isWebm } from './video-import.ts';

const MAX_PATH_LENGTH = 4096;
const HEAD_BYTES = 32;
/** An MP3 may begin with padding. */
const MUSIC_SCAN_BYTES = 4096;
const OPEN_FLAGS = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

const beginsWithAny = (head: Buffer, marks: string[]) => marks.some((mark) => hasLetters(head, mark));

/** Whether this byte after 0xff starts a frame of MPEG audio or ADTS. */
function isAudioSync(byte: number): boolean {
  const [version, layer] = [(byte >> 3) & 3, (byte >> 1) & 3];
  return (byte & 0xe0) === 0xe0 && version !== 1 && (layer !== 0 || (byte & 0xf6) === 0xf0);
}

const SIGNATURES: Record<EntryKind, (head: Buffer) => boolean> = {
  layers: (head) => isPng(head) || isJpeg(head) || sniffImage(head).format !== null,
  videos: (head) => isMp4(head) || isWebm(head),
  music: (head) =>
    (hasLetters(head, 'RIFF') && hasLetters(head, 'WAVE', 8)) ||
    isMp4(head) ||
    beginsWithAny(head, ['OggS', 'fLaC', 'ADIF']) ||
    head.includes('ID3') ||
    head.some((byte, at) => byte === 0xff && isAudioSync(head[at + 1] ?? 0)),
  fonts: (head) => beginsWithAny(head, ['\0\x01\0\0', 'OTTO', 'true', 'ttcf', 'wOF2']),
};

/** Returns why a file is refused, or null when it is accepted. */
async function checkDroppedFile(path: string): Promise<string | null> {
  const isSound = path.length <= MAX_PATH_LENGTH && !path.includes('\0') && isAbsolute(path);
  if (!isSound || path.split(/[/\\]/).includes('..')) return 'unreadable';
  const kind = assetKindOf(path);
  if (!kind) return 'unsupported';
  const seen = await lstat(path);
  if (!seen.isFile() || seen.size === 0) return 'unreadable';
  if (seen.size > ENTRIES[kind].maxBytes) return 'too-large';
  const file = await open(path, OPEN_FLAGS);
  try {
    // The file may have been replaced since it was checked.
    const opened = await file.stat();
    if (!opened.isFile() || opened.dev !== seen.dev || opened.ino !== seen.ino) return 'unreadable';
    const { buffer, bytesRead } = await file.read(
      Buffer.alloc(kind === 'music' ? MUSIC_SCAN_BYTES : HEAD_BYTES),
    );
    return SIGNATURES[kind](buffer.subarray(0, bytesRead)) ? null : 'unsupported';
  } finally {
    await file.close();
  }
}

/** Adds the files one after another, so that they keep the order of the drop. */
export async function addDroppedFiles(
  paths: readonly string[],
  addFiles: (paths: string[]) => Promise<LibraryAddResult>,
): Promise<LibraryAddResult> {
  const result: LibraryAddResult = { added: [], failed: [] };
  for (const path of paths.slice(0, MAX_DROP_FILES)) {
    const refused = (reason: string) => ({ added: [], failed: [{ name: basename(path), reason }] });
    const reason = await checkDroppedFile(path).catch(() => 'unreadable');
    const { added, failed } = reason
      ? refused(reason)
      : await addFiles([path]).catch(() => refused('unwritable'));
    result.added.push(...added);
    result.failed.push(...failed);
  }
  return result;
}
