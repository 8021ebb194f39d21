/** Downloads results to a temporary folder: only from the store's host, without redirects, and up to a maximum size. */
import { randomBytes } from 'node:crypto';
import { mkdir, open } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { type Patience, untilFinal } from '#kit/patience.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { pruneFolder } from '#kit/prune-folder.ts';
import { withTimeLimit } from '#kit/time-limit.ts';
import { httpCall } from '#server/http-call.ts';
import { failed } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { asRecord } from '#shared/record.ts';
import type { IsResultUrl } from './field-rules.ts';

export type Medium = 'image' | 'video' | 'audio';

const MIB = 1024 * 1024;
const AI_MAX_BYTES: Record<Medium, number> = { image: 20 * MIB, video: 100 * MIB, audio: 30 * MIB };
export const MAX_ANSWER_BYTES = 256 * 1024;
/** How long a download may send nothing. */
const STALL_MS = 60_000;
const LEFTOVER_AGE_MS = 10 * 60_000;
const JSON_TIMEOUT_MS = 20_000;
const HEAD_BYTES = 16;

/** The possible first bytes of each type of file, read as Latin-1. */
const TYPES: Record<Medium, Record<string, RegExp>> = {
  image: { '.jpg': /^\xff\xd8\xff/, '.png': /^\x89PNG.{4}/s, '.webp': /^RIFF.{4}WEBP/s },
  video: { '.mp4': /^.{4}ftyp/s },
  audio: {
    '.wav': /^RIFF.{4}WAVE/s,
    '.m4a': /^.{4}ftyp/s,
    '.mp3': /^(ID3|\xff[\xe0-\xff])/,
    '.ogg': /^OggS/,
  },
};

const extOf = (medium: Medium, head: Buffer): string | undefined =>
  Object.entries(TYPES[medium]).find(([, begins]) => begins.test(head.toString('latin1')))?.[0];

/** A unique part for file names, so that parallel downloads don't use the same file. */
export const newStamp = () => `${process.pid}-${Date.now()}-${randomBytes(3).toString('hex')}`;

type FetchedResult = { ok: true; path: string; bytes: number } | { ok: false; reason: string };

export interface ResultFilesOptions {
  isResultUrl: IsResultUrl;
  downloadFetch(address: string, init: RequestInit): Promise<Response>;
  tmpDir(): string;
  maxBytes?: Record<Medium, number>;
  /** How long a download is repeated that the connection or the store has broken. */
  patience?: Patience;
}

/** With these reasons, a result can never be received. All others say nothing about it. */
export const NEVER_RECEIVED: readonly string[] = ['host', 'too-large', 'unusable', 'notfound'];

/**
 * Why there is no file in an answer. The store shows every result to everybody, and never redirects. So any other refusal
 * comes from something in between, such as a web filter or the sign-in page of a Wi-Fi, and can be gone the next time.
 */
function lackOf({ ok, status, body, headers }: Response): string | null {
  if (status === 404 || status === 410) return 'notfound';
  return ok && body && !headers.get('content-type')?.startsWith('text/') ? null : 'broken';
}

/** The computer's own file system has failed, not the connection. */
const isFileError = (error: unknown) =>
  /^(open|mkdir|write|rename|fsync)$/.test(String(asRecord(error)?.syscall));

export function createResultFiles({
  isResultUrl,
  downloadFetch,
  tmpDir,
  maxBytes = AI_MAX_BYTES,
  patience,
}: ResultFilesOptions) {
  async function download(
    url: string,
    medium: Medium,
    stem: string,
    signal: AbortSignal,
    onPiece: () => void,
  ) {
    const response = await downloadFetch(url, { redirect: 'manual', signal });
    const isTooLarge = Number(response.headers.get('content-length')) > maxBytes[medium];
    const lack = lackOf(response) ?? (isTooLarge ? 'too-large' : null);
    if (lack) {
      await response.body?.cancel();
      return failed(lack);
    }
    let head = Buffer.alloc(0);
    let bytes = 0;
    const file = await open(`${stem}.part`, 'w');
    try {
      for await (const piece of response.body!) {
        onPiece();
        bytes += piece.length;
        if (bytes > maxBytes[medium]) return failed('too-large');
        if (head.length < HEAD_BYTES) head = Buffer.concat([head, piece.subarray(0, HEAD_BYTES)]);
        await file.writeFile(piece);
      }
    } finally {
      await file.close();
    }
    signal.throwIfAborted();
    const extension = extOf(medium, head);
    if (!extension) return failed('unusable');
    await rename(`${stem}.part`, stem + extension);
    return { ok: true as const, path: stem + extension, bytes };
  }

  async function attempt(
    url: string,
    medium: Medium,
    stem: string,
    stop: AbortSignal,
  ): Promise<FetchedResult> {
    try {
      await mkdir(dirname(stem), { recursive: true });
      return await withTimeLimit(STALL_MS, stop, (signal, restart) =>
        download(url, medium, stem, signal, restart),
      );
    } catch (error) {
      if (errorFailCode(error) === 'space') return failed('space');
      return failed(isFileError(error) ? 'failed' : 'broken');
    } finally {
      await rm(`${stem}.part`, { force: true }).catch(() => {});
    }
  }

  return {
    /**
     * Downloads a result, which is paid for. So a broken download is repeated for as long as the server keeps the file.
     * So is one of a file that only the store doesn't know, because its copy may come later. `onOutage` is called each
     * time. The file is kept only when it is complete and has the right type. The caller must delete it with `discard`.
     */
    async fetchResult(
      url: unknown,
      medium: Medium,
      label: string,
      stop: AbortSignal,
      { isGone, onOutage }: { isGone(): Promise<boolean>; onOutage?(): void },
    ): Promise<FetchedResult> {
      if (!isResultUrl(url)) return failed('host');
      const fetched = await untilFinal(
        async () => {
          const result = await attempt(url, medium, join(tmpDir(), `${label}-${newStamp()}`), stop);
          const isMissing = !result.ok && result.reason === 'notfound';
          return isMissing && !(await isGone()) ? failed('broken') : result;
        },
        (result) => {
          const isBroken = !result.ok && result.reason === 'broken';
          if (isBroken) onOutage?.();
          return !isBroken;
        },
        stop,
        patience,
      );
      if (fetched.ok) return fetched;
      if (stop.aborted) return failed('canceled');
      return fetched.reason === 'broken' ? failed('failed') : fetched;
    },

    /** Downloads and reads JSON; null after any failure. */
    async fetchJson(url: unknown): Promise<unknown> {
      if (!isResultUrl(url)) return null;
      const limits = { timeoutMs: JSON_TIMEOUT_MS, maxBytes: MAX_ANSWER_BYTES };
      const answer = await httpCall(downloadFetch as typeof fetch, url, { redirect: 'manual' }, limits);
      return answer.kind === 'ok' ? answer.body : null;
    },

    async discard(path: string): Promise<void> {
      if (dirname(path) === tmpDir()) await rm(path).catch(() => {});
    },
    /**
     * Deletes files that earlier runs left behind. Recent ones stay, because another running application may need them.
     */
    sweep: () => pruneFolder(tmpDir(), LEFTOVER_AGE_MS),
  };
}
