import { expect, test, vi } from 'vitest';
import type { RegisterHandle } from '#bridge/contract.ts';
import { sessionWith } from '#editing/proposals/asking/ask.ts';
import { createOwnServer } from '#server/own-server.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { createJobBoard } from '#shell/stores/job-board.ts';
import { createLongformClient } from '../longform/longform-client.ts';
import { type RecommendServices, registerRecommendChannels } from './recommend-channels.ts';
import { createRecommendClient } from './recommend-client.ts';

const SENTENCE = { text: '안녕하세요', start: 0, end: 2 };
const BODY = {
  transcript: { sentences: [SENTENCE] },
  genre: 'talk',
  targetLength: '30s',
  language: 'ko',
  projectId: 'p1',
};
const CANDIDATE = {
  id: 'a',
  title: '',
  hook: '',
  reason: '',
  startSeconds: 0,
  endSeconds: 9,
  emphasisKeywords: [],
};
const range = (startSeconds: number, endSeconds: number) => ({ startSeconds, endSeconds });
const json = (body: unknown, status = 200) => Response.json(body, { status });

/** Without a reply the server never answers. */
function setUp(reply?: () => Response, { token = 'token' as string | null, features = [] as string[] } = {}) {
  const sent: Record<string, unknown>[] = [];
  const server = createOwnServer({
    baseUrl: 'https://server.test',
    getAccessToken: async () => token,
    async fetchImpl(url, { body, signal } = {}) {
      if (String(url).endsWith('/health')) return json({ features });
      sent.push(JSON.parse(String(body)));
      return (
        reply?.() ?? new Promise((_, stop) => signal!.addEventListener('abort', () => stop(signal!.reason)))
      );
    },
  });
  const handlers = new Map<string, (...args: never[]) => unknown>();
  const jobBoard = createJobBoard({ emit() {} });
  const late = {
    project: sampleProject,
    layWith: vi.fn<RecommendServices['ledger']['layWith']>(),
    put: vi.fn<RecommendServices['held']['put']>(async () => ({ ok: true })),
  };
  const told = { notifyIfAway: vi.fn(), noteUse: vi.fn() };
  registerRecommendChannels(
    { registerTrustedShortsHandle: ((name, handler) => void handlers.set(name, handler)) as RegisterHandle },
    {
      ...told,
      client: createRecommendClient(server),
      ledger: late,
      held: { put: late.put, peek: async () => [] },
      loadProject: async () => late.project,
      jobBoard,
      speed: { writeSpeed() {}, waitSinceTranscribe: () => undefined },
      autoDraftQuietFor: () => false,
    },
  );
  const call = (name: string) => (body?: object) => handlers.get(name)!({} as never, body as never);
  return {
    ...told,
    sent,
    late,
    server,
    jobBoard,
    ask: call('qx:shorts:recommend'),
    cancel: call('qx:shorts:recommend:cancel'),
  };
}

test('only known fields leave, within their limits, and a second press joins the first', async () => {
  const { ask, sent, jobBoard, noteUse, notifyIfAway } = setUp(() => json({ candidates: [CANDIDATE] }));
  const sentences = Array(5000).fill({ ...SENTENCE, speaker: 1 });
  const body = {
    ...BODY,
    transcript: { sentences },
    instructions: '가'.repeat(450),
    guide: 1,
    bundles: true,
    avoidRanges: [range(9, 3)],
    own: 1,
  };
  const answer = { ok: true, candidates: [CANDIDATE] };
  expect(await Promise.all([ask(body), ask(body)])).toEqual([answer, answer]);
  const { projectId: _, ...plain } = BODY;
  expect(sent).toEqual([
    {
      ...plain,
      transcript: { sentences: Array(4000).fill(SENTENCE) },
      instructions: '가'.repeat(300),
      bundles: true,
    },
  ]);
  expect(jobBoard.snapshot()).toMatchObject([{ state: 'done', phase: null }]);
  expect([noteUse.mock.calls.length, notifyIfAway.mock.calls]).toEqual([
    1,
    [['추천 클립 1개가 도착했습니다.']],
  ]);

  for (const wrong of [
    { genre: 'opera' },
    { language: '' },
    { transcript: { sentences: [{ ...SENTENCE, start: 3 }] } },
  ])
    expect(await ask({ ...BODY, ...wrong })).toEqual({ ok: false });
  expect(sent).toHaveLength(1);
});

test('scenes whose answer was lost come into their project, unless it has them', async () => {
  const { ask, jobBoard, late, server } = setUp(() => json({ candidates: [CANDIDATE] }));
  const call = vi.spyOn(server, 'call');
  const asked = { genre: 'talk', lengths: ['30s'], instructions: '바다', range: { from: 0, to: 9 } };
  await ask({ ...BODY, ask: asked });
  const { place } = call.mock.lastCall![0];
  const lay = () => late.layWith.mock.lastCall![1](place, { candidates: [CANDIDATE] }, 'order');
  expect(await lay()).toBe(true);
  expect(jobBoard.snapshot()).toContainEqual(expect.objectContaining({ state: 'done', phase: 'more' }));
  const session = sessionWith(late.project, late.put.mock.lastCall![0].value)!;
  expect(session).toMatchObject({ candidates: [{ endSeconds: 9 }], length: '30s', instructions: '바다' });
  late.project = { ...late.project, recommendations: session };
  expect(await lay()).toBe(false);

  // The user has asked for others since then, and is looking at those.
  const [scene] = session.candidates;
  const others = {
    ...session,
    id: 'others',
    orders: [],
    candidates: [{ ...scene!, id: 'other', endSeconds: 5 }],
  };
  late.project = { ...late.project, recommendations: others };
  expect(await lay()).toBe(true);
  const { candidates } = sessionWith(late.project, late.put.mock.lastCall![0].value)!;
  expect(candidates.map(({ endSeconds }) => endSeconds)).toEqual([5, 9]);
});

test('a cancel stops its own kind of call, also before the call has left', async () => {
  const { ask, cancel, sent, jobBoard } = setUp();
  const early = ask(BODY);
  cancel({ projectId: 'p1' });
  expect(await early).toEqual({ ok: false, reason: 'cancelled' });
  const [first, more] = [ask(BODY), ask({ ...BODY, avoidRanges: [range(0, 1)] })];
  await vi.waitUntil(() => sent.length === 2);
  cancel({ projectId: 'p1', more: true });
  expect(await more).toEqual({ ok: false, reason: 'cancelled' });
  expect(jobBoard.snapshot()).toMatchObject([{ state: 'running' }, { state: 'failed', phase: 'more' }]);
  cancel();
  expect(await first).toEqual({ ok: false, reason: 'cancelled' });
});

test.each<[object, number, string | undefined]>([
  [{ instructions: '가'.repeat(300) }, 400, undefined],
  [{ instructions: '가'.repeat(301) }, 400, 'too-long'],
  [{}, 502, undefined],
  [{ wishMust: true }, 502, 'empty'],
  [{}, 200, undefined],
])('refusal %# is told by its reason', async (extra, status, reason) => {
  const { ask, noteUse } = setUp(() => json({ error: 'empty' }, status), {
    features: ['recommend-instructions-500'],
  });
  expect(await ask({ ...BODY, ...extra })).toEqual({ ok: false, reason });
  expect(noteUse).not.toHaveBeenCalled();
});

test('an answer that was lost is told from a refusal, since the same request can still get it', async () => {
  const { ask } = setUp(() => {
    throw new Error('gone');
  });
  expect(await ask(BODY)).toEqual({ ok: false, reason: 'network' });
});

const PLAN_BODY = {
  sentences: [{ ...SENTENCE, speaker: 1 }],
  target: 'all',
  language: 'ko',
  mustInclude: '',
  projectId: 'p1',
};

test('a plan is asked for with the known fields, and never with wrong ones or without a token', async () => {
  const { server, sent } = setUp(() => json({ plan: { title: '가' } }));
  const { plan } = createLongformClient(server);
  const wrongs = [
    { sentences: Array(6001).fill(SENTENCE) },
    { sentences: [{ ...SENTENCE, end: 0 }] },
    { mustInclude: '가'.repeat(1001) },
  ];
  for (const wrong of wrongs)
    expect(await plan({ ...PLAN_BODY, ...wrong })).toEqual({ ok: false, reason: 'invalid' });
  expect(await plan(PLAN_BODY)).toEqual({ ok: true, plan: { title: '가' } });
  expect(sent).toEqual([{ sentences: [SENTENCE], target: 'all', language: 'ko' }]);

  const guest = setUp(undefined, { token: null });
  expect(await createLongformClient(guest.server).plan(PLAN_BODY)).toEqual({ ok: false, reason: 'auth' });
  expect(await guest.ask(BODY)).toEqual({ ok: false, reason: 'signed-out' });
});

test.each<[string, (() => Response) | undefined]>([
  ['auth', () => json({}, 401)],
  ['unavailable', () => json({}, 404)],
  ['unavailable', () => new Response('<html>')],
  ['unavailable', undefined],
  ['failed', () => json({}, 500)],
  ['failed', () => json({ plan: null })],
  ['failed', () => json({ plan: { title: 'x'.repeat(600_000) } })],
])('a plan fails as %s (%#)', async (reason, reply) => {
  const client = createLongformClient(setUp(reply).server, reply ? {} : { timeoutMs: 5 });
  expect(await client.plan(PLAN_BODY)).toEqual({ ok: false, reason });
});
