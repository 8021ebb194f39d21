import { writeFile } from 'node:fs/promises';
import type { ProcessResult, RunOptions } from '#kit/process/run-process.ts';
import { escapeConcatPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { decimalText } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { EncodeSettings } from './encode-settings.ts';

/** Runs ffmpeg without a time limit. `GLOBAL_ARGS` are added automatically. */
export type RunFfmpeg = (args: readonly string[], options?: RunOptions) => Promise<ProcessResult>;

/**
 * One thread per filter graph: with more, small filters wait for each other, which doubles the render time. Only errors
 * are printed, because the user sees them.
 */
export const GLOBAL_ARGS = ['-hide_banner', '-v', 'error', '-y', '-filter_complex_threads', '1'];
/** Makes ffmpeg report its progress although only errors are printed. */
export const TELL_PROGRESS = ['-stats'];
export const FAST_START = ['-movflags', '+faststart'];
/** Uncompressed sound, which keeps intermediate files exact to the sample. */
export const PCM_ARGS = ['-c:a', 'pcm_s16le', '-ar', '48000', '-ac', '2'];

/**
 * Clips that are joined without encoding them again share the first one's header. `stitchable` keeps quality settings
 * out of the header, and the aspect sets the pixel shape, which most layouts leave slightly off square.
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
  /** The exact length. Lengths in files are rounded to milliseconds, and the errors would add up. */
  seconds: number;
  /** The clip contains a single frame. */
  single?: true;
}

/** Writes a list of files for ffmpeg to read as one, and returns the input options. */
export async function concatInput(listPath: string, clips: readonly JoinedClip[]): Promise<string[]> {
  const lines = clips.map(
    ({ path, seconds }) => `file '${escapeConcatPath(path)}'\nduration ${decimalText(seconds)}`,
  );
  await writeFile(listPath, lines.join('\n'));
  return ['-fflags', '+genpts', '-f', 'concat', '-safe', '0', '-i', listPath];
}
