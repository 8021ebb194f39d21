/** Runs the external programs for photo videos. */
import { type ProcessResult, type RunOptions, runProcess } from '#kit/process/run-process.ts';
import { withTimeLimit } from '#kit/time-limit.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';

/** Only the end of the output is kept, because it contains the lines that are needed. */
const OUTPUT_LIMIT = 4 * 1024 * 1024;
const RUN_TIMEOUT_MAX_MS = 1_200_000;
const SIPS = '/usr/bin/sips';

export const QUIETLY = ['-hide_banner', '-nostats', '-v', 'error', '-y'];

/** Rejects only after the program has ended. The error is a `TimeLimitError` when the time limit was exceeded. */
type Run = (
  args: readonly string[],
  options?: Pick<RunOptions, 'signal' | 'timeoutMs' | 'feed'>,
) => Promise<ProcessResult>;

export interface PhotoTools {
  ffmpeg: Run;
  ffprobe: Run;
  /** Writes a JPEG, or rejects. Only available on macOS. */
  convertHeic?(from: string, to: string, signal: AbortSignal): Promise<unknown>;
}

/** Returns the time limit for processing this many seconds of a video. */
export const timeoutFor = (seconds: number) =>
  Math.min(RUN_TIMEOUT_MAX_MS, Math.round((4 * seconds + 60) * 1000));

export const isDiskFull = (error: unknown): boolean =>
  errorFailCode(error) === 'space' || (error instanceof Error && isDiskFull(error.cause));

function runnerOf(program: () => string): Run {
  return async (args, { signal, timeoutMs, feed } = {}) => {
    signal?.throwIfAborted();
    // A stopped program is killed at once, because its output is discarded anyway.
    const run = (signal?: AbortSignal) =>
      runProcess(program(), args, { signal, feed, killSignal: 'SIGKILL', keepLast: OUTPUT_LIMIT });
    return timeoutMs ? withTimeLimit(timeoutMs, signal, run) : run(signal);
  };
}

export function createPhotoTools(paths: Pick<ChurchDeps, 'ffmpegPath' | 'ffprobePath'>): PhotoTools {
  const tools: PhotoTools = { ffmpeg: runnerOf(paths.ffmpegPath), ffprobe: runnerOf(paths.ffprobePath) };
  if (process.platform === 'darwin') {
    const sips = runnerOf(() => SIPS);
    tools.convertHeic = (from, to, signal) => sips(['-s', 'format', 'jpeg', from, '--out', to], { signal });
  }
  return tools;
}
