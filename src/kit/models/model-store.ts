import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { type FileHandle, mkdir, open, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { freeBytesOf } from '../file-facts.ts';
import { rename, rm } from '../patient-files.ts';

/** Describes a large file that the application downloads when it is first needed. */
export interface ModelManifest {
  fileName: string;
  url: string;
  sizeBytes: number;
  /**
   * The size is only used to check for free disk space. The server reports the exact length, and a file with its final
   * name counts as complete.
   */
  sizeIsEstimate?: boolean;
  /** The SHA-256 of the whole file, in lower case. */
  sha256: string;
  /** How many bytes must remain free on the disk in addition to the file. */
  diskHeadroomBytes: number;
  /** The least memory in bytes with which a computer can use the model; 0 for any computer. */
  minTotalMemoryBytes: number;
  /** The names of older versions in the same folder, which are deleted. */
  staleFileNames?: readonly string[];
}

export interface ModelPlace {
  manifest: ModelManifest;
  dir: string;
}

export interface ModelState {
  status: 'ready' | 'partial' | 'missing';
  path: string;
  sizeBytes: number;
  partBytes: number;
  reason?: 'size-mismatch';
}

export interface ModelProgress {
  receivedBytes: number;
  totalBytes: number;
}

export interface DownloadFailure {
  ok: false;
  reason: 'insufficient-disk' | 'failed' | 'cancelled' | 'network' | 'short' | 'hash-mismatch';
  detail?: string;
  receivedBytes?: number;
  freeBytes?: number;
  digest?: string;
}
export type DownloadAnswer = { ok: true; path: string; reason?: 'already' } | DownloadFailure;

export interface DownloadOptions extends ModelPlace {
  onProgress?: (progress: ModelProgress) => void;
  signal?: AbortSignal;
  fetchImpl?: typeof fetch;
  measureFreeBytes?: (dir: string) => Promise<number>;
}

const PROGRESS_STEP_BYTES = 64 * 1024;

export const modelPath = ({ manifest, dir }: ModelPlace) => join(dir, manifest.fileName);
const partPath = (place: ModelPlace) => `${modelPath(place)}.part`;

/** The file's size in bytes; 0 when it is missing or not a regular file. */
async function sizeOf(path: string): Promise<number> {
  const info = await stat(path).catch(() => null);
  return info?.isFile() ? info.size : 0;
}

const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  );

const isWhole = ({ sizeBytes, sizeIsEstimate }: ModelManifest, size: number) =>
  sizeIsEstimate ? size > 0 : size === sizeBytes;

/** Firmware and graphics keep a part of the installed memory, so a computer with 8 GB may report only 7. */
const REPORTED_SHARE = 7 / 8;

/** Whether the computer has this much memory installed. */
export const hasInstalled = (bytes: number, totalMemoryBytes: number) =>
  totalMemoryBytes >= bytes * REPORTED_SHARE;

export function isMemorySufficient(
  { minTotalMemoryBytes }: Pick<ModelManifest, 'minTotalMemoryBytes'>,
  totalMemoryBytes: number,
): boolean {
  return hasInstalled(minTotalMemoryBytes, totalMemoryBytes);
}

export async function sha256File(path: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(path, { highWaterMark: 1024 * 1024 })) hash.update(chunk);
  return hash.digest('hex');
}

/** Deletes files that are no longer needed: older versions, and the partial download of a complete model. */
async function pruneStaleModels({ manifest, dir }: ModelPlace): Promise<void> {
  const { fileName, staleFileNames = [] } = manifest;
  const stale = staleFileNames.filter((name) => name !== fileName).flatMap((name) => [name, `${name}.part`]);
  if (isWhole(manifest, await sizeOf(join(dir, fileName)))) stale.push(`${fileName}.part`);
  await Promise.all(stale.map((name) => rm(join(dir, name), { force: true }).catch(() => {})));
}

export async function getModelState(place: ModelPlace): Promise<ModelState> {
  await pruneStaleModels(place);
  const path = modelPath(place);
  const [sizeBytes, partBytes] = await Promise.all([sizeOf(path), sizeOf(partPath(place))]);
  const state = { path, sizeBytes, partBytes };
  if (isWhole(place.manifest, sizeBytes)) return { status: 'ready', ...state };
  if (await exists(path)) return { status: 'missing', ...state, reason: 'size-mismatch' };
  return { status: partBytes > 0 ? 'partial' : 'missing', ...state };
}

export async function deleteModel(place: ModelPlace): Promise<void> {
  await rm(modelPath(place), { force: true });
  await rm(partPath(place), { force: true });
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** A download that failed because of the disk, not the network. */
class WriteFailure extends Error {
  readonly code: unknown;
  constructor(error: unknown) {
    super(messageOf(error));
    this.code = (error as NodeJS.ErrnoException).code;
  }
}

const written = <Result>(write: Promise<Result>): Promise<Result> =>
  write.catch((error) => {
    throw new WriteFailure(error);
  });

/** Downloads the part of the file that is still missing. Returns null when the server sent everything. */
async function transfer(
  { manifest, dir, onProgress, signal, fetchImpl = fetch }: DownloadOptions,
  onHand: number,
): Promise<DownloadFailure | null> {
  const part = partPath({ manifest, dir });
  const headers: Record<string, string> = onHand > 0 ? { Range: `bytes=${onHand}-` } : {};
  let response: Response;
  try {
    response = await fetchImpl(manifest.url, { headers, signal });
  } catch (error) {
    return { ok: false, reason: signal?.aborted ? 'cancelled' : 'network', detail: messageOf(error) };
  }
  const whole = onHand === 0 || response.status === 200;
  // A filter's page would take the place of what has arrived, and the next download would go on behind it.
  const isPage = response.headers.get('content-type')?.startsWith('text/html');
  if (isPage || (whole ? !response.ok : response.status !== 206)) {
    await response.body?.cancel().catch(() => {});
    // The server has no more bytes than we already have. The digest check decides whether they are the complete file.
    if (manifest.sizeIsEstimate && !whole && response.status === 416) return null;
    return { ok: false, reason: 'network', detail: `status ${response.status}` };
  }

  let receivedBytes = whole ? 0 : onHand;
  // For a response that was compressed on the way, the reported length isn't that of the file.
  const length = response.headers.has('content-encoding')
    ? 0
    : Number(response.headers.get('content-length'));
  const told = manifest.sizeIsEstimate && length > 0 ? receivedBytes + length : null;
  let reported = receivedBytes;
  const report = () => {
    reported = receivedBytes;
    onProgress?.({ receivedBytes, totalBytes: told ?? manifest.sizeBytes });
  };
  const reader = response.body?.getReader();
  let file: FileHandle | undefined;
  try {
    file = await written(open(part, whole ? 'w' : 'a'));
    report();
    for (;;) {
      signal?.throwIfAborted();
      const { done, value } = (await reader?.read()) ?? { done: true };
      if (done || !value) break;
      await written(file.writeFile(value));
      receivedBytes += value.length;
      if (receivedBytes - reported >= PROGRESS_STEP_BYTES) report();
    }
    await written(file.sync());
    report();
    return told !== null && receivedBytes < told ? { ok: false, reason: 'short', receivedBytes } : null;
  } catch (error) {
    await reader?.cancel().catch(() => {});
    const detail = messageOf(error);
    if (error instanceof WriteFailure) {
      const full = error.code === 'ENOSPC' || error.code === 'EDQUOT';
      return { ok: false, reason: full ? 'insufficient-disk' : 'failed', receivedBytes, detail };
    }
    if (signal?.aborted) return { ok: false, reason: 'cancelled', receivedBytes };
    return { ok: false, reason: 'network', receivedBytes, detail };
  } finally {
    await file?.close().catch(() => {});
  }
}

/**
 * Downloads the file, and continues an earlier download that was interrupted. The file gets its final name only when
 * size and digest are correct, so a damaged one is never used. The same file must not be downloaded twice at once.
 */
export async function downloadModel(options: DownloadOptions): Promise<DownloadAnswer> {
  const { manifest, dir, measureFreeBytes = freeBytesOf } = options;
  const path = modelPath(options);
  const part = partPath(options);
  await mkdir(dir, { recursive: true });
  if ((await getModelState(options)).status === 'ready') return { ok: true, path, reason: 'already' };

  let onHand = await sizeOf(part);
  const { sizeIsEstimate } = manifest;
  if (!sizeIsEstimate && onHand > manifest.sizeBytes) {
    await rm(part, { force: true });
    onHand = 0;
  }
  const freeBytes = await measureFreeBytes(dir);
  if (freeBytes < manifest.sizeBytes + manifest.diskHeadroomBytes - onHand) {
    return { ok: false, reason: 'insufficient-disk', freeBytes };
  }
  if (sizeIsEstimate || onHand < manifest.sizeBytes) {
    const failure = await transfer(options, onHand);
    if (failure) return failure;
  }

  const receivedBytes = await sizeOf(part);
  if (!isWhole(manifest, receivedBytes)) {
    if (receivedBytes > manifest.sizeBytes) await rm(part, { force: true });
    return { ok: false, reason: 'short', receivedBytes };
  }
  const digest = await sha256File(part);
  if (digest !== manifest.sha256) {
    await rm(part, { force: true });
    return { ok: false, reason: 'hash-mismatch', digest };
  }
  await rename(part, path);
  return { ok: true, path };
}
