// Builds the ffmpeg arguments that prepare a video for the library: its main file, a short preview and a thumbnail.
import { parseProgress } from '#media/ffmpeg/encode-progress.ts';
import { clamp, decimalText } from '#shared/numbers.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { LibraryItem } from '../hub/server/records.ts';

type Aspect = LibraryItem['aspect'];

const MIB = 1024 * 1024;
const LIBRARY_TARGET = {
  maxBytes: 120 * MIB,
  aimBytes: 105 * MIB,
  minVideoKbps: 2500,
  maxVideoKbps: 8000,
  audioKbps: 192,
  fps: 30,
};
const LIBRARY_PREVIEW_SECONDS = 6;
export const LIBRARY_THUMB_AT = 2;

const FRAMES: Record<Aspect, Size & { smallWidth: number }> = {
  '16:9': { width: 1920, height: 1080, smallWidth: 640 },
  '9:16': { width: 1080, height: 1920, smallWidth: 360 },
};

export const QUIET = ['-hide_banner', '-y', '-loglevel', 'error'];
export const PROGRESS = ['-progress', 'pipe:1', '-nostats'];
export const FAST_START = ['-movflags', '+faststart'];
export const SILENCE = 'anullsrc=r=48000:cl=stereo';
export const STEREO_AAC = ['-c:a', 'aac', '-b:a', `${LIBRARY_TARGET.audioKbps}k`, '-ar', '48000', '-ac', '2'];
/**
 * Encoder settings for the main file and for the card at its end. Only with equal settings do both get the same
 * headers, so that they can be joined without encoding.
 */
export const TAIL_X264 = [
  ...['-c:v', 'libx264', '-preset', 'slow', '-crf', '20', '-g', '60'],
  ...['-pix_fmt', 'yuv420p', '-chroma_sample_location', 'left'],
];

function requirePositive(values: Record<string, number>): void {
  for (const [name, value] of Object.entries(values))
    if (!(Number.isFinite(value) && value > 0)) throw new RangeError(`${name} 는 0 보다 큰 수`);
}

export function requireFilled(paths: Record<string, string>): void {
  for (const [name, path] of Object.entries(paths)) if (!path) throw new RangeError(`${name} 이 비었음`);
}

export function aspectOf(width: number, height: number): Aspect {
  requirePositive({ width, height });
  return height > width ? '9:16' : '16:9';
}

function frameOf(aspect: Aspect) {
  if (!Object.hasOwn(FRAMES, aspect)) throw new RangeError('frameOf: aspect 는 16:9·9:16 만');
  return FRAMES[aspect];
}

export function videoKbpsFor(durationSeconds: number): number {
  requirePositive({ durationSeconds });
  const { aimBytes, audioKbps, minVideoKbps, maxVideoKbps } = LIBRARY_TARGET;
  return clamp(Math.floor((aimBytes * 8) / durationSeconds / 1000) - audioKbps, minVideoKbps, maxVideoKbps);
}

/** Returns the bit rate for a second attempt, 5 % below what would fit exactly. Returns null when the file fits. */
export function nextKbps(sizeBytes: number, kbps: number): number | null {
  requirePositive({ sizeBytes, kbps });
  const { maxBytes } = LIBRARY_TARGET;
  return sizeBytes <= maxBytes ? null : Math.floor(((kbps * maxBytes) / sizeBytes) * 0.95);
}

interface Encode {
  src: string;
  out: string;
  aspect: Aspect;
}

interface MainEncode extends Encode {
  videoKbps: number;
  hasAudio: boolean;
  /** The filters that `asFilmColours` returns for the source. */
  toFilm: string;
}

export function compressArgs({ src, out, aspect, videoKbps, hasAudio, toFilm }: MainEncode): string[] {
  requireFilled({ src, out });
  requirePositive({ videoKbps });
  const { width, height } = frameOf(aspect);
  const kbps = Math.floor(videoKbps);
  const fit = [
    // Broadcast cameras record interlaced video, and pixels that are wider than high.
    'yadif=deint=interlaced,scale=iw*sar:ih',
    `scale=${width}:${height}:force_original_aspect_ratio=decrease:force_divisible_by=2`,
    toFilm,
    `pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2:color=black,setsar=1,fps=${LIBRARY_TARGET.fps}`,
  ];
  // The players on church computers stop at a file without a sound track, so silence is added.
  const streams = hasAudio
    ? ['-map', '0:v:0', '-map', '0:a:0', '-af', IN_STEREO]
    : ['-f', 'lavfi', '-i', SILENCE, '-map', '0:v:0', '-map', '1:a', '-shortest'];
  return [
    ...[...QUIET, '-i', src, ...streams, '-vf', fit.join()],
    ...[...TAIL_X264, '-profile:v', 'high', '-maxrate', `${kbps}k`, '-bufsize', `${2 * kbps}k`],
    // A timecode or chapters would add a third stream, and the file couldn't be joined without encoding.
    ...['-write_tmcd', '0', '-map_chapters', '-1', '-map_metadata', '-1'],
    ...[...STEREO_AAC, ...FAST_START, ...PROGRESS, out],
  ];
}

export function previewArgs({ src, out, aspect }: Encode): string[] {
  requireFilled({ src, out });
  return [
    ...[...QUIET, '-i', src, '-t', String(LIBRARY_PREVIEW_SECONDS), '-map', '0:v:0', '-map', '0:a:0?'],
    ...['-vf', `scale=${frameOf(aspect).smallWidth}:-2,setsar=1,fps=${LIBRARY_TARGET.fps}`],
    ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '28', '-pix_fmt', 'yuv420p'],
    ...['-c:a', 'aac', '-b:a', '96k', '-ac', '2', ...FAST_START, out],
  ];
}

/** Makes the thumbnail from the main file. A JPEG needs BT.601 colours, whatever its film uses. */
export function thumbArgs({ src, out, aspect, at = LIBRARY_THUMB_AT }: Encode & { at?: number }): string[] {
  requireFilled({ src, out });
  if (!(Number.isFinite(at) && at >= 0)) throw new RangeError('at 은 0 이상 수');
  const filters = `scale=${frameOf(aspect).smallWidth}:-2,colorspace=iall=bt709:all=bt601-6-625:fast=1`;
  return [...QUIET, '-ss', decimalText(at), '-i', src, '-frames:v', '1', '-vf', filters, '-q:v', '3', out];
}

/** Returns the progress from 0 to 1, or null for a line without a time. */
export function progressOf(line: string, durationSeconds: number): number | null {
  if (!(durationSeconds > 0)) return null;
  if (line.trim() === 'progress=end') return 1;
  const seconds = line.includes('out_time_ms=') ? parseProgress(line) : null;
  return seconds === null ? null : Math.min(1, seconds / durationSeconds);
}
