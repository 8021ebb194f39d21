/**
 * Makes one attempt to download a YouTube video. Picture and sound are downloaded at the same time, or in a single run
 * when the site doesn't offer them separately.
 */

import { join } from 'node:path';
import type { RunOptions } from '#kit/process/run-process.ts';
import type { DownloadProgress } from '../requests.ts';
import { DownloadFailure } from './download-failure.ts';
import { findDownloadedVideoFile, findStream } from './downloaded-files.ts';
import {
  AUDIO_FORMAT,
  DOWNLOAD_LIMIT,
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

const MERGE_TIMEOUT_MS = 30 * 60_000;
/** Matches the message of a broken connection. When ffmpeg downloads a section, it reports success even then. */
const BROKEN_OFF = /Stream ends prematurely|: partial file/;
/** ffmpeg leaves out the pieces that a site refuses, and reports success, too. */
const LEFT_OUT = /Failed to open (segment|fragment)/;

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
  /** The sound file from an earlier attempt. */
  audioPath: string | null;
  /** Called when the sound is complete. The picture may still be downloading. */
  onAudio(path: string): void;
}

async function fetchRun({ runYtDlp }: Programs, run: DownloadRun, options: RunOptions): Promise<void> {
  const { stderr } = await runYtDlp(downloadArgs(run), {
    ...options,
    ...DOWNLOAD_LIMIT,
  });
  if (BROKEN_OFF.test(stderr)) throw new DownloadFailure('network');
  if (LEFT_OUT.test(stderr)) throw new DownloadFailure('blocked');
}

/** Rejects with the first failure, but only after all programs have stopped writing to the folders. */
export async function downloadStreams(programs: Programs, attempt: StreamsAttempt) {
  const { audioDir, videoDir, quality, onProgress, onAudio } = attempt;
  const tracker = createProgressTracker({ keys: attempt.audioPath ? ['video'] : ['audio', 'video'] });

  // Stops both downloads when one fails. Its reason keeps the first failure, which the error of the stopped run would
  // otherwise hide.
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
      timeoutMs: MERGE_TIMEOUT_MS,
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

/** Lets yt-dlp download and join the video in one run. `sizes` lists the formats that it may choose. */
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
