/** Runs yt-dlp, whichever copy is in use. All code uses this module for that. */

import { existsSync } from 'node:fs';
import { dirname, isAbsolute } from 'node:path';
import type { ProcessResult, RunOptions, runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { YOUTUBE_METADATA_TIMEOUT_MS } from '#shared/limits.ts';
import { asRecord } from '#shared/record.ts';

const VERSION_TIMEOUT_MS = 15_000;

/**
 * After an interrupt, yt-dlp first ends the ffmpeg that it started. If it were terminated, ffmpeg would continue
 * downloading.
 */
const YT_DLP_STOP = { killSignal: 'SIGINT' } as const;

/** Ignores configuration files of the user or in the working folder, since they could start other programs. */
const OURS_ALONE = ['--ignore-config'];

/** The oldest version that can read our lists of formats. Versions are dates, so they can be compared as text. */
export const OLDEST_TRIED = '2025.04.30';
/** From this version on, YouTube needs a JavaScript runtime. Older versions refuse the option that names one. */
const NEEDS_JS_RUNTIME = '2025.11.12';

/**
 * The facts that yt-dlp reports about a video. They contain addresses signed for the user, so they must never be
 * logged.
 */
export type VideoInfo = Record<string, unknown>;

interface YtDlpServices {
  run: typeof runProcess;
  resolveMediaBinary: ResolveMediaBinary;
  /** Resolves when this run's update of yt-dlp has ended. */
  updateEnded(): Promise<void>;
}

export type YtDlp = ReturnType<typeof createYtDlp>;

/** Waits for work until the signal fires. The work itself continues, because others may be waiting for it, too. */
function unlessStopped<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal?.reason);
    if (signal?.aborted) stop();
    signal?.addEventListener('abort', stop, { once: true });
    void work.then(resolve, reject).finally(() => signal?.removeEventListener('abort', stop));
  });
}

export function createYtDlp({ run, resolveMediaBinary, updateEnded }: YtDlpServices) {
  /** The version of each copy. Starting yt-dlp can take seconds, so each copy is asked only once. */
  const versions = new Map<string, Promise<string>>();

  /** The version of a program; empty when it can't be started. */
  function readBinaryVersion(path: string): Promise<string> {
    const version = run(path, ['--version'], { timeoutMs: VERSION_TIMEOUT_MS }).then(
      ({ stdout }) => stdout.trim(),
      () => {
        // A failure isn't stored, because the user may install the program while the application runs.
        versions.delete(path);
        return '';
      },
    );
    versions.set(path, version);
    return version;
  }

  async function inUse() {
    const path = resolveMediaBinary('yt-dlp');
    return { path, version: await (versions.get(path) ?? readBinaryVersion(path)) };
  }

  async function bestCopy() {
    const copy = await inUse();
    if (copy.version >= OLDEST_TRIED) return copy;
    await updateEnded();
    return inUse();
  }

  /**
   * Runs yt-dlp. After an abort the call ends when the program has ended. Without `timeoutMs` the limit is a minute.
   */
  async function runYtDlp(args: readonly string[], options: RunOptions = {}): Promise<ProcessResult> {
    const { path, version } = await unlessStopped(bestCopy(), options.signal);
    const plugins = version >= OLDEST_TRIED ? ['--no-plugin-dirs'] : [];
    const runtime = version >= NEEDS_JS_RUNTIME ? ['--js-runtimes', `node:${process.execPath}`] : [];
    return run(path, [...OURS_ALONE, ...plugins, ...runtime, ...args], {
      timeoutMs: YOUTUBE_METADATA_TIMEOUT_MS,
      ...options,
      ...YT_DLP_STOP,
    });
  }

  return {
    runYtDlp,
    readBinaryVersion,

    /** Stores the version of a copy that has been replaced. */
    noteVersion: (path: string, version: string) => void versions.set(path, Promise.resolve(version)),

    /** The facts about a YouTube or Google Drive video. Rejects when yt-dlp fails or prints no record. */
    async readYouTubeMetadata(link: string, signal?: AbortSignal): Promise<VideoInfo> {
      const args = ['--no-playlist', '--dump-single-json', '--skip-download', link];
      const info = asRecord(JSON.parse((await runYtDlp(args, { signal })).stdout));
      if (!info) throw new Error('yt-dlp told nothing of the video');
      return info;
    },

    /** The folder of our own ffmpeg, with which yt-dlp should cut and join. Null when the system's ffmpeg is used. */
    ffmpegDir(): string | null {
      const path = resolveMediaBinary('ffmpeg');
      return isAbsolute(path) && existsSync(path) ? dirname(path) : null;
    },
  };
}
