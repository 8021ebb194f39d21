import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { RegisterHandle } from '#bridge/contract.ts';
import { clientAgainstStandIn, inStore, testFolder } from '../../../test/fixtures/ai-client.ts';
import { createAiMadeStore } from '../made/made-store.ts';
import { createAiPendingStore } from '../made/pending-store.ts';
import { registerAiChannels } from './create-channels.ts';
import { createAiRuns, type RunServices } from './create-run.ts';
import type { AiFeaturesAnswer } from './requests.ts';

const PICTURE = { kind: 'image', option: 'basic', prompt: '바다' };
const VIDEO = { kind: 'video', option: '5s', prompt: '바다', model: 'quick-1' };

async function setUp(services: Partial<RunServices> = {}) {
  const against = await clientAgainstStandIn();
  const dir = testFolder();
  const made = createAiMadeStore(join(dir, 'made.json'));
  const pending = createAiPendingStore(join(dir, 'jobs.json'), () => against.session.token);
  const addLibraryFiles = vi.fn<RunServices['addLibraryFiles']>(async ([path]) => ({
    added: [
      {
        kind: path!.endsWith('.mp4') ? 'videos' : 'layers',
        name: 'kept',
        file: 'kept',
        path: join(dir, 'kept'),
      },
    ],
    failed: [],
  }));
  const all = {
    client: against.client,
    ledger: against.ledger,
    made,
    pending,
    addLibraryFiles,
    sticker: async () => ({ ok: false }),
    faces: async () => false,
    account: () => against.session.token,
    ...services,
  };
  const row = async () => Object.values(await made.read())[0];
  return { ...against, ...createAiRuns(all), services: all, made, pending, addLibraryFiles, row };
}

test('two presses at once make one file, and a sticker that keeps its ground is still a picture', async () => {
  const { runCreate, standIn, session, addLibraryFiles, row, leftInTemp } = await setUp();
  const sticker = { ...PICTURE, option: 'sticker' };
  const [one, other] = await Promise.all([runCreate(sticker), runCreate(sticker)]);
  expect(one).toMatchObject({ ok: true, keyFailed: true });
  expect([other, addLibraryFiles.mock.calls.length, standIn.aiCreate.acked.length]).toEqual([one, 1, 1]);
  expect(await row()).toEqual({
    kind: 'image',
    provider: 'fal',
    at: expect.any(String),
    shareConsent: false,
    order: { account: session.token, prompt: '바다' },
  });
  expect(leftInTemp()).toEqual([]);
});

test('whoever signs in while a picture is on its way to another user orders his own, and sees no words of his', async () => {
  const { runCreate, standIn, session, addLibraryFiles, row } = await setUp();
  const first = session.token;
  standIn.fail('GET /results/*', async (_, answer) => {
    session.token = 'jiyoung';
    return answer();
  });
  await runCreate({ ...PICTURE, prompt: '산' });
  expect((await row())!.order).toEqual({ account: first, prompt: '산' });
  session.token = first;
  let second: Promise<unknown> | undefined;
  addLibraryFiles.mockImplementationOnce(async () => {
    session.token = 'jiyoung';
    second = runCreate(PICTURE);
    return { added: [], failed: [] };
  });
  await runCreate(PICTURE);
  await second;
  expect(standIn.requests('POST /api/ai-create').filter(({ json }) => json.kind)).toHaveLength(3);
});

test('a video whose order is answered after its user has left waits for him, and not for the next one', async () => {
  const { runCreate, runPoll, standIn, session, pending } = await setUp();
  const { token } = session;
  standIn.fail('POST /api/ai-create', async (_, answer) => {
    const reply = await answer();
    session.token = 'jiyoung';
    return reply;
  });
  const { jobId } = (await runCreate(VIDEO)) as { jobId: string };
  expect([await pending.list(), await runPoll(jobId, () => {})]).toMatchObject([[], { reason: 'canceled' }]);
  session.token = token;
  expect(await pending.list()).toMatchObject([{ jobId }]);
});

test('a video that arrives in the next run is known by the words it was ordered with', async () => {
  const { runCreate, services, row } = await setUp();
  const { jobId } = (await runCreate(VIDEO)) as { jobId: string };
  const next = createAiRuns(services);
  await next.runPoll(jobId, () => {});
  const { kind, option, prompt } = VIDEO;
  expect(await next.askedFor(jobId)).toEqual({ kind, option, prompt });
  expect((await row())!.order).toMatchObject({ prompt });
});

test.each([
  [false, {}, true],
  [true, {}, undefined],
  [null, {}, undefined],
  [false, { refImage: inStore('ref') }, undefined],
])('with sharing on, a face (%s) and %j give the consent %s', async (hasFace, more, consent) => {
  const { runCreate, made, row } = await setUp({ faces: async () => hasFace });
  await made.share(true);
  await runCreate({ ...PICTURE, ...more });
  expect((await row())!.shareConsent).toBe(consent);
});

test('a job stays pending for as long as it can still be received', async () => {
  const { runCreate, runPoll, standIn, session, pending, made, row, addLibraryFiles, leftInTemp } =
    await setUp();
  const start = async () => ((await runCreate(VIDEO)) as { jobId: string }).jobId;
  const outcome = async (jobId: string) => {
    const result = await runPoll(jobId, () => {});
    return [result.ok || result.reason, (await pending.list()).length];
  };
  const jobId = await start();
  const { token } = session;
  session.token = null;
  // Only its own user sees it.
  expect(await outcome(jobId)).toEqual(['auth', 0]);
  session.token = token;
  // Another user signs in while the job is waited for. It isn't his, so the server is no longer asked for it.
  standIn.aiCreate.isSlow = true;
  const waiting = outcome(jobId);
  await vi.waitFor(() => expect(standIn.requests('GET /api/ai-create').length).toBeGreaterThan(0));
  session.token = 'jiyoung';
  expect(await waiting).toEqual(['canceled', 0]);
  session.token = token;
  standIn.aiCreate.isSlow = false;
  standIn.fail('/results/*', 500, 4);
  expect(await outcome(jobId)).toEqual(['failed', 1]);
  addLibraryFiles.mockResolvedValueOnce({ added: [], failed: [] });
  expect(await outcome(jobId)).toEqual(['add-failed', 1]);
  expect([standIn.aiCreate.acked, leftInTemp()]).toEqual([[], []]);
  await made.share(true);
  expect(await outcome(jobId)).toEqual([true, 0]);
  // The user didn't allow sharing when the video was ordered.
  expect(await row()).toMatchObject({ kind: 'video', shareConsent: false });

  for (const [job, reason] of [
    [{ status: 'done', url: 'https://example.com/a' }, 'host'],
    [{ status: 'failed', reason: 'blocked' }, 'blocked'],
  ] as const) {
    const id = await start();
    standIn.aiCreate.jobs.set(id, Promise.resolve({ jobId: id, ...job }));
    expect(await outcome(id)).toEqual([reason, 0]);
  }
});

test('a job that the server or the store misses for a moment still arrives, and only then is deleted there', async () => {
  const { runCreate, runPoll, standIn, pending, ledger } = await setUp();
  const { jobId } = (await runCreate(VIDEO)) as { jobId: string };
  for (const path of ['GET /api/ai-create', 'GET /results/*']) standIn.fail(path, 404, 2);
  expect(await runPoll(jobId, () => {})).toMatchObject({ ok: true, jobId });
  expect(standIn.aiCreate.acked).toEqual([jobId]);

  const { jobId: lost } = (await runCreate(VIDEO)) as { jobId: string };
  standIn.aiCreate.jobs.delete(lost);
  expect(await runPoll(lost, () => {})).toMatchObject({ reason: 'notfound' });
  expect([standIn.aiCreate.acked, await pending.list(), await ledger.open()]).toEqual([[jobId], [], []]);
});

test('a picture that was made but not kept is fetched until it is, before another is made', async () => {
  const { runCreate, standIn, addLibraryFiles } = await setUp();
  const press = async () => {
    const { ok } = await runCreate(PICTURE);
    const asked = standIn.requests('POST /api/ai-create').flatMap(({ json }) => json.requestId ?? []);
    return [ok, new Set(asked).size];
  };
  const failOnce = () => addLibraryFiles.mockResolvedValueOnce({ added: [], failed: [] });
  failOnce();
  expect([await press(), await press(), await press()]).toEqual([
    [false, 1],
    [true, 1],
    [true, 2],
  ]);
  for (let time = 0; time < 3; time += 1) failOnce();
  expect([await press(), await press(), await press()]).toEqual([
    [false, 3],
    [false, 3],
    [false, 3],
  ]);
  expect(await press()).toEqual([true, 3]);
});

test('a picture whose answer was lost arrives in the next run, without being made again', async () => {
  const { runCreate, lostRequests, standIn, addLibraryFiles } = await setUp();
  standIn.fail('/api/ai-create', 'drop', 1);
  standIn.fail('/api/ai-create', 401, 1);
  expect(await runCreate(PICTURE)).toMatchObject({ reason: 'unavailable' });
  expect(await runCreate(PICTURE)).toMatchObject({ reason: 'auth' });
  for (const request of await lostRequests()) await runCreate(request);
  expect(addLibraryFiles).toHaveBeenCalledOnce();
  const ids = standIn.requests('POST /api/ai-create').flatMap(({ json }) => json.requestId ?? []);
  expect([ids.length, new Set(ids).size, await lostRequests()]).toEqual([3, 1, []]);
});

/** The application as its page sees it. */
async function openPage() {
  const core = await setUp();
  const handlers = new Map<string, (...args: unknown[]) => Promise<{ jobId: string }>>();
  registerAiChannels(
    { registerTrustedShortsHandle: handlers.set.bind(handlers) as unknown as RegisterHandle },
    {
      ...core.services,
      made: core.made,
      voiceHandler: vi.fn(),
      board: { begin: () => '', end: () => true },
      account: () => core.session.token,
      log() {},
      onUsed() {},
      patience: { firstMs: 1, longestMs: 1, attempts: 50 },
    },
  );
  const send = vi.fn();
  const call = (name: string, body?: object) =>
    handlers.get(`qx:shorts:ai:${name}`)!({ sender: { send, isDestroyed: () => false } }, body);
  const received = () => send.mock.calls.filter(([channel]) => channel === 'qx:shorts:ai:received');
  return { ...core, call, received };
}

test('a video that was stored while its user signed out is confirmed when he is back', async () => {
  const { call, received, standIn, session, pending, ledger, addLibraryFiles } = await openPage();
  const { token } = session;
  const store = addLibraryFiles.getMockImplementation()!;
  addLibraryFiles.mockImplementationOnce((paths) => {
    session.token = null;
    return store(paths);
  });
  const { jobId } = await call('create', VIDEO);
  await call('poll', { jobId });
  session.token = token;
  expect([standIn.aiCreate.acked, await ledger.open()]).toMatchObject([[], [{ jobId }]]);
  await call('features');
  await vi.waitFor(() => expect(received()).toHaveLength(1));
  expect([standIn.aiCreate.acked, await pending.list(), await ledger.open()]).toEqual([[jobId], [], []]);
  expect(addLibraryFiles).toHaveBeenCalledOnce();
});

test.each([PICTURE, VIDEO])('what finds a full disk arrives once there is room: %j', async (request) => {
  const { call, received, standIn, pending, made, addLibraryFiles } = await openPage();
  const isFull = { added: [], failed: [{ name: 'made', reason: 'unwritable' }] };
  for (let time = 0; time < 3; time += 1) addLibraryFiles.mockResolvedValueOnce(isFull);
  // The disk takes no row for the job either, nor the label of its file.
  const full = new Error('ENOSPC: no space left on device');
  vi.spyOn(pending, 'add').mockRejectedValue(full);
  vi.spyOn(made, 'put').mockRejectedValueOnce(full);

  const ordered = await call('create', request);
  const told = request === VIDEO ? await call('poll', ordered) : ordered;
  expect(told).toMatchObject({ ok: false, reason: 'add-failed' });
  await vi.waitFor(() => expect(received()).toHaveLength(1));
  const { kind, option, prompt } = request;
  expect(received()[0]![1]).toMatchObject({ kind, option, prompt, result: { ok: true, status: 'done' } });
  expect([addLibraryFiles.mock.calls.length, standIn.aiCreate.acked]).toEqual([5, [ordered.jobId]]);
});

test('what was lost or put off arrives while the application stays open, also after an outage', async () => {
  const { call, received, standIn, pending, lostRequests, addLibraryFiles } = await openPage();
  standIn.aiCreate.isSlow = true;
  const { jobId } = await call('create', VIDEO);
  const waiting = call('poll', { jobId });
  await vi.waitFor(() => expect(standIn.requests('GET /api/ai-create').length).toBeGreaterThan(0));
  await call('cancel', { jobId });
  expect(await waiting).toMatchObject({ reason: 'canceled' });

  standIn.fail('POST /api/ai-create', 'drop', 6);
  for (const prompt of ['산', '들']) await call('create', { ...PICTURE, prompt });
  standIn.aiCreate.isSlow = false;
  await vi.waitFor(() => expect(received()).toHaveLength(3));
  expect([await lostRequests(), await pending.list()]).toEqual([[], []]);
  const ids = standIn.requests('POST /api/ai-create').flatMap(({ json }) => json.requestId ?? []);
  expect([new Set(ids).size, addLibraryFiles.mock.calls.length]).toEqual([3, 3]);
});

test('a lost video is the same wish when the server now takes another model for its look', async () => {
  const { call, standIn, ledger } = await openPage();
  standIn.aiCreate.isSlow = true;
  const press = (model: string, prompt = '바다') => call('create', { ...VIDEO, model, prompt });
  standIn.fail('POST /api/ai-create', 'drop', 1);
  expect(await press('earlier-1')).toMatchObject({ reason: 'late' });
  const { jobId } = await press('quick-1');
  expect((await ledger.open()).map(({ id }) => id)).toEqual([jobId]);

  const listed = await press('quick-1', '산');
  expect((await press('natural-1', '산')).jobId).not.toBe(listed.jobId);

  // It never got there.
  standIn.fail('POST /api/ai-create', async ({ json }, answer) =>
    json.model === 'earlier-1' ? 400 : answer(),
  );
  standIn.fail('POST /api/ai-create', 'drop', 1);
  await press('earlier-1', '들');
  expect(await press('quick-1', '들')).toMatchObject({ ok: true });
});

test('only the user who has ordered something is told later with which words', async () => {
  const { call, session } = await openPage();
  await call('create', PICTURE);
  const orders = async () => {
    const { made } = (await call('features')) as unknown as AiFeaturesAnswer;
    return Object.values(made).map(({ order }) => order?.prompt);
  };
  expect(await orders()).toEqual(['바다']);
  session.token = 'jiyoung';
  expect(await orders()).toEqual([undefined]);
});

test('a lost order that the server then refuses to make is told, since the user waits for it', async () => {
  const { call, received, standIn, lostRequests } = await openPage();
  standIn.fail('POST /api/ai-create', 'drop', 1);
  standIn.fail('POST /api/ai-create', { status: 422, json: { error: 'blocked' } }, 1);
  expect(await call('create', PICTURE)).toMatchObject({ reason: 'late' });
  await vi.waitFor(() => expect(received()).toHaveLength(1));
  expect(received()[0]![1]).toMatchObject({ prompt: '바다', result: { ok: false, reason: 'blocked' } });
  expect(await lostRequests()).toEqual([]);
});

test('a lost order is not bought again if a press is faster', async () => {
  const { call, standIn, lostRequests, addLibraryFiles } = await openPage();
  const [first, second] = ['산', '들'].map((prompt) => ({ ...PICTURE, prompt }));
  let answered: unknown[] = [];
  standIn.fail('POST /api/ai-create', async ({ json: { prompt } }, answer) =>
    prompt === undefined || answered.includes(prompt) ? answer() : 'drop',
  );
  await Promise.all([call('create', first), call('create', second)]);
  const add = addLibraryFiles.getMockImplementation()!;
  addLibraryFiles.mockImplementationOnce(async (paths) => {
    answered = ['산', '들'];
    await call('create', second);
    return add(paths);
  });
  answered = ['산'];
  await vi.waitFor(async () => expect(await lostRequests()).toEqual([]));
  const ids = standIn.requests('POST /api/ai-create').flatMap(({ json }) => json.requestId ?? []);
  expect([new Set(ids).size, addLibraryFiles.mock.calls.length]).toEqual([2, 2]);
});
