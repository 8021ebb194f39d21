/** One attempt at a YouTube video: as two streams side by side, or in one run where the site has no such pair. */

import { join } from 'node:path';
import type { RunOptions } from '#kit/process/run-process.ts';
import { YOUTUBE_DOWNLOAD_TIMEOUT_MS } from '#shared/limits.ts';
import type { DownloadProgress } from '../requests.ts';
import { DownloadFailure } from './download-failure.ts';
import { findDownloadedVideoFile, findStream } from './downloaded-files.ts';
import {
  AUDIO_FORMAT,
  type DownloadRun,
  downloadArgs,
  downloadFormats,
  mergeArgs,
  outputTemplateOf,
  type Quality,
  STREAM_PREFIX,
} from './formats.ts';
import { createProgressTracker, followRun } from './progress.ts';
import type { YtDlp } from './yt-dlp.ts';

/** The ffmpeg that cuts a section ends as if all were well when the connection breaks. Only such a line tells. */
const BROKEN_OFF = /Stream ends prematurely|: partial file/;

export interface Programs {
  runYtDlp: YtDlp['runYtDlp'];
  runFfmpeg(args: readonly string[], options: RunOptions): Promise<unknown>;
}

export interface Attempt extends Pick<DownloadRun, 'source' | 'infoJsonPath' | 'ffmpegDir' | 'sections'> {
  videoDir: string;
  quality: Quality;
  signal: AbortSignal;
  onProgress(progress: DownloadProgress): void;
}

interface StreamsAttempt extends Attempt {
  audioDir: string;
  /** The sound that an earlier attempt brought. */
  audioPath: string | null;
  /** The sound is whole, while the picture may still be coming. */
  onAudio(path: string): void;
}

async function fetchRun({ runYtDlp }: Programs, run: DownloadRun, options: RunOptions): Promise<void> {
  const { stderr } = await runYtDlp(downloadArgs(run), {
    ...options,
    timeoutMs: YOUTUBE_DOWNLOAD_TIMEOUT_MS,
  });
  if (BROKEN_OFF.test(stderr)) throw new DownloadFailure('network');
}

/** Rejects with the first failure, and only when no program writes in the folders any more. */
export async function downloadStreams(programs: Programs, attempt: StreamsAttempt) {
  const { audioDir, videoDir, quality, onProgress, onAudio } = attempt;
  const tracker = createProgressTracker({ keys: attempt.audioPath ? ['video'] : ['audio', 'video'] });

  // Its reason is the first failure: the runs that are stopped in its wake can't hide it.
  const both = new AbortController();
  const { signal } = both;
  const stop = () => both.abort(attempt.signal.reason);
  if (attempt.signal.aborted) stop();
  attempt.signal.addEventListener('abort', stop, { once: true });

  async function fetchStream(stream: 'audio' | 'video', dir: string, format: string, extension: string) {
    const run = { ...attempt, format, outputTemplate: outputTemplateOf(dir, stream), merge: false };
    await fetchRun(programs, run, { signal, ...followRun(tracker, onProgress, stream) });
    const path = await findStream(dir, STREAM_PREFIX[stream], [extension]);
    if (!path) throw new Error(`Downloaded YouTube ${stream} file was not found`);
    signal.throwIfAborted();
    if (stream === 'audio') onAudio(path);
    return path;
  }

  const streams = [
    fetchStream('video', videoDir, downloadFormats(quality).video, 'mp4'),
    attempt.audioPath ?? fetchStream('audio', audioDir, AUDIO_FORMAT, 'm4a'),
  ] as const;
  try {
    const [videoPath, audioPath] = await Promise.all(streams);
    const merging = tracker.merge();
    if (merging) onProgress(merging);
    const mergeFrom = Date.now();
    const filePath = join(videoDir, `${STREAM_PREFIX.merged}.mp4`);
    await programs.runFfmpeg(mergeArgs(videoPath, audioPath, filePath), {
      signal,
      timeoutMs: YOUTUBE_DOWNLOAD_TIMEOUT_MS,
      killSignal: 'SIGKILL',
    });
    return { filePath, mergeMs: Date.now() - mergeFrom };
  } catch (error) {
    both.abort(error);
    await Promise.allSettled(streams);
    throw signal.reason;
  } finally {
    attempt.signal.removeEventListener('abort', stop);
  }
}

/** yt-dlp fetches and joins by itself. `sizes` are those of the formats that it may choose. */
export async function downloadInOnePass(
  programs: Programs,
  attempt: Attempt,
  sizes?: ReadonlyMap<string, number>,
): Promise<string> {
  const { videoDir, quality, signal, onProgress } = attempt;
  const format = downloadFormats(quality).single;
  await fetchRun(
    programs,
    { ...attempt, format, outputTemplate: outputTemplateOf(videoDir, 'video') },
    { signal, ...followRun(createProgressTracker({ sizes }), onProgress) },
  );
  const path = await findDownloadedVideoFile(videoDir);
  if (!path) throw new Error('Downloaded YouTube video file was not found');
  return path;
}
