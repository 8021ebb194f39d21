/** Downloads the catalogue's remote tracks, processes them like the built-in ones, and keeps them permanently. */
import { lstat, mkdir, readdir, writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import type { FetchAsset, FetchFailure } from '../fetch-asset.ts';
import { isAllowedBgmHost, MAX_BGM_SOURCE_BYTES, remoteUrl } from './bgm-archive.ts';
import type { CatalogTrack, RemoteTrack } from './bgm-catalog.ts';
import { encodeArgs, measureArgs, parseLoudnorm } from './bgm-recipe.ts';

const BGM_FETCH_TIMEOUT_MS = 180_000;
/**
 * Must match the names that `finish` builds, such as "a.ogg.4321-1700000000000.src.mp3". A name
 * without the two numbers and the marker is left alone by the sweep.
 */
const BGM_TEMP_NAME = /\.\d+-\d+\.(src|work)\./;
const BGM_TEMP_AGE_MS = 60 * 60 * 1000;
const PROGRESS_STEPS = 20;

type BgmEnsureResult =
  | { ok: true; path: string }
  | { ok: false; reason: FetchFailure | 'unknown' | 'convert-failed' | 'unwritable' };
type OnProgress = (ratio: number) => void;

export interface BgmStoreOptions {
  cacheDir: string;
  tracks: readonly CatalogTrack[];
  archiveHost: string;
  fetchAsset: FetchAsset;
  ffmpegPath: string;
  run(command: string, args: readonly string[]): Promise<{ stderr: string }>;
  timeoutMs?: number;
}

export type BgmStore = ReturnType<typeof createBgmStore>;

/** Removes files left by a crash. Recent files may belong to another running instance and stay. */
async function sweepBgmTemps(cacheDir: string): Promise<string[]> {
  const removed: string[] = [];
  // Before the first download the folder may not exist, which counts as empty.
  for (const name of await readdir(cacheDir).catch(() => [])) {
    // `lstat` doesn't follow symbolic links, so a link isn't a regular file here and stays.
    const info = BGM_TEMP_NAME.test(name) ? await lstat(join(cacheDir, name)).catch(() => null) : null;
    if (!info?.isFile() || Date.now() - info.mtimeMs <= BGM_TEMP_AGE_MS) continue;
    await rm(join(cacheDir, name)).catch(() => {});
    removed.push(name);
  }
  return removed;
}

export function createBgmStore(options: BgmStoreOptions) {
  const { cacheDir, archiveHost, fetchAsset, ffmpegPath, run, timeoutMs = BGM_FETCH_TIMEOUT_MS } = options;
  // Holds only the remote tracks. For any other file name `has` is false, `pathOf` is null and
  // `ensure` answers 'unknown', so no path is built from an unlisted name.
  const rows = new Map(options.tracks.flatMap((track) => (track.remote ? [[track.file, track]] : [])));
  const jobs = new Map<string, { result: Promise<BgmEnsureResult>; listeners: Set<OnProgress> }>();

  const pathOf = (file: string) => (rows.has(file) ? join(cacheDir, file) : null);
  // An empty file counts as absent and is downloaded again.
  const has = async (file: string) => rows.has(file) && (await fileSize(join(cacheDir, file))) > 0;

  function fetchSource(track: RemoteTrack, report: OnProgress) {
    let lastStep = -1;
    return fetchAsset({
      urls: [remoteUrl(track, archiveHost)],
      maxBytes: MAX_BGM_SOURCE_BYTES,
      timeoutMs,
      digest: { algorithm: 'sha1', hex: track.sha1.toLowerCase() },
      allowsRedirect: (url) => isAllowedBgmHost(url, archiveHost),
      onProgress(received, declared) {
        // The catalogue's size stands in when the server declares none.
        const share = received / (declared || track.size);
        // Limits the reports to one for each twentieth of the file: shares of 0.51 and 0.54 both
        // give step 10, so the second is dropped.
        const step = Math.floor(Math.min(1, share) * PROGRESS_STEPS);
        // The download fills the bar up to 0.9, so half of the bytes report 0.45. The rest is left
        // for the conversion, and the cap of 0.95 holds if more arrives than was expected.
        if (Number.isFinite(share) && step !== lastStep) report(Math.min(0.95, share * 0.9));
        lastStep = step;
      },
    });
  }

  /** Converts a downloaded track and stores it. Only a complete track gets its final name. */
  async function finish({ src, cut }: RemoteTrack, bytes: Buffer, path: string, report: OnProgress) {
    // The process id and the time keep the temporary files of two running instances apart.
    const stem = `${path}.${process.pid}-${Date.now()}`;
    const source = `${stem}.src${extname(src) || '.mp3'}`;
    try {
      await mkdir(cacheDir, { recursive: true });
      await writeFile(source, bytes);
      report(0.95);
      // The first of two passes over the source. It only measures, and the second pass needs its
      // values to reach the target loudness.
      const measure = parseLoudnorm((await run(ffmpegPath, measureArgs(source, cut))).stderr);
      if (!measure) throw new Error('no loudness was measured');
      await replaceThrough(path, `${stem}.work.ogg`, async (work) => {
        await run(ffmpegPath, encodeArgs(source, cut, measure, work));
        // Without this check, `ensure` could report success for a file that `has` treats as
        // absent.
        if ((await fileSize(work)) === 0) throw new Error('nothing was encoded');
      });
    } finally {
      // A failed removal is ignored, so that it neither spoils a finished track nor hides the
      // error that ended the `try` block. A later sweep can remove the file.
      await rm(source, { force: true }).catch(() => {});
    }
  }

  async function download(track: RemoteTrack, listeners: Set<OnProgress>): Promise<BgmEnsureResult> {
    const path = join(cacheDir, track.file);
    // A track that is already stored returns here without any progress report.
    if (await has(track.file)) return { ok: true, path };
    const report = (ratio: number) => {
      // The set is read at each report, so a caller that joins a running download hears the
      // remaining steps.
      for (const listener of listeners) {
        try {
          listener(ratio);
        } catch {
          // An error in one listener must not keep the others from being called.
        }
      }
    };
    const source = await fetchSource(track, report);
    if (!source.ok) return source;
    try {
      await finish(track, source.bytes, path, report);
    } catch (error) {
      // A full disk is reported as such and not as a fault of the track.
      return { ok: false, reason: errorFailCode(error) === 'space' ? 'unwritable' : 'convert-failed' };
    }
    report(1);
    return { ok: true, path };
  }

  return {
    cacheDir,
    has,
    pathOf,
    isRemote: (file: string) => rows.has(file),
    swept: sweepBgmTemps(cacheDir),

    /** Simultaneous calls for one track share a single download. A failure isn't remembered. */
    async ensure(file: string, onProgress?: OnProgress): Promise<BgmEnsureResult> {
      const track = rows.get(file);
      if (!track) return { ok: false, reason: 'unknown' };
      let job = jobs.get(file);
      if (!job) {
        const listeners = new Set<OnProgress>();
        // The job is removed whether it succeeds or fails, so a later call tries a failed track
        // again and finds a finished one on disk. The removal can't run before `jobs.set` below,
        // because `finally` callbacks run asynchronously.
        job = { listeners, result: download(track, listeners).finally(() => jobs.delete(file)) };
        jobs.set(file, job);
      }
      // A new job is still waiting for its first file check here, so the caller that started it
      // misses no report.
      if (onProgress) job.listeners.add(onProgress);
      return job.result;
    },
  };
}
