// Reads a picture's format and size from its first bytes. Nothing is decoded, so a huge picture is refused before it
// uses memory.
import { open } from 'node:fs/promises';
import { PNG_COLOURS } from '#media/ffmpeg/picture-colours.ts';
import type { Size } from '#shared/render/render-types.ts';
import { MAX_BYTES, MAX_SIDE } from './thumb-limits.ts';

const PNG_HEAD_BYTES = 33;
/** Longest side in pixels of a still from a video. */
export const FRAME_SIDE = 1920;

export const bytesOf = (value: unknown): Buffer =>
  value instanceof Uint8Array ? Buffer.from(value.buffer, value.byteOffset, value.length) : Buffer.alloc(0);

export function mimeOf(bytes: Buffer): string | null {
  const head = bytes.toString('latin1', 0, 12);
  if (head.startsWith('\x89PNG\r\n\x1a\n')) return 'image/png';
  if (head.startsWith('\xff\xd8\xff')) return 'image/jpeg';
  return head.startsWith('RIFF') && head.slice(8) === 'WEBP' ? 'image/webp' : null;
}

export function pngSize(bytes: Buffer): Size | null {
  if (bytes.length < 24 || mimeOf(bytes) !== 'image/png') return null;
  if (bytes.readUInt32BE(8) !== 13 || bytes.toString('latin1', 12, 16) !== 'IHDR') return null;
  const size = { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) };
  return size.width > 0 && size.height > 0 ? size : null;
}

export const fitsSide = (size: Size | null, side: number): size is Size =>
  size !== null && Math.max(size.width, size.height) <= side;

export function pngProblem(bytes: Buffer): 'invalid' | 'too-big' | null {
  if (mimeOf(bytes) !== 'image/png') return 'invalid';
  if (bytes.length > MAX_BYTES) return 'too-big';
  const size = pngSize(bytes);
  if (!size) return 'invalid';
  return fitsSide(size, MAX_SIDE) ? null : 'too-big';
}

export async function pngSizeOfFile(path: string): Promise<Size | null> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(PNG_HEAD_BYTES));
    return pngSize(buffer.subarray(0, bytesRead));
  } finally {
    await file.close();
  }
}

/** Returns the ffmpeg arguments for the frame at a second of a video file or link. */
export const frameAtArgs = (video: string, second: number) => [
  ...['-v', 'error', '-y', '-ss', second.toFixed(3)],
  ...['-i', video, '-map', '0:v:0', '-frames:v', '1'],
];

export const fullStillArgs = (video: string, second: number, out: string) => [
  ...frameAtArgs(video, second),
  ...[
    '-vf',
    `scale='min(${FRAME_SIDE},iw)':'min(${FRAME_SIDE},ih)':force_original_aspect_ratio=decrease,${PNG_COLOURS}`,
  ],
  ...['-f', 'image2', '-c:v', 'png', out],
];
