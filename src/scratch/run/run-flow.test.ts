import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { BakeAnswer, BakeInput } from '#shared/scratch/bake.ts';
import type { ScratchRun } from '#shared/scratch/run.ts';
import { testFolder } from '../../../test/fixtures/ai-client.ts';
import { bakeInputOf } from './bake-input.ts';
import { cardFor } from './materials/text-card.ts';
import { isServerStep } from './record/run-steps.ts';
import { type FlowOptions, runScratch } from './run-flow.ts';
import { progressBoardOf } from './run-views.ts';
import type { StepAnswer, StepCall, StepHandlers } from './step-handlers.ts';
import { bakeInto, runOf, type TestScene } from './testing/flows.ts';

const CREDIT = { text: 'Photo by A', url: 'a', sourceUrl: 'b' };
const WITH_STOCK = {
  stockOn: true,
  planId: '00000000-0000-4000-8000-000000000000',
  i2v: { model: 'quick-1' },
};
const no = (reason: string, more?: object): StepAnswer => ({ ok: false, reason, ...more });

/** Every fake handler succeeds, except for calls named "kind-scene" that have an entry in `answers`. */
function setUp(run: ScratchRun, answers: Record<string, StepAnswer | (() => Promise<StepAnswer>)> = {}) {
  const dir = testFolder();
  const calls: string[] = [];
  let saved = structuredClone(run);
  const handler =
    (kind: string) =>
    async ({ step }: StepCall): Promise<StepAnswer> => {
      const name = `${kind}-${step.scene}`;
      calls.push(name);
      if (isServerStep({ kind }))
        expect(saved.steps.find(({ key }) => key === step.key)).toMatchObject({
          status: 'sent',
          requestId: step.requestId,
        });
      const answer = answers[name];
      if (answer) return typeof answer === 'function' ? answer() : answer;
      if (kind === 'card') return { ok: true, card: cardFor(run.plan.scenes[step.scene]!) };
      return { ok: true, path: join(dir, `${name}.file`), credit: kind === 'stock' ? CREDIT : undefined };
    };
  const kinds = ['scratch', 'image', 'video', 'photo', 'stock', 'card', 'own-video'];
  const assets = {
    ...Object.fromEntries(kinds.map((kind) => [kind, handler(kind)])),
    startCheck: async () => ({ ok: false, why: 'scene' }),
  } as unknown as StepHandlers;
  const bake = vi.fn((input: BakeInput): Promise<BakeAnswer> => bakeInto(join(dir, 'reel.mp4'), input));
  const go = (more?: Partial<FlowOptions>) =>
    runScratch({
      run,
      dir,
      assets,
      bake,
      signal: new AbortController().signal,
      onStep() {},
      onProgress() {},
      async save() {
        saved = structuredClone(run);
      },
      ...more,
    });
  return {
    go,
    bake,
    calls,
    saved: () => saved,
    count: (name: string) => calls.filter((call) => call === name).length,
  };
}

test.each<[StepAnswer, number, string]>([
  [no('busy'), 1, 'paused busy'],
  [no('auth', { jobId: 'job' }), 1, 'paused auth'],
  [no('upstream'), 1, 'paused upstream'],
  [no('failed', { paidFetchFailed: true }), 3, 'paused fetch'],
  [no('upstream', { refunded: true }), 1, 'stock'],
  [no('upstream', { jobId: 'job' }), 1, 'stock'],
  [no('check', { why: 'text' }), 1, 'stock'],
])('a picture that answers %j is called %i times, and ends in %s', async (answer, calls, end) => {
  const { go, count, saved } = setUp(runOf([{ pick: 'image', query: 'cup' }], WITH_STOCK), {
    'image-0': answer,
  });
  const result = await go();
  expect([
    count('image-0'),
    result.ok ? `${saved().steps[1]!.fell?.kind}` : `${saved().status} ${result.reason}`,
  ]).toEqual([calls, end]);
  expect(saved().steps[1]!.status).toBe(result.ok ? 'failed' : 'sent');
  if (result.ok) expect(result).toMatchObject({ fellBack: 1, picks: ['stock'], credits: [CREDIT] });
});

test('a finished result gives way only when it can never arrive, not for a full disk or a bad network', async () => {
  const scenes: TestScene[] = [
    { pick: 'image', query: 'cup' },
    { pick: 'image', place: true, photo: '/a.jpg' },
  ];
  const answers = {
    'image-0': no('space', { paidFetchFailed: true }),
    'image-1': no('space', { paidFetchFailed: true }),
  };
  const { go, saved } = setUp(runOf(scenes, WITH_STOCK), answers);
  for (const [reason, pause] of Object.entries({ space: 'space', failed: 'fetch' })) {
    answers['image-0'] = answers['image-1'] = no(reason, { paidFetchFailed: true });
    for (let round = 0; round < 3; round += 1)
      expect(await go()).toMatchObject({ paused: true, reason: pause, fellBack: 0 });
  }
  answers['image-0'] = answers['image-1'] = no('unusable', { paidFetchFailed: true });
  expect(await go()).toMatchObject({ paused: true, reason: 'fetch' });
  expect(await go()).toMatchObject({ ok: true, picks: ['card', 'photo'] });
  expect(saved().steps.filter(({ reserved }) => reserved)).toHaveLength(2);
});

test("a full disk or an outage doesn't turn a photo into a card, and a step that can't be written down isn't sent", async () => {
  expect(await setUp(runOf(['photo']), { 'photo-0': no('space') }).go()).toMatchObject({
    reason: 'space',
    picks: ['photo'],
  });
  expect(await setUp(runOf(['stock']), { 'stock-0': no('unavailable') }).go()).toMatchObject({
    reason: 'unavailable',
    picks: ['stock'],
  });
  const { go, calls } = setUp(runOf(['image']));
  const save = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValue(new Error('ENOSPC: no space left'));
  expect([await go({ save }), calls]).toMatchObject([{ paused: true, reason: 'space' }, []]);
});

test('a stop lets both lanes end their step, starts no other, and gives up nothing', async () => {
  const stop = new AbortController();
  const stopped = () =>
    new Promise<StepAnswer>((end) => stop.signal.addEventListener('abort', () => end(no('canceled'))));
  const { go, calls, saved } = setUp(runOf(['image', 'own-video', 'stock'], { voiceOne: true }), {
    'scratch-0': { ok: true, parts: ['a', 'b', 'c'] },
    'image-0': stopped,
    'own-video-1': stopped,
  });
  const result = go({ signal: stop.signal });
  await vi.waitUntil(() => calls.length === 3, 90_000);
  stop.abort();
  expect(await result).toMatchObject({ paused: true, reason: 'cancelled' });
  expect([
    calls.length,
    ...saved()
      .steps.slice(1, 4)
      .map(({ status }) => status),
  ]).toEqual([3, 'sent', 'todo', 'todo']);
});

test('the result names the scenes without a voice, and those whose script has expired', async () => {
  const refused = no('blocked', { refunded: true });
  const { go, count } = setUp(runOf(['image', 'image', 'image'], { ...WITH_STOCK, look: 'clay' }), {
    'scratch-1': refused,
    'image-0': no('notfound'),
  });
  expect(await go()).toMatchObject({ ok: true, silent: [1], expired: 3, fellBack: 3 });
  expect(count('image-1')).toBe(0);
  const all = setUp(runOf(['card', { pick: 'card', planned: { text: '' } }, 'card'], { voiceOne: true }), {
    'scratch-0': refused,
  });
  expect(await all.go()).toMatchObject({ ok: true, silent: [0, 2] });
});

test.each<[string, object, Record<string, StepAnswer>, string]>([
  ['nostart', {}, { 'photo-0': no('invalid') }, 'card'],
  ['unfit', { check: true }, {}, 'photo'],
])('no video is paid for when its start is %s', async (reason, more, answers, shown) => {
  const { go, count, saved } = setUp(runOf(['i2v'], { ...WITH_STOCK, ...more }), answers);
  expect(await go()).toMatchObject({ ok: true, picks: [shown] });
  expect([count('video-0'), saved().steps[2]!.reason]).toEqual([0, reason]);
});

test('a material that the bake refuses becomes a card, and a reel that is there is not baked again', async () => {
  const run = runOf([
    { pick: 'image', imageFrom: 0 },
    { pick: 'image', imageFrom: 0, motion: 1 },
    { pick: 'image', preview: 'ahead.png' },
  ]);
  const { go, bake, calls } = setUp(run);
  bake.mockResolvedValueOnce({ ok: false, reason: 'material', scene: 2 });
  expect(await go()).toMatchObject({ paused: true, reason: 'material' });
  bake.mockResolvedValueOnce({ ok: false, reason: 'material', scene: 1 });
  expect(await go()).toMatchObject({ ok: true, fellBack: 2, picks: ['card', 'card', 'image'] });
  // Where no other scene's picture fits, the line itself is shown.
  const shown = [...bake.mock.lastCall![0].scenes].map(({ word, echoes, file }) => [word ?? file, echoes]);
  expect(shown).toEqual([
    ['커피 한 잔의 여유예요', true],
    ['창가에서 천천히 즐겨요', true],
    ['ahead.png', undefined],
  ]);
  expect(progressBoardOf(run, new Set(), 0.37)).toMatchObject({
    current: 'build',
    ratio: 0.37,
    rail: ['voice', 'scene', 'build'],
    cards: [{ state: 'failed', file: null }, { state: 'failed' }, { state: 'done', file: 'ahead.png' }],
  });
  const before = [calls.length, bake.mock.calls.length];
  expect([(await go()).ok, calls.length, bake.mock.calls.length]).toEqual([true, ...before]);
});

test('photos with the same name from two folders are two pictures', async () => {
  const shown = ['/card1/DSC_0001.JPG', '/card2/DSC_0001.JPG', '/card1/DSC_0001.JPG'].map((photo) => ({
    pick: 'photo' as const,
    photo,
    planned: { text: '', role: 'offer' as const },
  }));
  const run = runOf(shown);
  await setUp(run).go();
  const [first, second, again] = bakeInputOf(run).scenes.map(({ origin }) => origin);
  expect([first === second, first === again]).toEqual([false, true]);
});

test('the bake is told of prices, clips and voices, and a swap changes only its own scene', async () => {
  const role = 'offer';
  const run = runOf(
    [
      {
        pick: 'photo',
        photo: '/shop/a.jpg',
        photoKind: 'detail',
        planned: { text: '라떼가 고소해요', role, card: { kind: 'after', label: '라떼' } },
      },
      { pick: 'card', planned: { text: '라떼 1만 9,900원', role } },
      { pick: 'stock', planned: { image: '라떼 한 잔', text: '', card: { kind: 'before', label: '물' } } },
      { pick: 'own-video', clip: { path: '/v.mp4', start: 12.5, end: 18.25, focus: 0.3 } },
    ],
    { voiceOne: true, fit: 45 },
  );
  await setUp(run, { 'scratch-0': { ok: true, parts: ['a.wav', 'b.wav', 'c.wav'], tempo: 1.2 } }).go();
  const first = bakeInputOf(run);
  expect(first).toMatchObject({ fit: 45, voiceTempo: 1.2 });
  expect(first.scenes).toEqual([
    {
      pick: 'photo',
      file: 'photo-0.file',
      carded: true,
      photoKind: 'detail',
      role,
      origin: expect.any(String),
      voice: 'a.wav',
    },
    {
      pick: 'card',
      color: '#14213d',
      word: '라떼: 1만 9,900원',
      role,
      priced: true,
      menuFrom: 0,
      voice: 'b.wav',
    },
    { pick: 'stock', file: 'stock-2.file', voice: null },
    {
      pick: 'own-video',
      file: 'own-video-3.file',
      clip: { start: 0, end: 5.75 },
      focus: 0.3,
      voice: 'c.wav',
    },
  ]);
  const swapped = { pick: 'image', file: 'new.png', carded: true, motion: 2, role, voice: 'a.wav' };
  expect(bakeInputOf(run, { 0: { image: 'new.png', motion: 2 } })).toEqual({
    ...first,
    scenes: [swapped, ...first.scenes.slice(1)],
  });
});
