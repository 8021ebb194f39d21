import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { soon } from '../../../test/soon.ts';
import type { OwnServer, ServerAnswer, ServerCall } from '../own-server.ts';
import { createLedger } from './ledger.ts';
import { createOrderStore, KEPT_MS, RECEIVED_KEPT_MS } from './order-store.ts';
import { costOf, SERVER_PATHS, type ServerAddress } from './server-paths.ts';

const answered = (body: unknown, status = 200): ServerAnswer => ({
  kind: status < 300 ? 'ok' : 'refused',
  status,
  body,
  headers: new Headers(),
  bytes: new Uint8Array(),
});
const LOST: ServerAnswer = { kind: 'unanswered', timedOut: false };

/** Requests that are paid for, with the answers that carry their whole result. */
const ORDERS: [ServerAddress, object, unknown][] = [
  ['/api/ai-create', { kind: 'image', prompt: '바다' }, { jobId: 'j', status: 'done', url: 'https://x' }],
  ['/api/ai-create', { kind: 'video', prompt: '바다' }, { jobId: 'j', status: 'queued' }],
  ['/api/ai-create', { kind: 'scratch', option: 'plan' }, { jobId: 'j', status: 'done', plan: {} }],
  ['/api/ai-create', { kind: 'drama', step: 'pick' }, { picks: [] }],
  ['/api/ai-voice', { step: 'create', sample: 's' }, { voice: {} }],
  ['/api/copy', { kind: 'comments', text: '바다' }, { comments: [] }],
  ['/api/copy', { kind: 'titles', text: '바다' }, { titles: [] }],
  ['/api/translate', { lines: [] }, { lines: [] }],
  ['/api/recommend', { sentences: [] }, { candidates: [] }],
  ['/api/longform-plan', { sentences: [] }, { plan: {} }],
  ['/api/say', { requestId: crypto.randomUUID(), text: '크게' }, { steps: [] }],
  ['/api/design-reference', { images: [] }, { design: {} }],
  ['/api/channel', { channel: '바다' }, { channel: {} }],
  ['/api/channel-plan', { topic: '바다' }, { plans: [] }],
  ['/api/church/lyric-sync', { audio: 'a', lines: [] }, { lines: [] }],
  ['/api/ai-create', { kind: 'church-thumb', step: 'bg' }, { mime: 'image/png', base64: '' }],
];

/** The application from its start on a folder that earlier runs have left behind. */
function setUp(dir = mkdtempSync(join(tmpdir(), 'orders-')), more: { slowMs?: number } = {}) {
  // A file that no room was found for may be written just now, into a folder that is being removed.
  onTestFinished(() => vi.waitFor(() => rmSync(dir, { recursive: true, force: true }), soon));
  const state = { user: 'minsu', now: 1_000_000, isWaiting: true };
  const send = vi.fn<OwnServer['call']>();
  const onLostText = vi.fn();
  const start = () => {
    const store = createOrderStore(dir, () => state.now);
    const untilSure = { firstMs: 1, longestMs: 1, attempts: 4 };
    return createLedger({
      store,
      account: () => state.user,
      now: () => state.now,
      untilSure,
      onLostText,
      ...more,
    });
  };
  let ledger = start();
  const press = (path: ServerAddress, json: object, projectId?: string) => {
    const call: ServerCall = { path, json, bearer: 'required', timeoutMs: 60_000 };
    return ledger.duringPageRequest(
      async () => {
        const told = await ledger.call(call, send);
        return { ...told, ok: told.kind === 'ok' };
      },
      () => state.isWaiting,
      projectId,
    );
  };
  const sentIds = () =>
    send.mock.calls.map(
      ([{ json, headers }]) => headers?.['idempotency-key'] ?? (json as { requestId?: string }).requestId,
    );
  const restart = ({ isKilled = false } = {}) => {
    if (!isKilled) ledger.noteQuit();
    ledger = start();
  };
  const storedText = () =>
    readdirSync(dir)
      // A file that is still being written has another ending, and a restart wouldn't read it.
      .filter((name) => name.endsWith('.json'))
      .map((name) => readFileSync(join(dir, name), 'utf8'))
      .join();
  return { dir, state, onLostText, send, press, sentIds, restart, storedText, ledger: () => ledger };
}

test('every path that costs something is tried here', () => {
  const isPaid = (path: ServerAddress) =>
    [{}, { kind: 'x' }, { step: 'create' }].some((json) => costOf(path, json)?.survives.startsWith('by '));
  const byCaller = ['/api/transcribe', '/api/tts'];
  const paid = (Object.keys(SERVER_PATHS) as ServerAddress[]).filter(isPaid);
  expect(paid.sort()).toEqual([...new Set([...ORDERS.map(([path]) => path), ...byCaller])].sort());
});

test.each(ORDERS)('%s %j is never paid for twice', async (path, json, body) => {
  const { state, send, press, sentIds, restart, ledger } = setUp();
  // The answer is lost, and then the server refuses for other reasons, also after a restart.
  for (const answer of [LOST, answered({}, 401), answered({ error: 'off' }, 503), answered({}, 404)]) {
    send.mockResolvedValueOnce(answer);
    await press(path, json);
    restart();
  }
  expect(new Set(sentIds()).size).toBe(1);
  // Somebody else's wish is another one.
  state.user = 'jiyoung';
  send.mockResolvedValueOnce(answered({}, 401));
  await press(path, json);
  expect(new Set(sentIds()).size).toBe(2);
  state.user = 'minsu';
  send.mockClear();

  // The window is closed while the server works, and the application starts again.
  state.isWaiting = false;
  send.mockResolvedValue(answered(body));
  await press(path, json);
  restart();
  state.isWaiting = true;
  expect(await press(path, json)).toMatchObject({ kind: 'ok', body });
  const isById = costOf(path, json)!.survives === 'by id';
  expect(isById ? new Set(sentIds()).size : send.mock.calls.length).toBe(1);

  // With the result in hand, the next press orders another one.
  const [order] = await ledger().open();
  if (order?.jobId)
    await ledger().call(
      { path: '/api/ai-create', json: { ack: 'j' }, bearer: 'required', timeoutMs: 60_000 },
      send,
    );
  send.mockClear();
  await press(path, json);
  expect(send).toHaveBeenCalledOnce();
  state.now += KEPT_MS + 1;
  await press(path, json);
  expect(send).toHaveBeenCalled();
  state.now += KEPT_MS + 1;
  expect(await ledger().open()).toEqual([]);
});

test('speech keeps its key until its answer is stored, and waits for one that is still being made', async () => {
  const { send, sentIds, restart, ledger } = setUp();
  const hear = (onlyOpen = false) =>
    ledger().call(
      { path: '/api/transcribe', json: { audio: 'a' }, onlyOpen, bearer: 'required', timeoutMs: 60_000 },
      send,
    );
  const heard = answered({ segments: [] });
  const isStillMade = answered({ error: 'repeat', running: true }, 409);
  const noUse = { kind: 'too-big' } as const;
  for (const answer of [LOST, answered({}, 400), isStillMade, heard, heard, noUse, heard])
    send.mockResolvedValueOnce(answer);
  await hear();
  restart();
  // A server that doesn't know the key refuses to repeat it, because it gets nothing to hear.
  expect(await hear(true)).toEqual({ kind: 'not-open' });
  expect(send.mock.lastCall![0].json).toEqual({});
  expect(await hear()).toMatchObject(heard);
  // The power fails before the caller has stored the answer.
  restart({ isKilled: true });
  await (await hear()).settle!();
  await hear();
  await hear();
  const ids = sentIds();
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 0, 0, 0, 5, 6]);
});

test('what the server has deleted before it could be fetched is named to its own user, once', async () => {
  const { state, send, press, restart, storedText, ledger } = setUp();
  const told = () => ledger().duringPageRequest(ledger().missed, () => state.isWaiting);
  const create = '/api/ai-create';
  send.mockResolvedValue(LOST);
  await press('/api/say', { text: '크게' });
  // The server has never seen this one.
  send.mockResolvedValueOnce(answered({}, 400));
  await ledger().fetchTexts(send);
  const prompt = '비 오는 제주 동문시장 야경, 따뜻한 조명과 젖은 바닥';
  await press(create, { kind: 'image', option: 'basic', prompt });
  state.now += 1;
  await press(create, { kind: 'scratch', option: 'plan', scratch: { input: { text: '텀블러\n소개' } } });
  // These are free, a piece of something longer, or not asked for by the user.
  await press('/api/copy', { kind: 'upload', text: '바다', prefill: true });
  await press('/api/tts', { text: '바다' });
  await press('/api/channel', { channel: '@sea', resolveOnly: true });
  await press('/api/recommend', { sentences: [{ text: '바다' }] });
  state.now += 1;
  for (const jobId of ['song', 'heard']) {
    send.mockResolvedValueOnce(answered({ jobId, status: 'queued' }, 202));
    await press(create, { kind: 'music', option: 'song-2m', song: { theme: jobId } });
  }
  await ledger().noteFetched('heard');
  send.mockResolvedValueOnce(answered({ jobId: 'film', status: 'queued' }, 202));
  await press(create, { kind: 'video', option: '5s', prompt: '바다' });
  state.now += 1;
  // The power fails before this one is fetched.
  send.mockResolvedValueOnce(answered({ jobId: 'sticker', status: 'done', url: 'https://x' }));
  await press(create, { kind: 'image', option: 'sticker', prompt: '갈매기' });
  expect(await told()).toEqual([]);

  state.now += 3 * KEPT_MS;
  restart();
  state.user = 'jiyoung';
  expect(await told()).toEqual([]);
  state.user = 'minsu';
  // A page that was closed meanwhile hasn't heard it.
  state.isWaiting = false;
  await told();
  state.isWaiting = true;
  expect(await told()).toEqual([
    { kind: 'image', text: '비 오는 제주 동문시장 야경, 따뜻한 조명과…' },
    { kind: 'script', text: '텀블러 소개' },
    { kind: 'song', text: 'song' },
    { kind: 'image', text: '갈매기' },
  ]);
  await vi.waitFor(() => expect(storedText()).not.toMatch(/"text":"(song|갈매기)"/), soon);
  restart();
  expect(await told()).toEqual([]);

  // The server may still hold a job that it has accepted, so it is asked first.
  send.mockResolvedValue(answered({}, 404));
  await ledger().call({ path: `${create}?job=film`, bearer: 'required', timeoutMs: 60_000 }, send);
  expect(await told()).toEqual([{ kind: 'video', text: '바다' }]);
});

test('who signs in between a press and its order pays for nothing', async () => {
  const { state, send, ledger } = setUp();
  const { path, json } = { path: '/api/ai-create', json: { kind: 'music', prompt: '바다' } } as const;
  const answer = ledger().duringPageRequest(
    async () => {
      // The sound of a recording may be sent first, on a slow line.
      state.user = 'jiyoung';
      return ledger().call({ path, json, bearer: 'required', timeoutMs: 60_000 }, send);
    },
    () => true,
  );
  expect([await answer, send.mock.calls]).toEqual([{ kind: 'no-token' }, []]);
});

test('who signs in while a lost answer is waited for doesn’t ask for it, and pays for nothing', async () => {
  const { state, send, press } = setUp();
  send.mockImplementation(async () => {
    setTimeout(() => (state.user = 'jiyoung'));
    return answered({ error: 'repeat', running: true }, 409);
  });
  await press('/api/translate', { lines: [] });
  expect(send).toHaveBeenCalledOnce();
});

test.each([
  ['/api/copy', { kind: 'titles', text: '바다' }, { titles: ['파도'] }],
  ['/api/copy', { kind: 'comments', text: '바다' }, { comments: ['파도'] }],
  ['/api/longform-plan', { sentences: [{ text: '바다' }] }, { plan: { title: '바다' } }],
] as const)(
  'a text from %s whose answer was lost is fetched without a press, and waits longer than the server keeps it',
  async (path, wish, text) => {
    const { state, onLostText, send, press, restart, ledger } = setUp();
    send.mockResolvedValue(LOST);
    await press(path, wish);
    restart();
    expect(await ledger().fetchTexts(send)).toBe(false);
    // Otherwise each attempt would begin the pauses anew.
    expect(onLostText).toHaveBeenCalledOnce();
    send.mockResolvedValue(answered(text));
    expect(await ledger().fetchTexts(send)).toBe(true);
    state.now += 2 * KEPT_MS;
    restart();
    send.mockClear();
    expect(await press(path, wish)).toMatchObject({ body: text });
    expect(send).not.toHaveBeenCalled();
  },
);

test('a text that the server still writes keeps no other one from arriving', async () => {
  const { send, press, restart, ledger } = setUp(undefined, { slowMs: 50 });
  send.mockResolvedValue(LOST);
  for (const text of ['산', '바다']) await press('/api/copy', { kind: 'titles', text });
  restart();
  let write = (_: ServerAnswer) => {};
  send.mockReturnValueOnce(new Promise((done) => (write = done))).mockResolvedValue(answered({ titles: [] }));
  expect(await ledger().fetchTexts(send)).toBe(false);
  await vi.waitUntil(async () => (await ledger().open()).length === 1, soon);
  write(answered({ titles: [] }));
  await vi.waitUntil(async () => (await ledger().open()).length === 0, soon);
});

test('a lost answer that is long, or comes line by line, is fetched whole', async () => {
  const { send, press, restart, ledger } = setUp();
  send.mockResolvedValueOnce(LOST);
  await press('/api/channel', { channel: '바다' });
  restart();
  const line = { part: 'stats' };
  send.mockImplementationOnce(async ({ onLine, maxBytes = 0 }) => {
    onLine?.(line);
    return maxBytes < 12 * 1024 * 1024 ? { kind: 'too-big' } : answered(undefined);
  });
  expect(await ledger().fetchTexts(send)).toBe(true);
  expect(await press('/api/channel', { channel: '바다' })).toMatchObject({ kind: 'ok', lines: [line] });
  expect(send).toHaveBeenCalledTimes(2);
});

test('speech whose answer was lost is fetched once, and waits for the same wish', async () => {
  const { send, press, ledger } = setUp();
  const said = answered({ audioBase64: 'AA==' });
  send.mockResolvedValueOnce(LOST).mockResolvedValue(said);
  await press('/api/tts', { text: '바다' });
  for (const _ of [1, 2]) expect(await ledger().fetchTexts(send)).toBe(true);
  expect(await press('/api/tts', { text: '바다' })).toMatchObject(said);
  expect(send).toHaveBeenCalledTimes(2);
});

test('a text goes to its place unless a page gets it, its user stops it, or its place is gone', async () => {
  const { onLostText, send, restart, storedText, ledger } = setUp();
  const laid: unknown[] = [];
  const PATH = '/api/longform-plan';
  let isOpen = true;
  const press = (place: string, signal?: AbortSignal, timeoutMs = 60_000) => {
    const call = { path: PATH, json: { sentences: [{ text: place }] }, place, signal, timeoutMs } as const;
    return ledger().duringPageRequest(
      () => ledger().call({ ...call, bearer: 'required' }, send),
      () => isOpen,
    );
  };
  const fetchAll = async () => {
    let isFull = true;
    ledger().layWith(PATH, async (place) => {
      isFull = !isFull;
      return isFull ? null : place !== 'gone' && laid.push(place) > 0;
    });
    while (!(await ledger().fetchTexts(send))) await new Promise(setImmediate);
  };
  send.mockResolvedValue(LOST);
  for (const place of ['lost', 'pressed again', 'gone']) await press(place);
  const stop = new AbortController();
  send.mockImplementationOnce(async () => {
    stop.abort();
    return answered({ plan: {} });
  });
  await press('stopped', stop.signal);
  let answer = (_: ServerAnswer) => {};
  send.mockReturnValueOnce(new Promise((done) => (answer = done)));
  await press('took too long', undefined, 1);
  answer(answered({ plan: {} }));
  await vi.waitUntil(() => onLostText.mock.calls.length === 4);
  send.mockResolvedValue(answered({ plan: {} }));
  isOpen = false;
  await press('page reloaded');
  expect(onLostText).toHaveBeenCalledTimes(5);
  isOpen = true;
  await press('pressed again');
  await vi.waitUntil(() => storedText().includes('receivedAt'));
  restart();
  await fetchAll();
  expect(laid.sort()).toEqual(['lost', 'page reloaded', 'took too long']);

  // What wasn't laid waits for the same wish.
  send.mockClear();
  for (const place of ['gone', 'stopped']) expect(await press(place)).toMatchObject({ body: { plan: {} } });
  expect(send).not.toHaveBeenCalled();
});

test('a project knows that something comes to it, until that is laid in', async () => {
  const { send, ledger } = setUp();
  const PATH = '/api/longform-plan';
  const call = { path: PATH, json: { sentences: [] }, place: { projectId: 'a' }, timeoutMs: 60_000 } as const;
  ledger().layWith(PATH, async () => true);
  const comingTo = () => Promise.all(['a', 'b'].map((id) => ledger().areComing('longform', id)));
  send.mockResolvedValue(LOST);
  await ledger().duringPageRequest(
    () => ledger().call({ ...call, bearer: 'required' }, send),
    () => true,
  );
  expect(await comingTo()).toEqual([true, false]);
  send.mockResolvedValue(answered({ plan: {} }));
  while (!(await ledger().fetchTexts(send))) await new Promise(setImmediate);
  expect(await comingTo()).toEqual([false, false]);
});

test.each([
  ['has never seen', answered({}, 400)],
  ['has ended without a result', answered({ error: 'upstream' }, 502)],
  ['has found nothing for', answered({ error: 'empty' }, 502)],
])(
  'what was promised to a project and the server %s is named to its user once, each time',
  async (_, end) => {
    const { send, restart, ledger } = setUp();
    const json = { sentences: [{ text: '바다' }] };
    const call: ServerCall = {
      path: '/api/longform-plan',
      json,
      place: 'a',
      bearer: 'required',
      timeoutMs: 60_000,
    };
    const inPage = <Told>(work: () => Promise<Told>) => ledger().duringPageRequest(work, () => true);
    for (const _press of [1, 2]) {
      send.mockResolvedValueOnce(LOST);
      expect(await inPage(() => ledger().call(call, send))).toMatchObject({ isComing: true });
      restart();
      expect(await inPage(ledger().missed)).toEqual([]);
      send.mockResolvedValueOnce(end);
      await ledger().fetchTexts(send);
      for (const names of [[{ kind: 'longform', text: '바다' }], []])
        expect(await inPage(ledger().missed)).toEqual(names);
    }
  },
);

test('a text that a page received just before a power cut is laid into its place, once', async () => {
  const { send, restart, ledger } = setUp();
  const PATH = '/api/longform-plan';
  const call = { path: PATH, json: { sentences: [] }, place: '바다', timeoutMs: 60_000 } as const;
  send.mockResolvedValue(answered({ plan: {} }));
  const ask = () => ledger().call({ ...call, bearer: 'required' }, send);
  await ledger().duringPageRequest(ask, () => true);
  const lay = vi.fn(async () => true);
  for (let start = 0; start < 2; start += 1) {
    restart({ isKilled: true });
    ledger().layWith(PATH, lay);
    while (!(await ledger().fetchTexts(send))) await new Promise(setImmediate);
  }
  expect(lay).toHaveBeenCalledOnce();
});

test('what a page has received is there again for an hour, and after a power cut for an hour of the next run', async () => {
  const { state, send, press, restart, storedText } = setUp();
  /** Returns how many requests were sent, and whether the page learns that it has had the answer before. */
  const translate = async (projectId?: string) => {
    const before = send.mock.calls.length;
    const told = await press('/api/translate', { lines: [] }, projectId);
    return [send.mock.calls.length - before, 'isRepeated' in told && told.isRepeated === true];
  };
  send.mockResolvedValue(answered({ lines: [] }));
  const presses = [await translate()];
  await vi.waitUntil(() => storedText().includes('receivedAt'));
  restart();
  presses.push(await translate());
  // The page is open and has the lines, so this asks for others.
  presses.push(await translate());
  await vi.waitUntil(() => storedText().includes('receivedAt'));
  restart();
  state.now += RECEIVED_KEPT_MS + 1;
  presses.push(await translate());
  await vi.waitUntil(() => storedText().includes(`"receivedAt":${state.now}`));
  state.now += 3 * KEPT_MS;
  restart({ isKilled: true });
  presses.push(await translate());
  // Another project of the same video has had nothing yet.
  presses.push(await translate('other'));
  expect(presses).toEqual([
    [1, false],
    [0, true],
    [1, false],
    [1, false],
    [0, true],
    [0, false],
  ]);
});

test('a page learns that it has had a script before, of which the server repeats only the address', async () => {
  const { send, restart, storedText, ledger } = setUp();
  const body = { jobId: 'job', status: 'done', url: 'https://x' };
  send.mockResolvedValue(answered(body));
  const json = { kind: 'scratch', option: 'plan' };
  const ask = () =>
    ledger().duringPageRequest<{ ok: true; orders?: string[]; isRepeated?: true }>(
      async () => {
        await ledger().call({ path: '/api/ai-create', json, bearer: 'required', timeoutMs: 60_000 }, send);
        await ledger().onceReceived('job', async () => {});
        return { ok: true };
      },
      () => true,
    );
  const first = await ask();
  await vi.waitUntil(() => storedText().includes('receivedAt'));
  restart();
  const [again, other] = [await ask(), await ask()];
  expect([first, again, other].map(({ isRepeated }) => isRepeated)).toEqual([undefined, true, undefined]);
  expect(again.orders).toEqual(first.orders);
  expect(other.orders).not.toEqual(first.orders);
});

test('after a power cut, what the page had saved long before doesn’t come again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { dir, state, send, press, restart, storedText } = setUp();
  send.mockResolvedValue(answered({ titles: [] }));
  const suggest = () => press('/api/copy', { kind: 'titles', text: '바다' });
  await suggest();
  await expect.poll(storedText).toContain('receivedAt');
  state.now += 3 * 60_000;
  await vi.advanceTimersByTimeAsync(3 * 60_000);
  await expect.poll(() => readFileSync(join(dir, 'running'), 'utf8')).toBe(`${state.now - 2 * 60_000}`);
  state.now += 2 * RECEIVED_KEPT_MS;
  restart({ isKilled: true });
  await suggest();
  expect(send).toHaveBeenCalledTimes(2);
});

test('a draft of a video gets the scenes that a project of it has received, and the next press orders others', async () => {
  const { state, send, press, restart, storedText } = setUp();
  send.mockResolvedValue(answered({ candidates: [] }));
  const sentFor = [];
  for (const projectId of ['own', 'draft', 'own', 'late draft', 'late draft']) {
    send.mockClear();
    if (projectId === 'late draft') {
      state.now += 5 * RECEIVED_KEPT_MS;
      restart();
    }
    await press('/api/recommend', { transcript: {} }, projectId);
    sentFor.push(send.mock.calls.length);
    await vi.waitUntil(() => storedText().includes(projectId));
  }
  expect(sentFor).toEqual([1, 0, 1, 0, 1]);
});

test('an answer that was of no use yet waits for the same wish, also after a restart', async () => {
  const { dir, state, send, restart, ledger } = setUp();
  send.mockResolvedValue(answered({ titles: [] }));
  const call: ServerCall = { path: '/api/copy', json: {}, bearer: 'required', timeoutMs: 60_000 };
  /** Returns the page's answer, and whether the server was asked. */
  const ask = async (told: { ok: boolean; orders?: string[] }) => {
    const before = send.mock.calls.length;
    const work = async () => {
      await ledger().call(call, send);
      if (!told.ok) ledger().noteUnstored();
      return told;
    };
    const { orders = [] } = await ledger().duringPageRequest(work, () => true);
    return { orders, isPaid: send.mock.calls.length > before };
  };
  const later = () => {
    state.now += 2 * KEPT_MS;
    restart();
  };
  // The page has no place for it, and then the core can't store what it makes of it.
  await ledger().giveBack((await ask({ ok: true })).orders);
  later();
  expect(await ask({ ok: false })).toMatchObject({ isPaid: false });
  later();
  expect(await ask({ ok: true })).toMatchObject({ isPaid: false });

  // The next wish is another one. A file where the folder should be fails like a disk that fills up meanwhile.
  send.mockImplementationOnce(async () => {
    rmSync(dir, { recursive: true });
    writeFileSync(dir, '');
    return answered({ titles: [] });
  });
  const { orders, isPaid } = await ask({ ok: true });
  expect(isPaid).toBe(true);
  await vi.waitUntil(() => !ledger().hasUnwrittenAnswer());
  await ledger().giveBack(orders);
  expect(ledger().hasUnwrittenAnswer()).toBe(true);
  expect(await ask({ ok: true })).toMatchObject({ isPaid: false });
  await vi.waitUntil(() => !ledger().hasUnwrittenAnswer());
});

test('what can be repeated is on the disk before it is sent, and a full disk sends only what costs nothing', async () => {
  const { dir, send, press, restart, ledger } = setUp();
  const [path, json] = ORDERS[0]!;
  send.mockImplementationOnce(async () => {
    restart();
    expect(await ledger().open()).toMatchObject([{ path, json }]);
    return LOST;
  });
  await press(path, json);

  // A file where the folder should be fails like a full disk.
  const full = setUp(join(dir, 'file'));
  writeFileSync(full.dir, '');
  full.send.mockResolvedValue(answered({ answer: '' }));
  const stored: [ServerAddress, object][] = [
    [path, json],
    ['/api/tts', { text: '바다' }],
    ['/api/transcribe', { audio: 'a' }],
    ['/api/ai-create', { kind: 'church-thumb', step: 'bg' }],
    ['/api/copy', { kind: 'titles' }],
    ['/api/recommend', { sentences: [] }],
  ];
  for (const order of stored) expect(await full.press(...order)).toMatchObject({ kind: 'no-space' });
  expect(full.send).not.toHaveBeenCalled();
  expect(await full.press('/api/copy', { kind: 'help' })).toMatchObject({ kind: 'ok' });
});

// A link to itself can't be read, like a file that another program holds. On Windows it counts as missing.
test.skipIf(process.platform === 'win32')("an order that can't be read now is kept", async () => {
  const { dir, ledger } = setUp();
  symlinkSync('held.json', join(dir, 'held.json'));
  await ledger().open();
  expect(readdirSync(dir)).toContain('held.json');
});

test('the same wish joins the one that is running', async () => {
  const { send, press } = setUp();
  let answer = (_: ServerAnswer) => {};
  send.mockReturnValue(
    new Promise((done) => {
      answer = done;
    }),
  );
  const presses = [press('/api/translate', { lines: [] }), press('/api/translate', { lines: [] })];
  await vi.waitFor(() => expect(send).toHaveBeenCalled());
  answer(answered({ lines: [] }));
  expect((await Promise.all(presses)).map(({ kind }) => kind)).toEqual(['ok', 'ok']);
  expect(send).toHaveBeenCalledOnce();
});

test('what the server may never have seen is sent again only in the run of its press, and then asked for by its id', async () => {
  const { send, press, restart, ledger } = setUp();
  const [lost, made] = ['바다', '산'].map((prompt) => ({ kind: 'video', prompt }));
  const fetch = (json: object) =>
    ledger().call(
      { path: '/api/ai-create', json, onlyOpen: true, bearer: 'required', timeoutMs: 60_000 },
      send,
    );
  send.mockResolvedValue(LOST);
  await press('/api/ai-create', lost!);
  send.mockResolvedValue(answered({ jobId: 'j', status: 'queued' }));
  await press('/api/ai-create', made!);
  const coming = async () => (await ledger().openOfAll()).map(({ json }) => json?.prompt).sort();
  expect([await coming(), await fetch(lost!)]).toMatchObject([['바다', '산'], { kind: 'ok' }]);

  send.mockResolvedValue(LOST);
  await press('/api/ai-create', { ...lost, prompt: '강' });
  restart();
  send.mockClear();
  send.mockResolvedValue({ kind: 'refused', status: 400, body: null } as ServerAnswer);
  expect([await coming(), await fetch({ ...lost, prompt: '강' })]).toEqual([
    ['강', '바다', '산'],
    { kind: 'not-open' },
  ]);
  expect(send.mock.lastCall![0].json).toEqual({ requestId: expect.any(String) });
  expect(await coming()).toEqual(['바다', '산']);
  // The server has named its job, so the whole request orders nothing new.
  await fetch(made!);
  expect(send.mock.lastCall![0].json).toMatchObject(made!);
});

test('a wish about speech stays the same when the application improves the times of its lines', async () => {
  const { state, send, press } = setUp();
  send.mockResolvedValue(answered({ picks: [] }));
  state.isWaiting = false;
  const line = (start: number, text: string) => ({ text, start, at: start, end: 9 });
  const scenes = (...sentences: object[]) =>
    press('/api/recommend', { transcript: { sentences }, genreSpots: sentences });
  const texts = (...lines: object[]) => press('/api/copy', { kind: 'thumbnails', lines });
  const longCut = (...sentences: object[]) => press('/api/longform-plan', { sentences });
  const stories = (...sentences: object[]) =>
    press('/api/ai-create', { kind: 'drama', step: 'pick', sermon: { sentences } });
  for (const ask of [scenes, texts, longCut, stories]) {
    send.mockClear();
    await ask(line(1, '푸른 바다'));
    await ask(line(1.03, '푸른 바다'));
    // Better times can also divide a long sentence elsewhere.
    if (ask === longCut) await ask(line(1, '푸른'), line(2, '바다'));
    expect(send).toHaveBeenCalledOnce();
    await ask(line(1, '푸른 산'));
    expect(send).toHaveBeenCalledTimes(2);
  }
});

test.each<[ServerAddress, object, object]>([
  ['/api/ai-create', { kind: 'image', prompt: '메뉴 3,900원' }, { prompt: '메뉴 3,900원.' }],
  ['/api/ai-create', { kind: 'scratch', option: 'ask', seconds: 30 }, { seconds: 60 }],
  ['/api/say', { text: '제목을 궁금하게', facts: { hasBgm: false } }, { facts: { hasBgm: true } }],
  ['/api/copy', { kind: 'upload', text: '바다로 가요', title: '바다' }, { title: '푸른 바다' }],
  ['/api/transcribe', { audio: 'a', prompt: '민수' }, { prompt: '민수, 지영' }],
  ['/api/design-reference', { images: [{ data: 'a' }, { data: 'b' }] }, { images: [{ data: 'b' }] }],
])('whatever the user can change makes another wish of %s %j', async (path, asked, changed) => {
  const { state, send, press, sentIds } = setUp();
  send.mockResolvedValue(answered({}));
  state.isWaiting = false;
  for (const json of [asked, asked, { ...asked, ...changed }]) await press(path, json);
  expect(new Set(sentIds()).size).toBe(2);
});

test('a gateway that lost its connection doesn’t end an order', async () => {
  const { send, press, sentIds } = setUp();
  const refused = (body?: object) => answered(body, 502);
  const answers = [refused(), refused(), refused({ error: 'upstream' }), refused()];
  for (const answer of answers) {
    send.mockResolvedValueOnce(answer);
    await press('/api/ai-create', { kind: 'image', prompt: '바다' });
  }
  const [first, ...others] = sentIds();
  expect(others.map((id) => id === first)).toEqual([true, true, false]);
});

/** Sends a request and stops it on its way, or has only `timeoutMs` for it. `answer` lets the server answer it then. */
async function leftOnItsWay(
  { send, ledger }: Pick<ReturnType<typeof setUp>, 'send' | 'ledger'>,
  path: ServerAddress = '/api/translate',
  timeoutMs?: number,
) {
  let answer = (_: ServerAnswer) => {};
  send.mockClear();
  send.mockReturnValueOnce(new Promise((done) => (answer = done)));
  const stop = new AbortController();
  const [json, signal] = [{ lines: [] }, stop.signal];
  const call: ServerCall = { path, json, signal, bearer: 'required', timeoutMs: timeoutMs ?? 60_000 };
  const left = ledger().duringPageRequest(
    () => ledger().call(call, send),
    () => true,
  );
  await vi.waitFor(() => expect(send).toHaveBeenCalled());
  if (!timeoutMs) stop.abort();
  expect(await left).toMatchObject(timeoutMs ? { kind: 'unanswered', timedOut: true } : { kind: 'stopped' });
  return { path, json, call, answer };
}

test.each<[string, ServerAddress, number?]>([
  ['was stopped', '/api/translate'],
  ['took too long', '/api/translate', 1],
  ['was stopped, although its caller stores what he gets,', '/api/transcribe'],
])('the answer to a request that %s is there for the same wish', async (_, address, timeoutMs) => {
  const { send, ledger, press } = setUp();
  const { path, json, answer } = await leftOnItsWay({ send, ledger }, address, timeoutMs);
  answer(answered({ lines: ['sea'] }));
  expect(await press(path, json)).toMatchObject({ body: { lines: ['sea'] } });
  expect(send).toHaveBeenCalledOnce();
});

test('a stopped request is joined only while it lives', async () => {
  const { send, ledger, press } = setUp();
  const broken = await leftOnItsWay({ send, ledger });
  send.mockResolvedValue(answered({ lines: ['sky'] }));
  const joined = press(broken.path, broken.json);
  broken.answer(LOST);
  expect(await joined).toMatchObject({ body: { lines: ['sky'] } });

  const hanging = await leftOnItsWay({ send, ledger }, '/api/transcribe');
  const later = performance.now() + 30_000;
  vi.spyOn(performance, 'now').mockReturnValue(later);
  expect(await press(hanging.path, hanging.json)).toMatchObject({ body: { lines: ['sky'] } });
});

test('a channel’s figures that nobody has received wait for the next day, but aren’t shown a week later', async () => {
  const { state, send, press } = setUp();
  send.mockResolvedValue(answered({ channel: {} }));
  const sent = [];
  for (const days of [0, 1, 7]) {
    state.now += days * KEPT_MS;
    state.isWaiting = false;
    await press('/api/channel', { channel: '바다' });
    sent.push(send.mock.calls.length);
  }
  expect(sent).toEqual([1, 1, 2]);
});

test('a press that joins a stopped request gets its answer, and the one after asks anew', async () => {
  const { send, ledger, press } = setUp();
  const { path, json, answer } = await leftOnItsWay({ send, ledger });
  send.mockResolvedValue(answered({ lines: ['sky'] }));
  const joined = press(path, json);
  answer(answered({ lines: ['sea'] }));
  expect(await joined).toMatchObject({ body: { lines: ['sea'] } });
  expect(await press(path, json)).toMatchObject({ body: { lines: ['sky'] } });
});

test('an order stays open when another user is told that its job doesn’t exist', async () => {
  const { state, send, press, ledger } = setUp();
  const [path, json, body] = ORDERS[1]!;
  send.mockResolvedValueOnce(answered(body)).mockResolvedValue(answered({}, 404));
  await press(path, json);
  const ask = () =>
    ledger().call({ path: `${path}?job=j` as ServerAddress, bearer: 'required', timeoutMs: 60_000 }, send);
  state.user = 'jiyoung';
  await ask();
  state.user = 'minsu';
  expect(await ledger().open()).toHaveLength(1);
  await ask();
  expect(await ledger().open()).toEqual([]);
});
