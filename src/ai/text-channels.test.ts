import { expect, onTestFinished, test, vi } from 'vitest';
import type { RegisterHandle } from '#bridge/contract.ts';
import { createLedger, withLedger } from '#server/orders/ledger.ts';
import { createOrderStore } from '#server/orders/order-store.ts';
import { createOwnServer, type OwnServer, type ServerAnswer, type ServerCall } from '#server/own-server.ts';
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
      copyClient: createCopyClient(server, () => {}),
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

test('a lost translation comes for the same lines only, and lost titles also once the clip was changed', async () => {
  const [paid, done] = [[] as unknown[], new Map<string, unknown>()];
  let [isLost, isBusy] = [true, false];
  const call = async ({ json, headers }: ServerCall): Promise<ServerAnswer> => {
    const { text, lines } = json as { text?: string; lines?: { id: string; text: string }[] };
    const key = headers!['idempotency-key']!;
    const rest = { headers: new Headers(), bytes: new Uint8Array() };
    if (!done.has(key)) {
      if (!text && !lines) return { kind: 'refused', status: 400, body: {}, ...rest };
      if (isBusy) return { kind: 'refused', status: 429, body: {}, ...rest };
      paid.push(text ?? lines!.map((line) => line.text).join());
      // The first answer lacks a line.
      const told = lines?.filter((line) => !isLost || line.text !== '파도');
      done.set(
        key,
        told
          ? { lines: told.map((line) => ({ ...line, text: `${line.text}!` })) }
          : { text: text!.split(' ')[0] },
      );
    }
    return isLost
      ? { kind: 'unanswered', timedOut: false }
      : { kind: 'ok', status: 200, body: done.get(key), ...rest };
  };
  const ledger = createLedger({ store: createOrderStore(testFolder()), account: () => 'minsu' });
  const server = withLedger({ call, isConfigured: true } as unknown as OwnServer, ledger);
  const press = (work: () => Promise<unknown>) => ledger.duringPageRequest(work, () => true);
  const translate = (...texts: string[]) =>
    press(() =>
      createTranslateClient(server).translate({
        language: 'en',
        lines: texts.map((text, at) => line(`${at}`, text)),
      }),
    );
  const suggest = (text: string, madeFor = 'clip', title = '') =>
    press(() =>
      createCopyClient(server, ledger.noteUnstored).generate({
        kind: 'titles',
        text,
        title,
        language: 'ko',
        madeFor,
      }),
    );
  await translate('바다', '산', '파도');
  await translate('네', '강', '들');
  await suggest('39,900원 2잔');
  await suggest('29,900원 3잔');
  await suggest('다른 클립', 'other');
  const shops = ['국수 만 원', '국수 세 시', '국수'] as const;
  for (const text of shops) await suggest(text, text);
  isLost = false;
  expect(await translate('바다', '산', '파도')).toMatchObject({
    lines: [line('0', '바다!'), line('1', '산!')],
  });
  // Another scene says one of these lines, and means something else by it.
  expect(await translate('네', '바다')).toMatchObject({ lines: [line('0', '네!'), line('1', '바다!')] });
  // The old price isn't told as the new text when only that one can't be written.
  isBusy = true;
  expect(await suggest('19,900원 4잔')).toMatchObject({ ok: false });
  isBusy = false;
  const corrected = { result: { text: '19,900원' }, earlier: [{ text: '39,900원' }, { text: '29,900원' }] };
  expect(await suggest('19,900원 4잔')).toMatchObject(corrected);
  expect(await suggest('9,900원')).not.toHaveProperty('earlier');
  // What the titles don't say may change.
  expect(await suggest('다른 크립', 'other')).toEqual({
    ok: true,
    orders: [expect.any(String)],
    result: { text: '다른' },
  });
  expect(await suggest('국수', '국수', '새 제목')).not.toHaveProperty('earlier');
  // The titles may write the old number in another way.
  expect(await suggest('국수 이만 원', shops[0])).toHaveProperty('earlier');
  expect(await suggest('국수 네 시', shops[1])).toHaveProperty('earlier');
  const translated = ['바다,산,파도', '네,강,들'];
  const lost = ['39,900원 2잔', '29,900원 3잔', '다른 클립', ...shops];
  const ordered = ['네,바다', '19,900원 4잔', '9,900원', '국수 이만 원', '국수 네 시'];
  expect(paid).toEqual([...translated, ...lost, ...ordered]);
});

test('lost texts on the picture and a lost choice of music come also when what they name was corrected since', async () => {
  const texts = (...all: string[]) => ({ texts: all.map((text, at) => ({ at, text, look: 'plain' })) });
  const music = { fit: true, trackId: 'sea', reason: '바다와 어울려요' };
  const answers: Record<string, object> = {
    texts: texts('제주 바다로 가요', '바다 최고!', '29,900원이면 끝', '만 원대', '한 번 더'),
    bgm: music,
  };
  const done = new Map<unknown, object>();
  let isLost = true;
  const call = async ({ json, headers }: ServerCall): Promise<ServerAnswer> => {
    const { kind } = json as { kind?: string };
    const key = headers!['idempotency-key'];
    if (kind && !done.has(key)) done.set(key, answers[kind]!);
    const rest = { headers: new Headers(), bytes: new Uint8Array() };
    return isLost
      ? { kind: 'unanswered', timedOut: false }
      : { kind: 'ok', status: 200, body: done.get(key), ...rest };
  };
  const ledger = createLedger({ store: createOrderStore(testFolder()), account: () => 'minsu' });
  const server = withLedger({ call, isConfigured: true } as unknown as OwnServer, ledger);
  const client = createCopyClient(server, ledger.noteUnstored);
  const ask = (kind: string, ...said: string[]) => {
    const lines = said.map((text, at) => ({ at, text }));
    const more = kind === 'bgm' ? { tracks: [{ id: 'sea', label: '' }] } : { lines };
    const request = { kind, text: said.join(' '), language: 'ko', madeFor: 'clip', ...more };
    return ledger.duringPageRequest(
      () => client.generate(request),
      () => true,
      request.madeFor,
    );
  };
  for (const kind of ['texts', 'bgm'])
    await ask(kind, '제주 바다로 가요', '가격은 29,900원이면 돼요', '한 번 더');
  isLost = false;
  const corrected = ['제주 산으로 가요', '가격은 19,900원이면 돼요', '한 번 더'];
  expect(await ask('texts', ...corrected)).toMatchObject({
    result: {
      texts: [{ at: 0, text: '제주 산으로 가요' }, { text: '19,900원이면 끝' }, { text: '한 번 더' }],
    },
  });
  expect(await ask('bgm', ...corrected)).toMatchObject({ result: { ...music, reason: undefined } });
  expect(done.size).toBe(2);

  isLost = true;
  await ask('texts', ...corrected);
  isLost = false;
  // The second scene is gone, and the other two have changed places.
  expect(await ask('texts', corrected[2]!, corrected[0]!)).toMatchObject({
    result: {
      texts: [
        { at: 1, text: '제주 바다로 가요' },
        { at: 2, text: '한 번 더' },
      ],
    },
  });
  expect(done.size).toBe(3);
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
