/** The one way to run yt-dlp, whichever copy is in use. */

import { existsSync } from 'node:fs';
import { dirname, isAbsolute } from 'node:path';
import type { ProcessResult, RunOptions, runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { YOUTUBE_METADATA_TIMEOUT_MS } from '#shared/limits.ts';
import { asRecord } from '#shared/record.ts';

const VERSION_TIMEOUT_MS = 15_000;

/** An interrupted yt-dlp first ends the ffmpeg that it started. A terminated one leaves it downloading. */
const YT_DLP_STOP = { killSignal: 'SIGINT' } as const;

/** Only what a run is told counts: a configuration of the user's, or of whatever folder we work in, may start programs. */
const OURS_ALONE = ['--ignore-config'];

// Versions are dates, so they compare as text.
/** The oldest that is known to read our format lists. */
export const OLDEST_TRIED = '2025.04.30';
/** From here on YouTube needs a JavaScript runtime. Older ones refuse the option that names it. */
const NEEDS_JS_RUNTIME = '2025.11.12';

/** What yt-dlp tells of one video. Its addresses are signed for the user, so none of it may reach a log. */
export type VideoInfo = Record<string, unknown>;

interface YtDlpServices {
  run: typeof runProcess;
  resolveMediaBinary: ResolveMediaBinary;
  /** Resolves when the self-update of this run is over. */
  updateEnded(): Promise<void>;
}

export type YtDlp = ReturnType<typeof createYtDlp>;

/** Others may wait for the same work, so a stop only ends the waiting. */
function unlessStopped<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal?.reason);
    if (signal?.aborted) stop();
    signal?.addEventListener('abort', stop, { once: true });
    void work.then(resolve, reject).finally(() => signal?.removeEventListener('abort', stop));
  });
}

export function createYtDlp({ run, resolveMediaBinary, updateEnded }: YtDlpServices) {
  /** A start of yt-dlp takes up to seconds, so each copy is asked once. */
  const versions = new Map<string, Promise<string>>();

  /** Empty when the program doesn't run. */
  function readBinaryVersion(path: string): Promise<string> {
    const version = run(path, ['--version'], { timeoutMs: VERSION_TIMEOUT_MS }).then(
      ({ stdout }) => stdout.trim(),
      () => {
        // The user may install one while the application runs.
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

  /** A stopped run answers when the program is gone. Without a `timeoutMs` it has a minute. */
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

    /** Another program has taken this path. */
    noteVersion: (path: string, version: string) => void versions.set(path, Promise.resolve(version)),

    /** Also of a Drive file. Rejects when the run fails or prints no record. */
    async readYouTubeMetadata(link: string, signal?: AbortSignal): Promise<VideoInfo> {
      const args = ['--no-playlist', '--dump-single-json', '--skip-download', link];
      const info = asRecord(JSON.parse((await runYtDlp(args, { signal })).stdout));
      if (!info) throw new Error('yt-dlp told nothing of the video');
      return info;
    },

    /** So that yt-dlp cuts and joins with our ffmpeg; null when that is the machine's own. */
    ffmpegDir(): string | null {
      const path = resolveMediaBinary('ffmpeg');
      return isAbsolute(path) && existsSync(path) ? dirname(path) : null;
    },
  };
}
