import { httpCall } from '#server/http-call.ts';
import { type ChannelFeed, FEED_MAX_BYTES, readFeed } from './feed-reader.ts';
import { isChannelId } from './watch-rules.ts';

export const FEED_ORIGIN = 'https://www.youtube.com';
const FEED_PATH = '/feeds/videos.xml';
const FEED_TIMEOUT_MS = 5000;
const LOOPBACK_BASE = /^http:\/\/(?:127\.0\.0\.1|localhost):\d{2,5}$/;
const ACCEPT = 'application/atom+xml, application/xml, text/xml';

export interface FeedSource {
  fetchImpl: typeof fetch;
  /** The address of the feeds: the platform's own, or for tests one on this computer. */
  feedBase?: string;
  timeoutMs?: number;
}

function feedUrl(channelId: string, feedBase: string): string | null {
  const isAllowed = feedBase === FEED_ORIGIN || LOOPBACK_BASE.test(feedBase);
  return isAllowed && isChannelId(channelId) ? `${feedBase}${FEED_PATH}?channel_id=${channelId}` : null;
}

/** Fetches a feed; null after any failure. Redirects aren't followed. */
export async function fetchFeed(
  channelId: string,
  { fetchImpl, feedBase = FEED_ORIGIN, timeoutMs = FEED_TIMEOUT_MS }: FeedSource,
): Promise<ChannelFeed | null> {
  const url = feedUrl(channelId, feedBase);
  if (!url) return null;
  const sameOrigin: typeof fetch = async (input, init) => {
    const response = await fetchImpl(input, init);
    if (response.url && new URL(response.url).origin !== new URL(url).origin) throw new Error('other origin');
    return response;
  };
  const answer = await httpCall(
    sameOrigin,
    url,
    { redirect: 'manual', headers: { accept: ACCEPT } },
    { timeoutMs, maxBytes: FEED_MAX_BYTES, raw: true },
  );
  return answer.kind === 'ok' && answer.status === 200
    ? readFeed(new TextDecoder().decode(answer.bytes))
    : null;
}
