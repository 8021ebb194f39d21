import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createLedger, withLedger } from '#server/orders/ledger.ts';
import { createOrderStore } from '#server/orders/order-store.ts';
import { createOwnServer } from '#server/own-server.ts';
import { DEV_TOKEN } from '../../../test/fixtures/stand-in/accounts.ts';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { createDiscoverStore } from '../discover/discover-store.ts';
import { KEEP_MS } from '../fetched-fields.ts';
import { serverWith, storePlace } from '../testing/growth-world.ts';
import { createChannelClient } from './channel-client.ts';
import { createChannelPlanStore } from './channel-plan-store.ts';
import { applyInsightPart, type PartialInsights } from './insight-records.ts';
import { makePlanHandler } from './plan-handler.ts';
import { unsavedPlans } from './plan-records.ts';
import type { ChannelPlanRequest } from './plan-request.ts';
import type { InsightsPart } from './requests.ts';

const VIDEO_ID = 'abcdefghijk';
const IDEA = {
  topic: '아침밥',
  angle: '잘돼요',
  titles: ['하나', '둘', '셋'],
  hook: ['첫마디'],
  outline: ['처음', '가운데', '끝'],
  evidenceIds: ['unknown', VIDEO_ID],
};
const STATS = {
  channel: { id: 'UC1', title: '부엌', subscribers: null, videoCount: 1, viewCount: 1 },
  recent: { count: 1, averageViews: 1, medianViews: 1, shortsShare: 1 },
};

function ordersFolder(): string {
  const orders = mkdtempSync(join(tmpdir(), 'orders-'));
  onTestFinished(() => rm(orders, { recursive: true, force: true, maxRetries: 9 }));
  return orders;
}

function setUp(answer = () => Response.json({ plans: [IDEA, { ...IDEA, topic: '저녁밥' }] })) {
  const place = storePlace();
  const { server, asked } = serverWith([], answer);
  const world = { user: 'minsu' };
  const store = createChannelPlanStore({ ...place, account: () => world.user });
  const discoverStore = createDiscoverStore(storePlace());
  const orders = ordersFolder();
  /** The application from its start. */
  const start = () => {
    const ledger = createLedger({ store: createOrderStore(orders), account: () => world.user });
    const handle = makePlanHandler({
      store,
      client: createChannelClient(withLedger(server, ledger)),
      discoverStore,
      fail() {},
      ledger,
      now: place.now,
    });
    const press = (payload: unknown, isWaiting = true) =>
      ledger.duringPageRequest(
        () => handle(payload),
        () => isWaiting,
      );
    return Object.assign(press, { fetchLost: () => ledger.fetchTexts(server.call) });
  };
  const plan = start();
  const row = {
    id: VIDEO_ID,
    title: 'Egg',
    channelTitle: '',
    views: 7,
    publishedAt: '',
    observedAt: place.time(),
  };
  const request: ChannelPlanRequest = {
    language: 'ko',
    channel: { title: '부엌', count: 1, averageViews: 2, medianViews: 3 },
    seed: null,
    evidence: [{ ...row, source: 'mine' }],
  };
  return { world, place, asked, store, discoverStore, start, plan, request, row: request.evidence[0]! };
}

test('a request that breaks a rule, or whose ideas would find no room, never leaves', async () => {
  const { plan, request, row, place, asked, store } = setUp();
  const wrongs = [
    { seed: undefined },
    { seed: ' ' },
    { seed: '밥'.repeat(121) },
    { script: false },
    { turn: 1 },
    { evidence: [row, row] },
    { evidence: [{ ...row, expired: false }] },
    { evidence: [{ ...row, observedAt: place.time(6 * 60_000) }] },
    { evidence: [{ ...row, source: 'saved' }] },
  ];
  for (const wrong of wrongs)
    expect(await plan({ ...request, ...wrong })).toEqual({ ok: false, reason: 'invalid' });
  await store.add(Array(198).fill(IDEA), request);
  expect(await plan(request)).toEqual({ ok: false, reason: 'full' });
  expect(asked).toEqual([]);
});

test("ideas rest on the saved video's own figures, which leave the disk after 30 days", async () => {
  const { plan, request, row, place, store, discoverStore } = setUp();
  await discoverStore.put({ id: VIDEO_ID, title: '저장한 제목', views: 900 }, null);
  const saved = { ...request, evidence: [{ ...row, source: 'saved' }] };
  expect(await Promise.all([plan(saved), plan(saved)])).toMatchObject([
    { ok: true },
    { reason: 'unavailable' },
  ]);
  expect((await store.list()).items).toMatchObject([
    { topic: '아침밥', evidence: [{ title: '저장한 제목', views: 900 }] },
    { topic: '저녁밥' },
  ]);
  place.clock.ms += KEEP_MS + 1;
  expect((await store.list()).items[0]).toMatchObject({
    channel: null,
    evidence: [{ id: VIDEO_ID, expired: true }],
  });
  expect(place.onDisk()).not.toMatch(/저장한 제목|부엌/);
});

test("ideas that can't be stored still reach the page, without links or titles that copy a reference", async () => {
  const plans = [
    { ...IDEA, titles: ['EGG', ...IDEA.titles] },
    { ...IDEA, titles: ['egg', '둘', '셋'] },
    { ...IDEA, hook: ['여기로 오세요 https://spam.test'] },
  ];
  const { plan, request, place } = setUp(() => {
    mkdirSync(place.filePath);
    return Response.json({ plans });
  });
  expect(await plan(request)).toEqual({ ok: false, reason: 'unsaved', plans });
  expect(unsavedPlans(plans, request, 4, place.now())).toMatchObject([{ id: 'u4x0', titles: IDEA.titles }]);
  expect(unsavedPlans(plans, { ...request, script: true }, 4, place.now())).toEqual([]);
});

test('ideas whose page was reloaded are stored once, and once it has them, the next press brings others', async () => {
  const { start, request, row, asked, store } = setUp();
  request.evidence.push({ ...row, id: 'lmnopqrstuv' });
  const counts = async () => [asked.length, (await store.list()).items.length];
  await start()(request, false);
  const [first] = (await store.list()).items;
  await store.note(first!.id, '내 메모');
  // The user chooses the same videos again, and their figures have changed.
  const again = { ...request, evidence: request.evidence.map((each) => ({ ...each, views: 8 })).reverse() };
  expect(await start()(again)).toMatchObject({ items: [{ id: first!.id, note: '내 메모' }, {}] });
  expect(await counts()).toEqual([1, 2]);
  await start()(request);
  expect(await counts()).toEqual([2, 4]);
});

test('ideas whose answer was lost are stored without another press, and the same press shows them', async () => {
  let isLost = true;
  const { world, start, request, store } = setUp(() => {
    if (isLost) throw new TypeError('fetch failed');
    return Response.json({ plans: [IDEA] });
  });
  expect(await start()(request)).toEqual({ ok: false, reason: 'late' });
  isLost = false;
  const press = start();
  await vi.waitUntil(press.fetchLost);
  const { items } = await store.list();
  expect(items).toMatchObject([{ topic: '아침밥', evidence: [{ id: VIDEO_ID }] }]);
  expect(await press(request)).toMatchObject({ ok: true, items });
  world.user = 'jiyoung';
  expect((await store.list()).items, 'what another user sees').toEqual([]);
});

test('a broken file is set aside by the next answer', async () => {
  const { plan, request, place, store } = setUp();
  writeFileSync(place.filePath, '[]');
  expect(await store.list()).toEqual({ items: [], corrupt: true });
  await plan(request);
  expect([place.backups().length, await store.room()]).toEqual([1, 198]);
});

/** Sends a response in pieces that split characters, and breaks the connection at the end. */
async function streamed(lines: object[], pieceBytes = 5) {
  const bytes = Buffer.from(lines.map((line) => JSON.stringify(line)).join('\r\nno json\n'));
  let at = 0;
  const body = new ReadableStream(
    {
      pull(stream) {
        if (at >= bytes.length) return stream.error(new Error('reset'));
        stream.enqueue(bytes.subarray(at, at + pieceBytes));
        at += pieceBytes;
      },
    },
    { highWaterMark: 0 },
  );
  const { server } = serverWith(
    [],
    () => new Response(body, { headers: { 'content-type': 'application/x-ndjson' } }),
  );
  const parts: InsightsPart[] = [];
  const answer = await createChannelClient(server).insights({ channel: '@a', language: 'ko' }, (part) =>
    parts.push(part),
  );
  return { answer, parts };
}

test('a broken or oversize stream answers with what has arrived, if its figures have', async () => {
  const stats = { part: 'stats', insights: { ...STATS, secret: 1 } };
  const patterns = { part: 'patterns', value: [] };
  const rest = [patterns, { part: 'identity' }, { part: 'rhythm', value: { perWeek: 'often' } }];
  const { answer, parts } = await streamed([stats, ...rest]);
  expect(answer).toEqual({ ok: true, insights: { ...STATS, topics: [] }, isCut: true });
  expect((await streamed([stats, { part: 'done' }])).answer).toMatchObject({ isCut: false });
  expect(parts.map(({ part }) => part)).toEqual(['stats', 'patterns', 'rhythm']);
  const shown = parts.reduce<PartialInsights>(applyInsightPart, { sections: {} });
  expect([shown.stats?.channel.title, shown.sections]).toEqual(['부엌', { patterns: [] }]);

  expect((await streamed(rest)).answer).toEqual({ ok: false, reason: 'failed' });
  const padding = { part: 'other', text: 'x'.repeat(256 * 1024) };
  expect((await streamed([stats, padding, patterns], 1000)).parts).toHaveLength(1);
});

test('an analysis that breaks off comes whole with the next press, and is paid for once', async () => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const server = createOwnServer({ baseUrl: standIn.baseUrl, getAccessToken: async () => DEV_TOKEN });
  const ledger = createLedger({ store: createOrderStore(ordersFolder()), account: () => 'minsu' });
  const client = createChannelClient(withLedger(server, ledger));
  const ask = (channel: string, onPart = () => {}) =>
    ledger.duringPageRequest(
      () => client.insights({ channel, language: 'ko' }, onPart),
      () => true,
    );
  let hear = () => {};
  const heard = new Promise<void>((done) => (hear = done));
  standIn.growth.beforePart = async (part) => {
    if (part !== 'patterns') return;
    await heard;
    throw new Error('the connection breaks');
  };
  const broken = await ask('@sea', hear);
  standIn.growth.beforePart = () => null;
  expect([broken, await ask('https://www.youtube.com/@Sea')]).toMatchObject([
    { isCut: true },
    { isCut: false },
  ]);
  const keys = standIn.requests('/api/channel').map(({ headers }) => headers['idempotency-key']);
  expect([keys.length, new Set(keys).size]).toEqual([2, 1]);
});

test.each([
  [404, { error: 'not_found' }, { ok: false, reason: 'not_found' }],
  [404, {}, { ok: false, reason: 'failed' }],
  [200, STATS, { ok: false, reason: 'failed' }],
  [200, { ...STATS, topics: [] }, { ok: true, insights: { ...STATS, topics: [] } }],
])('a whole answer of %i, case %#', async (status, body, answer) => {
  const { server } = serverWith([], () => Response.json(body, { status }));
  expect(await createChannelClient(server).insights({ channel: '@a', language: 'ko' }, () => {})).toEqual(
    answer,
  );
});
