/*
 * Connects the page's discover requests to the code that answers them. Searches go to the client
 * and saved videos to the store, and both check the raw payload themselves. Thumbnails and the
 * opening of a video are handled here, after a check of the id. A thumbnail is looked up in memory
 * first, then joined with a running request for the same id, and only then downloaded through one
 * of several queues.
 */
import type { RequestFrame } from '#bridge/request-frame.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { youtubeThumbnailDataUrl } from '#projects/downloads/thumbnail.ts';
import { watchLink } from '#projects/youtube-link.ts';
import { failed } from '#shared/answer.ts';
import { orFailure, type StoreFailure } from '../expiring-list.ts';
import { isVideoId } from '../fetched-fields.ts';
import type { DiscoverClient } from './discover-client.ts';
import type { DiscoverStore } from './discover-store.ts';

const DISCOVER_THUMB_MAX = 300;
const THUMB_LANES = 4;

interface DiscoverServices {
  client: DiscoverClient;
  store: DiscoverStore;
  fetchImpl: typeof fetch;
  openExternal(url: string, where: string): Promise<boolean>;
  /** During an automatic check no pictures are downloaded and the browser isn't opened. */
  isSmoke: boolean;
  /**
   * Receives the name of the operation and the error when the store rejects.
   */
  fail: StoreFailure;
}

/** Keeps thumbnails in memory only. Failed downloads aren't remembered. */
function createDiscoverThumbs(fetchImpl: typeof fetch) {
  const cache = new RecentMap<string, string>(DISCOVER_THUMB_MAX);
  const joined = createJoinedWork<string | null>();
  const lanes = Array.from({ length: THUMB_LANES }, () => createSerialQueue());
  // Spreads the downloads over the lanes in turn: numbers 0 to 3 use lanes 0 to 3, and number 4
  // uses lane 0 again. A thumbnail found in the cache doesn't advance it.
  let asked = 0;
  async function fetchThumb(id: string) {
    const url = await youtubeThumbnailDataUrl(`https://i.ytimg.com/vi/${id}/mqdefault.jpg`, fetchImpl);
    if (url) cache.set(id, url);
    return url;
  }
  return async (id: string) =>
    cache.get(id) ?? joined(id, () => lanes[asked++ % THUMB_LANES]!(() => fetchThumb(id)));
}

export function registerDiscover(
  { registerTrustedShortsHandle: handle }: RequestFrame,
  { client, store, fetchImpl, openExternal, isSmoke, fail }: DiscoverServices,
): void {
  const thumbOf = createDiscoverThumbs(fetchImpl);
  const stored = orFailure(fail);

  handle('qx:shorts:discover:popular', (_event, payload) => client.popular(payload));
  handle('qx:shorts:discover:search', (_event, payload) => client.search(payload));
  handle('qx:shorts:discover:channels', (_event, payload) => client.channels(payload));

  handle('qx:shorts:discover:thumb', async (_event, payload) => {
    // The id must be checked first, because it becomes part of the download address. A refused id,
    // an automatic check and a failed download all give the same answer.
    const url = isVideoId(payload?.id) && !isSmoke && (await thumbOf(payload.id));
    return url ? { ok: true, url } : { ok: false };
  });
  handle('qx:shorts:discover:open', async (_event, payload) => {
    // The id is checked before the automatic check answers, so a bad id is refused there too.
    if (!isVideoId(payload?.id)) return { ok: false };
    if (isSmoke) return { ok: true, smoke: true };
    return { ok: await openExternal(watchLink(payload.id), 'discover-open').catch(() => false) };
  });

  handle('qx:shorts:discover:saved:list', () =>
    stored(
      'list',
      store.list().then((list) => ({ ok: true as const, ...list })),
    ),
  );
  // Only a rejection is reported here. A refusal such as 'full' is a normal answer of the store
  // and passes through unchanged.
  handle('qx:shorts:discover:saved:put', (_event, payload) =>
    store.put(payload?.video, payload?.fetchedAt).catch((error) => {
      fail('put', error);
      return failed('failed');
    }),
  );
  handle('qx:shorts:discover:saved:remove', (_event, payload) => stored('remove', store.remove(payload?.id)));
  handle('qx:shorts:discover:saved:note', (_event, payload) =>
    stored('note', store.note(payload?.id, payload?.note)),
  );
}
