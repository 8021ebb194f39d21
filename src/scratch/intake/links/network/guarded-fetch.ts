/** Downloads a page, or a picture or video that it names. Neither function throws. */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { withTimeLimit } from '#kit/time-limit.ts';
import { failed } from '#shared/answer.ts';
import { type LinkFailure, type LinkText, SCRATCH_TEXT_MAX } from '#shared/scratch/read-types.ts';
import { tidyLines } from '../../markup.ts';
import { pageText } from '../page-text.ts';
import { placeHomeUrl } from '../place-page.ts';
import { isVideoUrl, mobileBlogUrl } from '../sites.ts';
import { charsetOf, decoderFor } from './charset.ts';
import type { LinkNetwork } from './link-network.ts';
import { outsideUrl, resolveOutside } from './outside-address.ts';
import { type PinnedResponse, readLimited } from './pinned-fetch.ts';

/** Size after unpacking. */
const LINK_MAX_BYTES = 2 * 2 ** 20;
/** Total time for all lookups, redirects and the body. */
const LINK_TIMEOUT_MS = 10_000;
const LINK_MAX_HOPS = 3;
const LINK_TYPES = ['text/html', 'application/xhtml+xml', 'text/plain'];

const PAGE_HEADERS = {
  accept: 'text/html,application/xhtml+xml,text/plain;q=0.9',
  'accept-language': 'ko,en;q=0.8',
  'accept-encoding': 'gzip, deflate, br',
};

export interface FetchDeps extends Pick<LinkNetwork, 'fetch' | 'lookup'> {
  productName: string;
  timeoutMs?: number;
}

type Reason = LinkFailure['reason'];

/** A failure has `url` and `status` when the server refused, and `url` and `html` when the page has no text. */
type PageFetchResult =
  (LinkText & { html: string }) | { ok: false; reason: Reason; url?: string; status?: number; html?: string };

interface Road {
  headers: Record<string, string>;
  signal: AbortSignal;
  /** Returns another address to load instead of an accepted one, or "video". */
  steer?(url: URL): URL | 'video';
}

/** Follows redirects one by one, so that every address is checked before it is contacted. */
async function follow(
  link: string,
  deps: FetchDeps,
  { headers, signal, steer = (url) => url }: Road,
): Promise<{ url: URL; response: PinnedResponse } | Reason> {
  const userAgent = `Mozilla/5.0 (Macintosh) ${deps.productName}/1 link-reader`;
  let next = outsideUrl(link);
  for (let hop = 0; ; hop += 1) {
    const url = next ? steer(next) : 'blocked';
    if (typeof url === 'string') return url;
    const addresses = await resolveOutside(url.hostname, deps.lookup, signal);
    if (typeof addresses === 'string') return addresses;
    const response = await deps
      .fetch(url, { addresses, signal, headers: { ...headers, 'user-agent': userAgent } })
      .catch(() => null);
    if (!response) return 'failed';
    if (response.status < 300 || response.status > 399) return { url, response };
    response.body.destroy();
    const { location } = response.headers;
    if (!location || hop === LINK_MAX_HOPS) return 'failed';
    // Node reads headers as Latin-1, but websites put raw Korean paths in UTF-8 into this one.
    next = outsideUrl(Buffer.from(location, 'latin1').toString(), url.href);
  }
}

const mediaTypeOf = ({ headers }: PinnedResponse) =>
  (headers['content-type'] ?? '').split(';')[0]!.trim().toLowerCase();

async function readPage(
  url: string,
  response: PinnedResponse,
  signal: AbortSignal,
): Promise<PageFetchResult> {
  const type = mediaTypeOf(response);
  if (response.status > 299) return { ...failed('failed'), url, status: response.status };
  if (!LINK_TYPES.includes(type)) return failed('type');
  const bytes = await readLimited(response, LINK_MAX_BYTES, signal);
  if (typeof bytes === 'string') return failed(bytes);
  const decoded = decoderFor(charsetOf(response.headers['content-type']!, bytes)).decode(bytes);
  if (type === 'text/plain') {
    const text = tidyLines(decoded).slice(0, SCRATCH_TEXT_MAX);
    return text ? { ok: true, url, title: '', text, html: '' } : failed('failed');
  }
  // Decoding a large page takes a while, so other work gets a turn before the page is scanned.
  await nextTurn();
  const { title, text } = await pageText(decoded);
  return text ? { ok: true, url, title, text, html: decoded } : { ...failed('failed'), url, html: decoded };
}

/** When `media` is wanted too, a map link is replaced by the place's home page. */
export function fetchPage(link: string, deps: FetchDeps & { media?: unknown }): Promise<PageFetchResult> {
  const steer = (url: URL) =>
    isVideoUrl(url) ? 'video' : ((deps.media ? placeHomeUrl(url) : null) ?? mobileBlogUrl(url) ?? url);
  return withTimeLimit(deps.timeoutMs ?? LINK_TIMEOUT_MS, undefined, async (signal) => {
    const end = await follow(link.trim(), deps, { headers: PAGE_HEADERS, signal, steer });
    if (typeof end === 'string') return failed(end);
    return readPage(end.url.href, end.response, signal).finally(() => end.response.body.destroy());
  }).catch(() => failed('failed'));
}

/** `types` maps each accepted media type to a file extension. */
export async function fetchMedia(
  address: string,
  types: ReadonlyMap<string, string>,
  maxBytes: number,
  deps: FetchDeps,
  signal: AbortSignal,
): Promise<{ bytes: Buffer; ext: string } | null> {
  const end = await follow(address, deps, { headers: { accept: [...types.keys()].join(',') }, signal });
  if (typeof end === 'string') return null;
  const { response } = end;
  const ext = types.get(mediaTypeOf(response));
  if (response.status > 299 || !ext) {
    response.body.destroy();
    return null;
  }
  const bytes = await readLimited(response, maxBytes, signal);
  return typeof bytes === 'string' || bytes.length === 0 ? null : { bytes, ext };
}
