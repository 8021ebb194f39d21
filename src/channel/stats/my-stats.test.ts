import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { RegisterHandle } from '#bridge/contract.ts';
import { DAY_MS } from '../fetched-fields.ts';
import type { PublishLedgerEntry } from '../publish/publish-ledger.ts';
import { serverWith, storePlace } from '../testing/growth-world.ts';
import { registerMyStats } from './my-stats.ts';
import { createMyStatsClient } from './my-stats-client.ts';
import { createMyStatsStore } from './my-stats-store.ts';

const MINUTE_MS = 60_000;
const jobIdOf = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;

function setUp(posts: object[] = [{}]) {
  const place = storePlace();
  const told = { status: 200, ageMs: 0, figures: { views: 4321 } as object };
  const { server, asked } = serverWith(['my-stats'], ({ jobIds }) => {
    const figures = { state: 'ok', likes: null, publishedAt: null, ...told.figures };
    const items = (jobIds as string[]).map((jobId) => ({ jobId, ...figures }));
    return Response.json(
      { fetchedAt: place.time(-told.ageMs), stale: false, items },
      { status: told.status },
    );
  });
  const entries = posts.map((post, index) => {
    const usual = { platform: 'youtube', state: 'ok', payload: { title: '영상' } };
    return { ...usual, jobId: jobIdOf(index), at: place.time(index), ...post } as PublishLedgerEntry;
  });
  const handlers = new Map<string, () => Promise<unknown>>();
  const { autoOnLaunch } = registerMyStats({
    register: handlers.set.bind(handlers) as unknown as RegisterHandle,
    ledger: { snapshot: async () => ({ entries, unreadable: false }) },
    store: createMyStatsStore(place),
    client: createMyStatsClient(server),
    isSignedIn: () => true,
    log() {},
    now: place.now,
  });
  const [get, refresh] = [
    handlers.get('qx:shorts:my-stats:get')!,
    handlers.get('qx:shorts:my-stats:refresh')!,
  ];
  return { place, told, asked, autoOnLaunch, get, refresh };
}

test('the newest hundred posts on YouTube are asked for, each once', async () => {
  const others = [{ platform: 'tiktok' }, { state: 'sent' }, { jobId: jobIdOf(129) }, { jobId: 'odd' }];
  const { refresh, get, asked } = setUp([...Array.from({ length: 130 }, () => ({})), ...others]);
  expect(await Promise.all([refresh(), refresh()])).toMatchObject([{ ok: true }, { reason: 'busy' }]);
  expect(asked[0]!.json.jobIds).toEqual(Array.from({ length: 100 }, (_, index) => jobIdOf(129 - index)));
  expect(await get()).toMatchObject({ more: 30, items: { [jobIdOf(129)]: { views: 4321 } } });
});

test('a press waits ten minutes, the start a day, and an hour after its failure', async () => {
  const { place, told, refresh, autoOnLaunch } = setUp();
  await refresh();
  place.clock.ms += 9 * MINUTE_MS;
  expect([await refresh(), await autoOnLaunch()]).toEqual([{ ok: true, recent: true }, null]);
  place.clock.ms += DAY_MS;
  told.status = 429;
  expect(await autoOnLaunch()).toEqual({ ok: false, reason: 'limit' });
  told.status = 200;
  place.clock.ms += 59 * MINUTE_MS;
  expect(await autoOnLaunch()).toBeNull();
  place.clock.ms += MINUTE_MS;
  expect(await autoOnLaunch()).toMatchObject({ ok: true });
});

test('figures leave the disk 30 days after the server gathered them; a broken file is kept aside', async () => {
  const { place, told, refresh, get } = setUp();
  told.ageMs = 29 * DAY_MS;
  await refresh();
  expect(place.onDisk()).toContain('4321');
  place.clock.ms += DAY_MS;
  await get();
  expect(place.onDisk()).not.toContain('4321');

  writeFileSync(place.filePath, '{"vers');
  expect(await get()).toMatchObject({ ok: true, fetchedAt: null });
  expect(place.backups()).toHaveLength(1);
});

test.each([{ views: -1 }, { views: 1.5 }, { views: 1, title: 'x' }])(
  '%o spoils the answer',
  async (figures) => {
    const { told, refresh } = setUp();
    told.figures = figures;
    expect(await refresh()).toEqual({ ok: false, reason: 'failed' });
  },
);
