/** Downloads yt-dlp from its project's releases. Every file must match the release's list of digests. */
import { createHash } from 'node:crypto';
import { readCapped } from '#server/http-call.ts';
import { failed } from '#shared/answer.ts';
import { asRecord, textOf } from '#shared/record.ts';

const RELEASE_API = 'https://api.github.com/repos/yt-dlp/yt-dlp/releases/latest';
const DOWNLOAD_ORIGIN = 'https://github.com';
const DOWNLOAD_PATH = '/yt-dlp/yt-dlp/releases/download/';
const SUMS_NAME = 'SHA2-256SUMS';

const RELEASE_MAX_BYTES = 4 * 1024 * 1024;
const SUMS_MAX_BYTES = 256 * 1024;
const BINARY_MAX_BYTES = 300 * 1024 * 1024;
/** How long a download may stall, in milliseconds. A slow connection may take as long as it needs. */
const STALL_MS = 30_000;

/** Allowed names for a release's tag and its files. */
const NAME = /^[A-Za-z0-9][\w.-]{0,63}$/;
const SUMS_LINE = /^([0-9a-f]{64})[ \t]+\*?\s*(\S.*?)\s*$/i;

export interface ReleaseClient {
  fetchImpl: typeof fetch;
  userAgent: string;
  stallMs?: number;
}

type VerifiedDownload =
  { ok: true; bytes: Uint8Array; sha256: string; tag: string } | { ok: false; reason: string };

export function tagOf(release: unknown): string {
  const tag = asRecord(release)?.tag_name;
  return typeof tag === 'string' ? tag.trim() : '';
}

function isOfficialDownloadUrl(address: string, tag: string, name: string): boolean {
  if (!NAME.test(name) || !URL.canParse(address)) return false;
  // Comparing the parsed address shows hidden parts: relative path segments, a user, a query or a fragment.
  return new URL(address).href === `${DOWNLOAD_ORIGIN}${DOWNLOAD_PATH}${tag}/${name}`;
}

/** The file names with their digests. A name with two different digests is dropped. */
export function parseSha256Sums(text: string): Map<string, string> {
  const sums = new Map<string, string>();
  const doubtful = new Set<string>();
  for (const line of text.split(/\r?\n/)) {
    const [, listed, name] = SUMS_LINE.exec(line) ?? [];
    if (!listed || !name) continue;
    const digest = listed.toLowerCase();
    if ((sums.get(name) ?? digest) !== digest) doubtful.add(name);
    sums.set(name, digest);
  }
  for (const name of doubtful) sums.delete(name);
  return sums;
}

async function fetchBytes(
  { fetchImpl, userAgent, stallMs = STALL_MS }: ReleaseClient,
  address: string,
  maxBytes: number,
  accept = 'application/octet-stream',
): Promise<Uint8Array | 'download-failed' | 'too-large'> {
  const hand = new AbortController();
  const { signal } = hand;
  const stall = setTimeout(() => hand.abort(), stallMs).unref();
  try {
    const response = await fetchImpl(address, {
      headers: { Accept: accept, 'User-Agent': userAgent },
      signal,
    });
    if (!response.ok || !/^(?:https:\/\/|$)/i.test(response.url)) return 'download-failed';
    const watch = new TransformStream({
      transform(piece, next) {
        stall.refresh();
        next.enqueue(piece);
      },
    });
    const watched = new Response(response.body?.pipeThrough(watch, { signal }), {
      headers: response.headers,
    });
    return (await readCapped(watched, maxBytes)) ?? 'too-large';
  } finally {
    clearTimeout(stall);
    hand.abort();
  }
}

/**
 * The newest release; null when the server refuses. Rejects when the server can't be reached or its answer can't be
 * read.
 */
export async function readLatestRelease(client: ReleaseClient): Promise<unknown> {
  const bytes = await fetchBytes(client, RELEASE_API, RELEASE_MAX_BYTES, 'application/vnd.github+json');
  return typeof bytes === 'string' ? null : JSON.parse(new TextDecoder().decode(bytes));
}

/** Downloads a file of the release and checks its digest. Never rejects, and writes nothing to the disk. */
export async function downloadVerified(
  release: unknown,
  name: string,
  client: ReleaseClient,
): Promise<VerifiedDownload> {
  const tag = tagOf(release);
  if (!NAME.test(tag)) return failed('bad-tag');
  const assets = [asRecord(release)?.assets].flat().map(asRecord);
  const [address, sumsAddress] = [name, SUMS_NAME].map((wanted) => {
    const found = assets.find((asset) => asset?.name === wanted)?.browser_download_url;
    return textOf(found);
  });
  if (!sumsAddress) return failed('no-sums-asset');
  if (!address || !isOfficialDownloadUrl(address, tag, name)) return failed('bad-url');
  if (!isOfficialDownloadUrl(sumsAddress, tag, SUMS_NAME)) return failed('bad-url');

  try {
    const sums = await fetchBytes(client, sumsAddress, SUMS_MAX_BYTES);
    if (typeof sums === 'string') return failed('sums-unavailable');
    const sha256 = parseSha256Sums(new TextDecoder().decode(sums)).get(name);
    if (!sha256) return failed('sums-missing-entry');
    const bytes = await fetchBytes(client, address, BINARY_MAX_BYTES);
    if (typeof bytes === 'string') return failed(bytes);
    const isSame = createHash('sha256').update(bytes).digest('hex') === sha256;
    return isSame ? { ok: true, bytes, sha256, tag } : failed('hash-mismatch');
  } catch {
    return failed('error');
  }
}
