/** What several encodes of one render tell ffmpeg. */
import { writeFile } from 'node:fs/promises';
import type { ProcessResult, RunOptions } from '#kit/process/run-process.ts';
import { escapeConcatPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { decimalText } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { EncodeSettings } from './encode-settings.ts';

/** Runs ffmpeg without a time limit; `GLOBAL_ARGS` stand in front already. */
export type RunFfmpeg = (args: readonly string[], options?: RunOptions) => Promise<ProcessResult>;

/**
 * With a thread for every filter small filters wait for each other: a single thread halves the time of a render.
 * Errors alone are told, since they reach the user.
 */
export const GLOBAL_ARGS = ['-hide_banner', '-v', 'error', '-y', '-filter_complex_threads', '1'];
/** Has ffmpeg tell all the same how far it is. */
export const TELL_PROGRESS = ['-stats'];
export const FAST_START = ['-movflags', '+faststart'];
/** Keeps the sound exact to the sample in files that are read again. */
export const PCM_ARGS = ['-c:a', 'pcm_s16le', '-ar', '48000', '-ac', '2'];

/**
 * Clips that are joined without encoding their picture again share the header of the first one. `stitchable` keeps the
 * quality out of it, and the aspect the shape of the pixels, which most layouts leave off square by a hair.
 */
export function h264Args(
  { videoPreset, videoCrf, frameRate }: EncodeSettings,
  { width, height }: Size,
): string[] {
  return [
    ...['-c:v', 'libx264', '-preset', videoPreset, '-crf', videoCrf, '-r', decimalText(frameRate)],
    ...['-pix_fmt', 'yuv420p', '-x264-params', 'stitchable=1', '-aspect', `${width}:${height}`],
  ];
}

export function aacArgs({ audioBitrate }: Pick<EncodeSettings, 'audioBitrate'>): string[] {
  return ['-c:a', 'aac', '-ar', '48000', '-ac', '2', '-b:a', audioBitrate];
}

export interface JoinedClip {
  path: string;
  /** Exact: the lengths that files tell are rounded to milliseconds, which adds up over many of them. */
  seconds: number;
  /** It holds one picture. */
  single?: true;
}

/** Writes the list of files that ffmpeg is to read as one, and answers its input. */
export async function concatInput(listPath: string, clips: readonly JoinedClip[]): Promise<string[]> {
  const lines = clips.map(
    ({ path, seconds }) => `file '${escapeConcatPath(path)}'\nduration ${decimalText(seconds)}`,
  );
  await writeFile(listPath, lines.join('\n'));
  return ['-fflags', '+genpts', '-f', 'concat', '-safe', '0', '-i', listPath];
}
