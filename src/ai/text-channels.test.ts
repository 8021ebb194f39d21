import { expect, onTestFinished, test, vi } from 'vitest';
import type { RegisterHandle } from '#bridge/contract.ts';
import { createLedger, withLedger } from '#server/orders/ledger.ts';
import { createOrderStore } from '#server/orders/order-store.ts';
import { createOwnServer, type OwnServer, type ServerAnswer } from '#server/own-server.ts';
import { testFolder } from '../../test/fixtures/ai-client.ts';
import { createCopyClient } from './copy/copy-client.ts';
import { createSayClient } from './say/say-client.ts';
import { registerTextChannels } from './text-channels.ts';
import { createTranslateClient } from './translate/translate-client.ts';

const ID = '0F8FAD5B-d9cb-469f-a165-70867728950e';
const json = (body: unknown, status = 200) => Response.json(body, { status });

/** Without a reply the server never answers. */
function setUp(reply?: () => Response, { health = {} } = {}) {
  const sent: unknown[] = [];
  const noted: unknown[] = [];
  const clock = { now: 0 };
  const server = createOwnServer({
    baseUrl: 'https://server.test',
    getAccessToken: async () => 'token',
    now: () => clock.now,
    async fetchImpl(url, { body, signal } = {}) {
      if (String(url).endsWith('/health')) return json({ features: ['copy', 'copy-prefill'], ...health });
      sent.push(JSON.parse(String(body)));
      return (
        reply?.() ?? new Promise((_, stop) => signal!.addEventListener('abort', () => stop(signal!.reason)))
      );
    },
  });
  const handlers = new Map<string, (event: unknown, body: unknown) => unknown>();
  registerTextChannels(
    {
      registerTrustedShortsHandle: ((name, handler) =>
        void handlers.set(name, handler as never)) as RegisterHandle,
    },
    {
      translateClient: createTranslateClient(server),
      copyClient: createCopyClient(server),
      sayClient: createSayClient(server, {
        supported: async () => true,
        onAnswered: () => noted.push('say'),
      }),
      aiUsed: (kind) => noted.push(kind),
    },
  );
  return {
    sent,
    noted,
    clock,
    ask: async (name: string, body?: unknown) => handlers.get(`qx:shorts:${name}`)!({}, body),
  };
}

const line = (id: string, text = '바다') => ({ id, text });

test('a translation keeps the good lines that were sent and is counted; a bad request or answer counts for nothing', async () => {
  let lines = [line('b', 'x'.repeat(301)), line('foreign'), line('a', 'a'), line('a', ''), null];
  const { ask, sent, noted } = setUp(() => json({ lines }));
  const bad = [
    [],
    [line('a'), line('a')],
    [line('a', '')],
    [line('a', 'x'.repeat(301))],
    Array.from({ length: 201 }, (_, at) => line(`${at}`)),
  ];
  for (const each of bad)
    expect(await ask('translate', { language: 'en', lines: each })).toEqual({ ok: false });
  expect(await ask('translate', { language: 'xx', lines: [line('a')] })).toEqual({ ok: false });
  expect(sent).toEqual([]);

  const request = { language: 'ko', lines: [line('a'), line('b', '좋네요')] };
  expect(await ask('translate', { ...request, path: '/secret' })).toEqual({
    ok: true,
    lines: [lines[0], lines[2]],
  });
  expect(sent).toEqual([request]);
  lines = [line('a', '')];
  expect(await ask('translate', request)).toEqual({ ok: false });
  expect(noted).toEqual(['translate']);
});

test('a disk that is full before a translation is ordered is named', async () => {
  const server = { call: async () => ({ kind: 'no-space' }) } as unknown as OwnServer;
  const request = { language: 'en', lines: [line('a')] };
  expect(await createTranslateClient(server).translate(request)).toEqual({ ok: false, reason: 'space' });
});

test('a translation that takes over a minute arrives, and is ordered once', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  let answer = (_: ServerAnswer) => {};
  const call = vi.fn<OwnServer['call']>(() => new Promise((done) => (answer = done)));
  const ledger = createLedger({ store: createOrderStore(testFolder()), account: () => 'minsu' });
  const client = createTranslateClient(withLedger({ call } as unknown as OwnServer, ledger));
  const lines = [line('a')];
  const translated = client.translate({ language: 'en', lines });
  await vi.waitFor(() => expect(call).toHaveBeenCalled());
  await vi.advanceTimersByTimeAsync(70_000);
  answer({ kind: 'ok', status: 200, body: { lines }, headers: new Headers(), bytes: new Uint8Array() });
  expect(await translated).toEqual({ ok: true, lines });
  expect(call).toHaveBeenCalledOnce();
});

test('the languages are the known ones in their own order', async () => {
  const told = ['ko', 'en', 'xx', 7];
  expect(
    await setUp(undefined, { health: { translate: told, ttsStyle: 1 } }).ask('translate:languages'),
  ).toEqual({ translate: ['en', 'ko'], tts: null });
  expect(
    await setUp(undefined, { health: { ttsLanguages: told.toReversed(), ttsStyle: true } }).ask(
      'translate:languages',
    ),
  ).toEqual({ translate: null, tts: ['ko', 'en'], ttsStyle: true });
});

const HOOK = { kind: 'hook', text: '바다', language: 'ko' };
const PREFILL = { ...HOOK, kind: 'upload', prefill: true, requestId: ID };

test('copy is sent with the fields of its kind alone, or not at all', async () => {
  const { ask, sent } = setUp(() => json([]));
  const track = { id: 'a', label: 'A' };
  const refused = [
    { text: ' ' },
    { title: null },
    { titleConcept: 'story' },
    { requestId: 'none' },
    { kind: 'texts', lines: [] },
    { kind: 'thumbnails', lines: [{ at: -1, text: '' }] },
    { kind: 'bgm', tracks: Array(61).fill(track) },
    { kind: 'help', text: 'x'.repeat(501) },
    { kind: 'comments', commentTone: 'pun' },
    { ...PREFILL, instruction: '짧게' },
    { ...PREFILL, prefill: false },
    { ...PREFILL, kind: 'titles' },
  ];
  for (const change of refused)
    expect(await ask('copy:generate', { ...HOOK, ...change }), JSON.stringify(change)).toEqual({
      ok: false,
      reason: 'invalid',
    });

  const comments = { ...HOOK, kind: 'comments', commentTone: 'pun', requestId: ID };
  expect(
    await ask('copy:generate', {
      ...HOOK,
      title: '',
      requestId: ID,
      commentTone: 'pun',
      platforms: [],
      path: '/secret',
    }),
  ).toEqual({ ok: true, result: [] });
  await ask('copy:generate', {
    ...HOOK,
    kind: 'bgm',
    tracks: [{ ...track, genre: 'g'.repeat(50), bpm: 'fast', file: '/secret' }],
  });
  await ask('copy:generate', comments);
  expect(sent).toEqual([
    HOOK,
    { ...HOOK, kind: 'bgm', tracks: [{ ...track, genre: 'g'.repeat(40) }] },
    comments,
  ]);
});

const SAY = {
  requestId: ID,
  text: '더 신나게',
  language: 'ko',
  facts: { titleLines: [], hasBgm: false, speed: 1 },
};

test.each([
  ['401', () => json({}, 401), 'auth', 'signed-out'],
  ['404', () => json({}, 404), 'unavailable', 'off'],
  ['409', () => json({}, 409), 'failed', 'repeat'],
  ['switched off', () => json({ error: 'off' }, 503), 'failed', 'off'],
  ['too much', () => json({ steps: [], more: '가'.repeat(22_000) }), 'failed', 'failed'],
  ['null', () => json(null), 'failed', 'failed'],
  ['no JSON', () => new Response('<html>'), 'unavailable', 'failed'],
])('%s has its reason for copy and for a typed request', async (_, reply, copy, say) => {
  const { ask, noted } = setUp(reply);
  expect([await ask('copy:generate', HOOK), await ask('say:ask', SAY)]).toEqual(
    [copy, say].map((reason) => ({ ok: false, reason })),
  );
  expect(noted).toEqual([]);
});

test('a server that has switched prefills off gets none until its health is read again', async () => {
  const { ask, sent, clock } = setUp(() => json({ error: 'off' }, 503));
  for (let press = 0; press < 2; press += 1)
    expect(await ask('copy:generate', PREFILL)).toEqual({ ok: false, reason: 'unsupported' });
  expect([sent.length, await ask('copy:prefill-supported'), await ask('copy:supported')]).toEqual([
    1,
    false,
    true,
  ]);
  clock.now = 300_000;
  expect(await ask('copy:prefill-supported')).toBe(true);
});

test('two presses of one typed request are one call, whose steps are cleaned; a cancel ends what runs', async () => {
  const step = { intent: 'speed', args: { speed: 1.5 }, text: '더 신나게' };
  const answered = setUp(() => json({ steps: [{ ...step, args: { speed: 9 } }, step], near: 'nowhere' }));
  const presses = [SAY, { ...SAY, requestId: ID.replace('0F', '1F') }].map((body) =>
    answered.ask('say:ask', { ...body, path: '/secret' }),
  );
  expect(await Promise.all(presses)).toEqual(Array(2).fill({ ok: true, steps: [step], near: null }));
  expect([answered.sent, answered.noted]).toEqual([
    [{ ...SAY, facts: { ...SAY.facts, captionY: null } }],
    ['say'],
  ]);
  expect(await answered.ask('say:ask', { ...SAY, facts: undefined })).toEqual({
    ok: false,
    reason: 'failed',
  });

  const { ask, sent } = setUp();
  for (const count of [1, 2]) {
    const waiting = ask('say:ask', SAY);
    await vi.waitUntil(() => sent.length === count);
    await ask('say:cancel');
    expect(await waiting).toEqual({ ok: false, reason: 'cancelled' });
  }
});
