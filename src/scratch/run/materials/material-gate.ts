/** Accepts only ordinary pictures and MP4 or MOV videos of a reasonable size for ffmpeg. */
import { open } from 'node:fs/promises';
import { asRecord, listOf } from '#shared/record.ts';

const PICTURE_FORMATS = ['png_pipe', 'jpeg_pipe', 'webp_pipe', 'gif', 'image2'];
const FORMATS_OF_KIND = new Map([
  ['video', ['mov,mp4,m4a,3gp,3g2,mj2']],
  ['photo', PICTURE_FORMATS],
  ['stock', PICTURE_FORMATS],
  ['image', PICTURE_FORMATS],
]);
export const MAX_PIXELS = 40_000_000;

const HEAD_BYTES = 64;
/** ffmpeg recognises playlists and concat lists by their content and would read the files that they name. */
const LIST_HEADS = [/^\s*#EXTM3U/, /^\s*ffconcat/i, /^\s*file\s+'/];

/** Throws when the file can't be opened. */
export async function readHead(file: string, bytes = HEAD_BYTES): Promise<Buffer> {
  const handle = await open(file);
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(bytes), 0, bytes, 0);
    return buffer.subarray(0, bytesRead);
  } finally {
    await handle.close();
  }
}

/** Whether the file is such a list. This must be checked before ffprobe reads the file, too. */
export const listHead = (head: Buffer): boolean =>
  LIST_HEADS.some((begins) => begins.test(head.toString('latin1', 0, HEAD_BYTES)));

/** `probe` is ffprobe's JSON output about format and streams. The user's own videos are checked as "video". */
export function checkMaterial(
  kind: string,
  probe: unknown,
  head: Buffer,
): { ok: true } | { ok: false; reason: 'format' | 'size' } {
  const { format, streams } = asRecord(probe) ?? {};
  const isAllowed = FORMATS_OF_KIND.get(kind)?.some((name) => name === asRecord(format)?.format_name);
  const picture = listOf(streams)
    .map(asRecord)
    .find((each) => each?.codec_type === 'video');
  const { width, height } = picture ?? {};
  const hasSize = typeof width === 'number' && typeof height === 'number' && width > 0 && height > 0;
  if (listHead(head) || !isAllowed || !hasSize) return { ok: false, reason: 'format' };
  return width * height > MAX_PIXELS ? { ok: false, reason: 'size' } : { ok: true };
}
