/*
 * Tests the client against a pretend server with chosen features, and the store against a file and
 * a clock that the test controls. The client tests compare the answers and the requests that
 * arrived, so they also show what was held back. The store tests move the clock or write the file
 * directly, then check both what the store returns and what lies on the disk.
 */
import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { KEEP_MS } from '../fetched-fields.ts';
import { serverWith, storePlace } from '../testing/growth-world.ts';
import { createDiscoverClient } from './discover-client.ts';
import { createDiscoverStore } from './discover-store.ts';

/**
 * Sets all optional filters, so one that is missing from a request was removed by the client.
 */
const FILTERS = { region: 'KR', category: '0', license: 'cc', length: 'long', lang: 'ko', period: 'week' };
const SEARCH = { ...FILTERS, q: ' 자취\t요리 ', order: 'date' };
const found = () => Response.json({ items: [] });
/**
 * Pads the number to the 11 characters of a video id. The fractional views show that the store
 * rounds them.
 */
const videoOf = (number: number) => ({
  id: String(number).padStart(11, '0'),
  title: '김치볶음밥',
  views: 12.6,
});

// In the third case the server knows the period but not the licence, so neither is sent.
test.each([
  [[], '', { reuse: false, long: false }],
  [['discover-license'], '&license=cc', { reuse: true, long: false }],
  [['discover-popular-cc', 'discover-long'], '&length=long&lang=ko', { reuse: false, long: true }],
  [['discover-license', 'discover-popular-cc'], '&license=cc&period=week', { reuse: true }],
])('a server with %o is asked only what it knows, and without a token', async (features, filters, flags) => {
  const { server, asked } = serverWith(['discover', ...features], found);
  expect(await createDiscoverClient(server).popular(FILTERS)).toMatchObject({ ok: true, ...flags });
  expect(asked).toMatchObject([{ query: `?kind=popular&region=KR&category=0${filters}`, hasToken: false }]);
});

test('a search is rebuilt, and one that breaks a rule never leaves', async () => {
  const { server, asked } = serverWith(['discover'], found);
  const client = createDiscoverClient(server);
  // Each entry breaks one rule of a search that is otherwise valid. The check of `asked` below
  // proves that none of them was sent.
  for (const wrong of [
    { q: '밥' },
    { q: '밥'.repeat(61) },
    { q: '밥\0밥' },
    { region: 'DE' },
    { order: 'x' },
  ])
    expect(await client.search({ ...SEARCH, ...wrong })).toEqual({ ok: false, reason: 'invalid' });
  await client.search({ ...SEARCH, extra: 1 });
  const json = { q: '자취 요리', region: 'KR', category: '0', order: 'date', period: 'week' };
  // The spaces and the tab are tidied, and `extra` is gone. Licence, length and language are
  // missing because this server offers only 'discover'.
  expect(asked).toEqual([{ query: '', json, hasToken: true }]);
});

test.each([
  [429, { error: 'daily' }, 'daily'],
  [429, {}, 'limit'],
  [404, {}, 'off'],
  [502, {}, 'unavailable'],
  [200, [], 'failed'],
])('%i with %o means %s', async (status, body, reason) => {
  const { server } = serverWith(['discover'], () => Response.json(body, { status }));
  expect(await createDiscoverClient(server).search(SEARCH)).toEqual({ ok: false, reason });
});

test('what was fetched leaves the disk after 30 days, and the note stays', async () => {
  const place = storePlace();
  const store = createDiscoverStore(place);
  await store.put(videoOf(1), place.time(KEEP_MS));
  await store.note(videoOf(1).id, ' 첫  장면 ');
  // Reaches the last millisecond at which the facts hold. The single millisecond added below makes
  // them expire.
  place.clock.ms += KEEP_MS;
  expect((await store.list()).items).toMatchObject([{ title: '김치볶음밥', views: 13, expired: false }]);
  place.clock.ms += 1;
  expect((await store.list()).items).toMatchObject([
    { title: '', views: null, note: '첫 장면', expired: true },
  ]);
  // Reading the list must also have removed the title from the file, not just from the answer.
  expect(place.onDisk()).not.toContain('김치볶음밥');
});

test('a full list refuses a new video and still renews a saved one; a broken file is kept aside', async () => {
  const place = storePlace();
  const store = createDiscoverStore(place);
  // All rows share one time of saving, so only `seq` decides their order.
  const rowOf = (seq: number) => ({
    ...videoOf(seq),
    seenAt: null,
    savedAt: place.time(),
    note: '메모',
    seq,
  });
  writeFileSync(
    place.filePath,
    JSON.stringify({ version: 1, items: Array.from({ length: 500 }, (_, seq) => rowOf(seq)) }),
  );
  expect(await store.put(videoOf(500), null)).toEqual({ ok: false, reason: 'full' });
  // Without a fetch time the facts count as fetched now, so the blank row is filled again.
  expect(await store.put(videoOf(7), null)).toMatchObject({ item: { note: '메모', expired: false } });
  // Renewing video 7 hasn't moved it to the front.
  expect((await store.list()).items[0]!.id).toBe(videoOf(499).id);

  writeFileSync(place.filePath, '{"version":2,"items":[]}');
  // Removing and listing leave the unreadable file alone. Only the `put` below, which has
  // something to write, makes a backup.
  await store.remove(videoOf(7).id);
  expect([await store.list(), place.backups()]).toEqual([{ items: [], corrupt: true }, []]);
  await store.put(videoOf(1), null);
  expect(place.backups()).toHaveLength(1);
});
