import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { type FileHandle, mkdir, open, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { freeBytesOf } from '../file-facts.ts';

/** A large file that the application fetches on first use. */
export interface ModelManifest {
  fileName: string;
  url: string;
  sizeBytes: number;
  /** Then it only serves the disk check: the server tells the length, and a file with its final name is whole. */
  sizeIsEstimate?: boolean;
  /** Of the whole file, in lower case. */
  sha256: string;
  /** What must stay free on the disk beyond the file itself. */
  diskHeadroomBytes: number;
  /** Below this the machine can't use it; 0 for any machine. */
  minTotalMemoryBytes: number;
  /** Names of older versions in the same folder. */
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

/** 0 for what is missing or no file. */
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

export function isMemorySufficient(
  { minTotalMemoryBytes }: Pick<ModelManifest, 'minTotalMemoryBytes'>,
  totalMemoryBytes: number,
): boolean {
  return totalMemoryBytes >= minTotalMemoryBytes;
}

export async function sha256File(path: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(path, { highWaterMark: 1024 * 1024 })) hash.update(chunk);
  return hash.digest('hex');
}

/** Removes what nobody will use any more: older versions, and the partial file of a complete model. */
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

/** The disk, not the network, ended a transfer. */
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

/** Fetches what is missing behind the bytes on hand. Null when the body came to its end. */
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
  if (whole ? !response.ok : response.status !== 206) {
    await response.body?.cancel().catch(() => {});
    // Nothing lies behind the bytes on hand: the digest will tell whether they are the file.
    if (manifest.sizeIsEstimate && !whole && response.status === 416) return null;
    return { ok: false, reason: 'network', detail: `status ${response.status}` };
  }

  let receivedBytes = whole ? 0 : onHand;
  // Of a body that was compressed on its way, the length says nothing.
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
 * Fetches the file, going on where an earlier attempt broke off. It takes its name only when size and digest
 * are right, so a damaged one is never used. Two downloads of the same file at once must not happen.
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
