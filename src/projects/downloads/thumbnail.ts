import { withTimeLimit } from '#kit/time-limit.ts';
import { readCapped } from '#server/http-call.ts';
import { webUrlOf } from '#shared/web-url.ts';

const IMAGE_HOST = /(?:^|\.)ytimg\.com$/;
const YOUTUBE_THUMB_MAX_BYTES = 2 * 1024 * 1024;
const TIMEOUT_MS = 10_000;

/** The thumbnail as a data address, so that the page never contacts the video site. Null when there is none. */
export async function youtubeThumbnailDataUrl(
  address: unknown,
  fetchImpl: typeof fetch,
): Promise<string | null> {
  const url = webUrlOf(address);
  if (url?.protocol !== 'https:' || !IMAGE_HOST.test(url.hostname)) return null;
  return withTimeLimit(TIMEOUT_MS, new AbortController().signal, async (signal) => {
    const response = await fetchImpl(url.href, { signal });
    const [type = ''] = (response.headers.get('content-type') ?? '').split(';');
    const isPicture = response.ok && type.startsWith('image/');
    const bytes = await readCapped(response, isPicture ? YOUTUBE_THUMB_MAX_BYTES : 0);
    return bytes?.length ? `data:${type.trim()};base64,${Buffer.from(bytes).toString('base64')}` : null;
  }).catch(() => null);
}
