import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { OwnServer } from '#server/own-server.ts';
import { newestOnAuto } from './check-feeds.ts';
import { FEED_MAX_BYTES, readFeed } from './feed-reader.ts';
import { fetchFeed } from './fetch-feed.ts';
import { createResolver } from './handle-resolver.ts';
import type { NewVideoRow, WatchScreen } from './requests.ts';
import { createWatchLoop } from './watch-loop.ts';
import { parseWatchInput } from './watch-rules.ts';
import { createWatchStore } from './watch-store.ts';

const HOUR = 3_600_000;
const channelId = (letter: string) => `UC${letter.repeat(22)}`;
const [A, B] = [channelId('a'), channelId('b')];
/** The id of a video that was published in the given hour. */
const videoId = (hour: number) => `video${String(hour).padStart(6, '0')}`;
const entry = (hour: number, title = `${hour}`) =>
  `<entry><yt:videoId>${videoId(hour)}</yt:videoId><title>${title}</title><published>${new Date(hour * HOUR).toISOString()}</published></entry>`;
const feed = (...entries: string[]) => `<feed><title>채널</title>${entries.join('')}</feed>`;
const hoursOf = (rows: readonly { title: string }[]) => rows.map(({ title }) => Number(title));

function watching(screen: WatchScreen | null = null) {
  const dir = mkdtempSync(join(tmpdir(), 'watch-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const store = createWatchStore(dir);
  const feeds = new Map<string, number[]>();
  const fetchImpl = vi.fn(async (url: unknown) => {
    const hours = feeds.get(String(url).slice(-24));
    return hours
      ? new Response(feed(...hours.map((hour) => entry(hour))))
      : new Response('', { status: 500 });
  });
  const clock = { now: 1000 * HOUR };
  const notify = vi.fn();
  const loop = createWatchLoop({
    store,
    fetchImpl,
    notify,
    onChange() {},
    screen: () => screen,
    now: () => clock.now,
  });
  return {
    ...{ dir, store, feeds, fetchImpl, clock, notify, loop },
    async add(id: string, hours: number[]) {
      feeds.set(id, hours);
      await store.add({ id, title: '' }, 0);
      await loop.baseline(id);
    },
    check: async () => hoursOf((await loop.runNow()).alerts),
    pending: async () => hoursOf((await store.publicState()).pending),
  };
}

test('a feed is read whole or not at all, and a bad entry spoils nothing', () => {
  const good = feed(
    entry(1),
    entry(2).replace('video0', 'video'),
    entry(3).replace('1970', 'when'),
    entry(4),
  );
  expect(hoursOf(readFeed(`\ufeff<?xml version="1.0"?>\r\n${good}`)!.items)).toEqual([4, 1]);
  const broken = [
    '',
    good.slice(0, -7),
    `${good}<a/>`,
    `<!DOCTYPE feed>${good}`,
    feed('<entry>', entry(1)),
    feed('</entry>'),
    feed(`<a>${'가'.repeat(FEED_MAX_BYTES / 3)}</a>`),
  ];
  expect(broken.map(readFeed)).toEqual(broken.map(() => null));
  const title = '&amp;lt; &#x1F600;&#0;&#xD800;&#9999999;\t\u0007 &nbsp;&#X41;';
  expect(readFeed(feed(entry(1, title)))!.items[0]!.title).toBe('&lt; 😀 &nbsp;&#X41;');
});

test('only a plain answer of the very address counts as a feed', async () => {
  const read = (answer: () => Promise<Response>, feedBase?: string) =>
    fetchFeed(A, { fetchImpl: answer, feedBase, timeoutMs: 5000 });
  const good = async () => new Response(feed(entry(1)));
  expect(await read(good, 'http://127.0.0.1:8080')).not.toBeNull();
  const refused = await Promise.all([
    read(good, 'http://example.com:8080'),
    read(async () => new Response(feed(), { status: 302 })),
    read(async () => new Response(feed(), { status: 203 })),
    read(async () => new Response(feed(), { headers: { 'content-length': `${FEED_MAX_BYTES + 1}` } })),
    read(async () => Object.defineProperty(await good(), 'url', { value: 'https://example.com/' })),
  ]);
  expect(refused).toEqual([null, null, null, null, null]);
});

test('old videos are never announced, new ones once, and five at most', async () => {
  const { add, feeds, check, pending, notify, store } = watching();
  await add(A, [2, 1]);
  await add(B, []);
  expect(await check()).toEqual([]);
  feeds.set(A, [9, 7, 5, 3, 2]).set(B, [9, 8, 6, 4]);
  expect(await check()).toEqual([9, 8, 7, 6, 5]);
  expect(notify).toHaveBeenCalledOnce();

  // The newest video is deleted, then a check fails, and after that the remembered video is no longer in the feed.
  feeds.set(A, [7, 5]);
  expect(await check()).toEqual([]);
  feeds.delete(A);
  expect(await check()).toEqual([]);
  feeds.set(A, [10, 7, 5]);
  expect(await check()).toEqual([10]);
  expect(await pending()).toEqual([10, 9, 8, 7, 6]);
  await store.remove(B);
  expect(await pending()).toEqual([10, 9, 7]);
});

test('videos of a channel with drafts are announced, but not put on the home line', async () => {
  const { add, feeds, check, pending, store, fetchImpl } = watching();
  await add(A, [1]);
  expect(await newestOnAuto({ store, fetchImpl })).toEqual({ ok: false, reason: 'none' });
  await store.setAuto(A, true);
  feeds.set(A, [2, 1]);
  expect(await newestOnAuto({ store, fetchImpl })).toMatchObject({
    item: { title: '2', channelTitle: '채널' },
  });
  expect(await check()).toEqual([2]);
  expect(await pending()).toEqual([]);
});

test("an edition's screen sees every new video, and says when it is announced", async () => {
  let held: NewVideoRow[] = [];
  let isDue = false;
  const { add, feeds, check, pending } = watching({
    async sort(rows) {
      held = rows.slice(0, -1);
      return rows.slice(-1);
    },
    recheck: async () => (isDue ? [held[0]!, held[0]!] : Promise.reject(new Error('offline'))),
  });
  await add(A, [1]);
  feeds.set(A, [8, 7, 6, 5, 4, 3, 2, 1]);
  expect(await check()).toEqual([2]);
  isDue = true;
  expect(await check()).toEqual([8]);
  expect(await pending()).toEqual([8, 2]);
});

test('a start or a waking checks only when a check is due', async () => {
  const { add, loop, fetchImpl, clock } = watching();
  await add(A, [1]);
  const readsAfter = async (hours: number, event: () => Promise<unknown>) => {
    clock.now += hours * HOUR;
    fetchImpl.mockClear();
    await event();
    return fetchImpl.mock.calls.length;
  };
  expect(await readsAfter(0, loop.resume)).toBe(0);
  expect(await readsAfter(0, loop.start)).toBe(1);
  expect(await readsAfter(0.1, loop.start)).toBe(0);
  expect(await readsAfter(0.1, loop.start)).toBe(1);
  expect(await readsAfter(1, loop.resume)).toBe(0);
  expect(await readsAfter(2, () => Promise.all([loop.resume(), loop.resume()]))).toBe(1);
  loop.stop();
  expect(await readsAfter(9, loop.resume)).toBe(0);
});

test('a list that cannot be read is left alone, and a broken one is set aside', async () => {
  const { dir, store, loop } = watching();
  const file = join(dir, 'channel-watch.json');
  mkdirSync(file);
  expect(await loop.runNow()).toEqual({ alerts: [], checked: 0 });
  await expect(store.add({ id: A, title: '' }, 0)).rejects.toThrow();
  rmSync(file, { recursive: true });

  writeFileSync(file, '{"channels":[{"id"');
  await loop.runNow();
  expect(readdirSync(dir).filter((name) => name.endsWith('.bak'))).toHaveLength(1);
  expect(await store.publicState()).toMatchObject({ channels: [], broken: true });
  const refusals = await Promise.all(
    [...'aabcdef'].map((one) => store.add({ id: channelId(one), title: '' }, 0)),
  );
  expect(refusals).toEqual([null, 'exists', null, null, null, null, 'max']);
  expect(await store.publicState()).not.toHaveProperty('broken');
});

test.each([
  [` https://www.youtube.com/channel/${A}?view=0`, A],
  [`${A}a`, undefined],
  ['m.youtube.com/@정리하는.사람/videos', '@정리하는.사람'],
  ['https://www.youtube.com/@%EC%A0%95%EB%A6%AC', '@정리'],
  ['https://example.com/@name', undefined],
  [`@${'a'.repeat(101)}`, undefined],
  [`${A}?${'a'.repeat(176)}`, undefined],
])('the typed channel %s', (typed, value) => expect(parseWatchInput(typed)?.value).toBe(value));

test('a handle is only sent to a server that resolves it, and only a bare answer is taken', async () => {
  const channel = { id: A, title: '채널' };
  const resolve = async (answer: object, token: string | null = 't', channelResolve: unknown = true) => {
    const server = {
      isConfigured: true,
      accessToken: async () => token,
      health: async () => ({ channelResolve }),
      call: async () => answer,
    };
    const resolved = await createResolver(server as unknown as OwnServer)('@name');
    return resolved.ok ? resolved.channel : resolved.reason;
  };
  const good = { kind: 'ok', body: { channel } };
  expect(
    await Promise.all([
      resolve(good),
      resolve(good, null),
      resolve(good, 't', 1),
      resolve({ kind: 'ok', body: { channel, sections: [] } }),
      resolve({ kind: 'refused', status: 429, body: { error: 'limit' } }),
      resolve({ kind: 'refused', status: 429 }),
    ]),
  ).toEqual([channel, 'login', 'failed', 'failed', 'limit', 'failed']);
});
