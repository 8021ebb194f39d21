// Downloads one stock file to the disk. Videos may have up to 300 MiB, so only one chunk is in memory at a time.
import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { join } from 'node:path';
import { rename, rm } from '#kit/patient-files.ts';
import { TimeLimitError } from '#kit/time-limit.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import {
  isStockMediaUrl,
  STOCK_MAX_BYTES,
  type StockItem,
  type StockKind,
  stockKeyOf,
} from '#shared/stock.ts';
import type { StockProgress } from './requests.ts';

const REDIRECT_MAX = 3;
const PROGRESS_STEP_BYTES = 256 * 1024;
const HEAD_BYTES = 16;

/** File types by their first bytes in hexadecimal. The first match is used. */
const FILE_TYPES: readonly [RegExp, string, readonly StockKind[]][] = [
  [/^ffd8ff/, '.jpg', ['photo']],
  [/^89504e47.{8}/, '.png', ['photo', 'gif']],
  [/^47494638/, '.gif', ['gif']],
  [/^52494646.{8}57454250/, '.webp', ['photo', 'gif']],
  [/^.{8}66747970/, '.mp4', ['video']],
  [/^1a45dfa3/, '.webm', ['video']],
];

function extOf(head: Buffer, kind: StockKind): string | undefined {
  const [, extension, kinds] = FILE_TYPES.find(([start]) => start.test(head.toString('hex'))) ?? [];
  return kinds?.includes(kind) ? extension : undefined;
}

export interface DownloadOptions {
  downloadFetch: (url: string, init: RequestInit) => Promise<Response>;
  tmpDir: string;
  signal: AbortSignal;
  onProgress?: (progress: StockProgress) => void;
}

const leaveUnread = (response: Response) => response.body?.cancel().catch(() => {});

/** Follows redirects one by one, so that every address is checked before it is contacted. */
async function openDownload(item: StockItem, { downloadFetch, signal }: DownloadOptions) {
  let url = item.file;
  for (let redirects = 0; redirects <= REDIRECT_MAX && isStockMediaUrl(url, item.source); redirects += 1) {
    const response = await downloadFetch(url, { redirect: 'manual', signal });
    if (response.ok && response.body) return response;
    await leaveUnread(response);
    const location = response.status >= 300 && response.status < 400 && response.headers.get('location');
    if (!location) return 'failed';
    url = new URL(location, url).href;
  }
  return 'host';
}

async function receive(
  item: StockItem,
  partPath: string,
  options: DownloadOptions,
): Promise<OkAnswer<{ path: string }>> {
  const response = await openDownload(item, options);
  if (typeof response === 'string') return failed(response);
  const [cap, key] = [STOCK_MAX_BYTES[item.kind], stockKeyOf(item)];
  const total = Number(response.headers.get('content-length')) || 0;
  let head = Buffer.alloc(0);
  let [done, reported] = [0, 0];
  let file: FileHandle | undefined;
  try {
    if (total > cap) return failed('too-large');
    file = await open(partPath, 'w');
    for await (const chunk of response.body!) {
      done += chunk.length;
      if (done > cap) return failed('too-large');
      if (head.length < HEAD_BYTES) head = Buffer.concat([head, chunk.subarray(0, HEAD_BYTES)]);
      await file.writeFile(chunk);
      if (done - reported < PROGRESS_STEP_BYTES && done !== total) continue;
      reported = done;
      options.onProgress?.({ key, done, total });
    }
  } finally {
    await leaveUnread(response);
    await file?.close();
  }
  options.signal.throwIfAborted();
  const extension = extOf(head, item.kind);
  if (!extension) return failed('failed');
  const path = join(options.tmpDir, `stock-${item.source}-${item.id}${extension}`);
  await rename(partPath, path);
  options.onProgress?.({ key, done, total: total || done });
  return { ok: true, path };
}

/** Never throws, and leaves no file after a failure. */
export async function download(
  item: StockItem,
  options: DownloadOptions,
): Promise<OkAnswer<{ path: string }>> {
  const partPath = join(options.tmpDir, `stock-${item.source}-${item.id}-${process.pid}-${Date.now()}.part`);
  try {
    options.signal.throwIfAborted();
    await mkdir(options.tmpDir, { recursive: true });
    return await receive(item, partPath, options);
  } catch (error) {
    const { aborted, reason } = options.signal;
    if (aborted) return failed(reason instanceof TimeLimitError ? 'failed' : 'canceled');
    return failed(errorFailCode(error) === 'space' ? 'space' : 'failed');
  } finally {
    await rm(partPath, { force: true }).catch(() => {});
  }
}
