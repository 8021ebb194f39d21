import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAiPendingStore } from '#ai/made/pending-store.ts';
import { channelRig } from '#exports/testing/channel-rig.ts';
import { fixFlavor } from '#shared/edition.ts';
import type { BakeInput } from '#shared/scratch/bake.ts';
import type { ScratchRun } from '#shared/scratch/run.ts';
import type { SwapResult, SwapState } from '#shared/scratch/swap.ts';
import { clientAgainstStandIn } from '../../../test/fixtures/ai-client.ts';
import { scenePicture } from '../../../test/fixtures/stand-in/scratch-media.ts';
import { createPickedPaths } from '../intake/picked-paths.ts';
import { writeWhole } from '../run/materials/place.ts';
import { cardFor } from '../run/materials/text-card.ts';
import { newRun } from '../run/record/new-run.ts';
import { loadRun, saveRun } from '../run/record/run-file.ts';
import { resultOf } from '../run/run-views.ts';
import { withRunLock } from '../run/swap/swap-record.ts';
import { bakeInto, bodyOf, runOf } from '../run/testing/flows.ts';
import { narrowRun } from './narrow-run.ts';
import type { SeedAnswer, SwapProgress } from './requests.ts';
import type { FlowServices } from './services.ts';
import { registerSwapChannels } from './swap-channels.ts';
import { createSwaps } from './swaps.ts';

const PROJECT = { projectId: 'project' };
const VIDEO = { way: 'video', i2v: { model: 'still-1' } };
const CREDIT = {
  text: 'Photo by Kim on Pexels',
  url: 'https://www.pexels.com/@kim',
  sourceUrl: 'https://www.pexels.com/photo/1',
};
const reelOf = (secondEnd = 4) => ({
  scenes: [2, secondEnd, 6, 8].map((end, at) => ({ start: at * 2, end, voiceAt: at * 2 })),
  duration: 8,
});

/** A finished flow with two pictures, a stock photo and a card. */
async function setUp(more: Partial<ScratchRun> = {}) {
  const against = await clientAgainstStandIn();
  const { dir: root, frame, ask: askAny, pushed } = channelRig();
  const dir = join(root, 'flow');
  const run = runOf(['image', 'image', 'stock', 'card'], more);
  for (const step of run.steps) {
    step.status = 'done';
    if (step.kind !== 'image' && step.kind !== 'stock') continue;
    Object.assign(step, { file: `${step.key}.png`, credit: step.kind === 'stock' ? CREDIT : undefined });
    await writeWhole(join(dir, step.file!), await scenePicture(20 + step.scene!));
  }
  const build = {
    ...(await bakeInto(join(root, 'first.mp4'), { flow: 'flow', scenes: [] })),
    reel: reelOf(),
    bgmId: 'calm.ogg',
  };
  await saveRun(dir, { ...run, ...PROJECT, status: 'done', build, ...more });

  const bake = vi.fn<FlowServices['bake']>(async (input, options) => ({
    ...(await bakeInto(join(root, `${options!.stem}.mp4`), input)),
    reel: reelOf(),
  }));
  const who = { user: 'user' };
  const services = {
    client: against.client,
    account: () => against.session.token && who.user,
    patience: { firstMs: 1, longestMs: 20, attempts: 2000 },
    ledger: against.ledger,
    pending: createAiPendingStore(join(root, 'ai-jobs.json')),
    intake: createPickedPaths(),
    bake,
    root,
    videoFileOf: async (path: string) => ({ path, playbackUrl: 'fresh' }),
    noteSourceHandedOut() {},
    push: (_channel: string, progress: unknown) => pushed.push(progress),
    log() {},
  } as unknown as FlowServices;
  registerSwapChannels(frame.registerTrustedShortsHandle, services, createSwaps(services));
  const ask = (name: string, payload?: object) => askAny(`scratch:${name}`, { ...PROJECT, ...payload });
  const { scratch } = against.standIn;
  const swap = (payload: object) =>
    ask('swap', { scene: 0, base: 'print', ...payload }) as Promise<unknown> as Promise<SwapResult>;
  return {
    ...against,
    scratch,
    who,
    services,
    bake,
    root,
    dir,
    pushed,
    ask,
    swap,
    /** Asks for a new picture, stops while the server can't be reached, and signs out. Returns what signs in again. */
    async giveUp(when: 'before' | 'after', payload?: object) {
      pushed.length = 0;
      const goOn = scratch.cut('image', when, Number.POSITIVE_INFINITY);
      const answer = swap({ way: 'new', ...payload });
      await vi.waitUntil(() => pushed.some((told) => (told as SwapProgress).waiting), 90_000);
      await ask('swap-stop');
      const { token } = against.session;
      against.session.token = null;
      goOn();
      await answer;
      return () => {
        against.session.token = token;
      };
    },
    scenes: () => ask('scenes') as Promise<unknown> as Promise<SwapState>,
    jobs: () => scratch.ledger.map(({ option }) => option).join(' '),
    change: (edit: (stored: ScratchRun) => unknown) =>
      withRunLock({ dir, run }, (stored) => {
        edit(stored);
        return saveRun(dir, stored);
      }),
  };
}

test('another picture is baked in beside the earlier swaps without a server, and is parked until the page has it', async () => {
  const spareFiles = [{ file: 'spare-0.jpg', kind: 'lifestyle' as const, origin: 'a.jpg' }];
  const { swap, scenes, ask, bake, pushed, standIn } = await setUp({ spareFiles });
  await standIn.close();
  const swaps = { 2: { image: 'image-1.png', motion: 1 }, 3: { image: 'run.json', motion: 0 } };
  for (const file of ['image-0.png', 'stock-2.png', '../flow/image-1.png'])
    expect(await swap({ way: 'other', file })).toEqual({ ok: false, reason: 'invalid' });
  expect(await swap({ way: 'new' })).toEqual({ ok: false, reason: 'off' });
  pushed.length = 0;

  const { key, build } = await swap({ way: 'other', file: 'image-1.png', swaps });
  const baked: BakeInput = JSON.parse(readFileSync(build.file.path, 'utf8'));
  expect(baked.scenes.map(({ file, motion }) => [file, motion])).toEqual([
    ['image-1.png', 2],
    ['image-1.png', undefined],
    ['image-1.png', 1],
    [undefined, undefined],
  ]);
  expect([baked.spares, bake.mock.calls[0]![1]!.bgmId]).toEqual([spareFiles, 'calm.ogg']);
  expect(pushed).toMatchObject([{ phase: 'bake', percent: 0 }, { phase: 'end' }]);
  expect(await scenes()).toMatchObject({
    redraw: false,
    images: [{ thumb: expect.stringMatching(/^\/9j/) }, { file: 'image-1.png' }],
    landing: { key, base: 'print', build: { file: { playbackUrl: 'fresh' } } },
  });

  const landed = (named: string) => ask('swap-landed', { key: named, applied: true });
  expect([await landed('land-0'), await landed(key), await landed(key)]).toEqual([
    { ok: false },
    { ok: true },
    { ok: false },
  ]);
  expect((await scenes()).landing).toBeUndefined();
  expect(await ask('scenes', { projectId: 'other' })).toEqual({ ok: false, reason: 'notfound' });
});

test.each([
  ['picture', 'image', { way: 'new' }, { way: 'new' }, 'image check'],
  ['video', 'video', VIDEO, { ...VIDEO, i2v: { model: 'still-2' } }, 'check video'],
])(
  'a new %s is bought once, whatever comes between the press and the project',
  async (_, option, way, later, bought) => {
    const { swap, scenes, ask, scratch, client, session, jobs, bake, dir } = await setUp({ check: true });
    const unplaced: string[] = [];
    scratch.onAck = ({ jobId }) =>
      readdirSync(dir).some((name) => name.includes(jobId)) || unplaced.push(jobId);

    const goOn = scratch.cut(option, 'after', Number.POSITIVE_INFINITY);
    const stopped = swap({ ...way, ask: '밤\t풍경\n으로' });
    await vi.waitUntil(() => (scratch.ledger.at(-1)?.sends ?? 0) > 9, 90_000);
    const release = scratch.hold(option);
    goOn();
    expect(scratch.ledger.at(-1)!.request.note).toBe('밤 풍경 으로');
    expect(await scenes()).toMatchObject({ busy: true, busyScene: 0 });
    expect([await swap(way), await ask('swap-stop'), await stopped]).toEqual([
      { ok: false, reason: 'busy' },
      { ok: true, stopped: 1 },
      { ok: false, reason: 'cancelled', held: true },
    ]);
    const { token } = session;
    session.token = null;
    release();
    expect(await swap(later)).toEqual({ ok: false, reason: 'auth', held: true });
    session.token = token;

    const fetchResult = vi.spyOn(client, 'fetchResult').mockResolvedValue({ ok: false, reason: 'failed' });
    expect(await swap(way)).toEqual({ ok: false, reason: 'fetch', held: true });
    fetchResult.mockRestore();

    bake.mockResolvedValueOnce({ ok: false, reason: 'material', scene: 2 });
    expect(await swap(later)).toEqual({ ok: false, reason: 'material' });
    const refused = await swap(way);
    await ask('swap-landed', { key: refused.key, applied: false });
    const vanished = await swap(way);
    rmSync(vanished.build.file.path);
    expect((await scenes()).landing).toBeUndefined();

    const { key, image } = await swap(later);
    expect([image, jobs(), unplaced]).toEqual([refused.image, bought, []]);
    await ask('swap-landed', { key, applied: true });
    const { image: another } = await swap({ ...way, swaps: { 0: { image, motion: 0 } } });
    expect([another, image]).toEqual([expect.any(String), expect.not.stringMatching(another)]);
  },
);

test('a card says what its corrected line says, also when another scene is changed later', async () => {
  const line = '수요일 저녁 7시 반에 1층에서 모여요.';
  const plan = (run: ScratchRun) => {
    run.plan.title = '저녁 7시 반';
    Object.assign(run.plan.scenes[3]!, { text: line });
    run.steps.find(({ scene, kind }) => scene === 3 && kind === 'card')!.card = cardFor({ text: line });
  };
  const { ask, bake, change, swap } = await setUp();
  await change(plan);
  const cards = (lines: string[], said: string[] = []) => ask('cards', { lines, said, swaps: {} });
  const wordIn = (call: number) => bake.mock.calls[call]![0].scenes[3]!.word;

  const now = ['', '', '', '수요일 저녁 8시에 1층에서 모여요.'];
  expect(await cards(['', '', '', line])).toEqual({ ok: false, reason: 'same' });
  expect(await cards(['', '', '', '1층에서 모여요'])).toEqual({ ok: false, reason: 'same' });
  expect(await cards(now)).toMatchObject({ ok: true, build: { fingerprint: 'print' } });
  expect(wordIn(0)).toContain('저녁 8시');
  expect(await cards(now, now)).toEqual({ ok: false, reason: 'same' });
  await swap({ way: 'other', file: 'image-1.png', said: now });
  expect([bake.mock.calls.length, wordIn(1)]).toEqual([2, wordIn(0)]);

  // The film shows another scene's picture there.
  await change((run) => Object.assign(run.build!, { kinds: ['image', 'image', 'stock', 'image'] }));
  expect(await cards(now)).toEqual({ ok: false, reason: 'same' });
  const { sceneFacts } = await swap({ way: 'other', file: 'image-1.png' });
  expect(sceneFacts[3]!.got).toBe('image');
});

test('a stopped picture arrives by itself for its own user, and is put in at his next press', async () => {
  const { swap, ask, scenes, scratch, who, jobs } = await setUp();
  const release = scratch.hold('image');
  const stopped = swap({ way: 'new', ask: '밤 풍경으로' });
  await vi.waitUntil(() => jobs() === 'image', 90_000);
  who.user = 'other';
  await ask('swap-stop');
  expect(await stopped).toEqual({ ok: false, reason: 'cancelled', held: true });
  release();
  const { key, image } = await swap({ way: 'new' });
  await ask('swap-landed', { key, applied: true });
  expect((await scenes()).scenes[0]!.pending).toBeUndefined();

  who.user = 'user';
  await vi.waitUntil(async () => (await scenes()).scenes[0]!.pending === 'sure', 90_000);
  const fetched = await swap({ way: 'new', ask: '더 가까이에서' });
  expect(fetched).toMatchObject({ ok: true, isEarlier: true });
  expect([fetched.image === image, jobs()]).toEqual([false, 'image image']);

  // It can also be chosen among the pictures that are there, and isn't awaited any more then.
  await ask('swap-landed', { key: fetched.key, applied: false });
  const chosen = await swap({ way: 'other', file: fetched.image });
  await ask('swap-landed', { key: chosen.key, applied: true });
  expect((await scenes()).scenes[0]!.pending).toBeUndefined();
});

test('an id is given up when the server has closed it, when its picture is no good, or after a day', async () => {
  const { swap, giveUp, scenes, scratch, session, bake, change, dir } = await setUp({ check: true });
  const draw = () => swap({ way: 'new' });
  const { token } = session;
  session.token = null;
  expect(await draw()).toEqual({ ok: false, reason: 'auth' });
  session.token = token;

  scratch.refuses = () => true;
  expect(await draw()).toEqual({ ok: false, reason: 'upstream' });
  scratch.refuses = () => false;

  // The reason is checked on a repeated request too, because the same id would always return the same refused picture.
  const { check } = scratch;
  scratch.check = () => ({ text: true, extra: [] });
  scratch.cut('image', 'before');
  expect(await draw()).toEqual({ ok: false, reason: 'check' });
  scratch.check = check;

  bake.mockResolvedValueOnce({ ok: false, reason: 'material', scene: 0 });
  expect(await draw()).toEqual({ ok: false, reason: 'material' });
  expect((await scenes()).images).toHaveLength(2);

  const signIn = await giveUp('before');
  expect((await scenes()).scenes[0]).toMatchObject({ pending: 'unsure', lost: undefined });
  await change(({ redraws }) => Object.assign(redraws!.at(-1)!, { sentAt: Date.now() - 25 * 3600_000 }));
  expect((await scenes()).scenes[0]).toMatchObject({ pending: undefined, lost: true });
  signIn();
  expect(await draw()).toMatchObject({ ok: true });
  const { redraws } = (await loadRun(dir))!;
  expect(redraws!.map(({ status }) => status).join(' ')).toBe('failed failed failed done lost done');
});

test('an old or a full script gets no new picture, but finishes the one that was asked for', async () => {
  const { swap, giveUp, scratch, change, jobs } = await setUp({
    planId: crypto.randomUUID(),
    look: 'cartoon',
  });
  const signIn = await giveUp('after', { scene: 1 });
  expect(scratch.ledger[0]!.request.refImage).toMatch(/^https:/);
  await change(({ redraws }) =>
    redraws!.push(...Array.from({ length: 9 }, () => ({ ...redraws![0]!, status: 'lost' as const }))),
  );
  signIn();
  expect(await swap({ way: 'new' })).toEqual({ ok: false, reason: 'full' });
  await change((run) => Object.assign(run, { at: Date.now() - 8 * 24 * 3600_000 }));
  expect(await swap({ way: 'new' })).toEqual({ ok: false, reason: 'expired' });
  expect([await swap({ way: 'new', scene: 1 }), jobs()]).toMatchObject([{ ok: true }, 'image']);
});

test('a video needs a picture that fits, and its scene can still get any picture or video that is there', async () => {
  const { swap, scratch, jobs } = await setUp({ check: true });
  expect(await swap({ way: 'video' })).toEqual({ ok: false, reason: 'off' });
  expect(await swap({ ...VIDEO, scene: 3 })).toEqual({ ok: false, reason: 'nostart' });
  const { image } = await swap(VIDEO);
  expect(await swap({ way: 'new', swaps: { 0: { image } } })).toEqual({ ok: false, reason: 'invalid' });
  scratch.check = () => ({ text: false, extra: [], fits: false });
  expect(await swap({ ...VIDEO, scene: 1 })).toEqual({ ok: false, reason: 'unfit', why: 'scene' });
  expect(await swap({ ...VIDEO, swaps: { 0: { image } } })).toMatchObject({ ok: true, image });

  const other = (file: string, shown: string, scene = 0) =>
    swap({ way: 'other', scene, file, swaps: { 0: { image: shown } } });
  expect(await other(image, 'image-1.png')).toMatchObject({ ok: true, image, motion: 0 });
  expect(await other('image-0.png', image)).toMatchObject({ ok: true, image: 'image-0.png' });
  expect(await other(image, 'image-1.png', 1)).toEqual({ ok: false, reason: 'invalid' });
  // The stock photo is shown as at first, also when another scene is changed later.
  const back = await swap({
    way: 'other',
    scene: 2,
    file: 'stock-2.png',
    swaps: { 2: { image: 'image-1.png' } },
  });
  const later = await swap({ way: 'other', file: 'image-1.png', swaps: { 2: { image: 'stock-2.png' } } });
  expect([back, later].map(({ sceneFacts }) => sceneFacts[2]!.got)).toEqual(['stock', 'stock']);
  expect(jobs()).toBe('check video check');
});

test('a video that was undone comes back without an order, and another one starts from the same picture', async () => {
  const { swap, ask, jobs, dir } = await setUp();
  const put = async (payload: object) => {
    const { key, image } = await swap({ ...VIDEO, ...payload });
    await ask('swap-landed', { key, applied: true });
    return image;
  };
  const picture = { 0: { image: 'image-1.png', motion: 1 } };
  const first = await put({ swaps: picture, ask: '천천히' });
  const showsFirst = { 0: { image: first, motion: 0 } };
  expect([await put({ swaps: picture }), jobs()]).toEqual([first, 'video']);

  const second = await put({ swaps: showsFirst });
  expect([await put({ swaps: showsFirst }), await put({ swaps: picture }), jobs()]).toEqual([
    second,
    second,
    'video video',
  ]);
  const { revideos } = (await loadRun(dir))!;
  expect(revideos!.map(({ start }) => start)).toEqual(['image-1.png', 'image-1.png']);

  await put({ swaps: picture, ask: '빠르게' });
  expect(jobs()).toBe('video video video');
});

test('the film’s own video comes back without an order, and so does the photo from which it was made', async () => {
  const { swap, change, jobs } = await setUp();
  await change((run) => {
    run.i2v = VIDEO.i2v;
    run.steps.find(({ key }) => key === 'image-0')!.kind = 'photo';
    run.steps.push({
      key: 'video-0',
      kind: 'video',
      from: 'image',
      scene: 0,
      requestId: randomUUID(),
      status: 'done',
      file: 'own.mp4',
    });
  });
  const { image, motion, sceneFacts } = await swap({ way: 'other', file: 'image-0.png' });
  expect([image, sceneFacts[0]!.got]).toEqual(['image-0.png', 'photo']);
  const again = await swap({ ...VIDEO, swaps: { 0: { image, motion } } });
  expect([again.image, jobs()]).toEqual(['own.mp4', '']);
  await swap({ ...VIDEO, swaps: { 0: { image: again.image, motion: 0 } } });
  expect(jobs()).toBe('video');
});

test('another version of a film can choose the pictures that it has taken over', async () => {
  const { swap, scenes, change } = await setUp();
  await change((run) => {
    run.steps = run.steps.filter(({ kind }) => kind !== 'image');
    for (const at of [0, 1]) run.scenes[at]!.preview = `image-${at}.png`;
  });
  const { image, motion } = await swap({ way: 'new' });
  expect((await scenes()).images.map(({ file }) => file)).toEqual(['image-0.png', 'image-1.png', image]);
  const other = { way: 'other', file: 'image-1.png', swaps: { 0: { image, motion } } };
  expect(await swap(other)).toMatchObject({ image: 'image-1.png' });
});

test('the film of a corrected script can still show the video that its scene had before', async () => {
  const { change, scenes, swap, jobs, dir } = await setUp();
  await change((run) => {
    for (const [id, scene] of run.plan.scenes.entries()) scene.id = id;
    const before = structuredClone(run);
    const video = { key: 'video-1', kind: 'video', scene: 1, status: 'done', file: 'sea.mp4' } as const;
    before.steps.push({ ...video, requestId: randomUUID() });
    run.earlier = [before];
  });
  writeFileSync(join(dir, 'sea.mp4'), 'film');
  const { videos } = (await scenes()).scenes[1]!;
  expect(videos).toEqual([{ start: null, file: 'sea.mp4', used: true }]);
  expect(await swap({ scene: 1, way: 'other', file: 'sea.mp4' })).toMatchObject({ ok: true });
  expect(jobs()).toBe('');
});

test('a reel with other times is thrown away, and a notice that came during that swap is not', async () => {
  const { swap, scenes, ask, bake, root, dir } = await setUp();
  const { key } = await swap({ way: 'new' });
  const late = join(root, 'late.mp4');
  bake.mockImplementationOnce(async (input) => {
    expect(await ask('swap-landed', { key, applied: true })).toEqual({ ok: true, queued: true });
    expect((await scenes()).landing).toBeUndefined();
    return { ...(await bakeInto(late, input)), reel: reelOf(4.003) };
  });
  expect(await swap({ way: 'other', file: 'image-1.png' })).toEqual({ ok: false, reason: 'changed' });
  const { landing, redraws } = (await loadRun(dir))!;
  expect([existsSync(late), landing, redraws![0]!.used]).toEqual([false, undefined, true]);
});

test('a new take gets the swapped pictures, and a stock photo with its credit', async () => {
  const { ask, root, dir, services } = await setUp();
  const seed = (scenes: unknown[]) =>
    ask('seed', { flow: 'take', scenes, swaps: { 0: { image: 'image-1.png' } } });
  expect(await seed([15])).toEqual({ ok: false, reason: 'invalid' });
  expect((await seed([0, 2, 2, 3, 7, -1, '1'])).scenes).toEqual({
    0: { kind: 'image', file: 'seed-take-0.png' },
    2: { kind: 'image', file: 'seed-take-2.png', credit: CREDIT },
    3: { kind: 'card' },
    7: null,
  });
  const take = join(root, 'take');
  expect(readFileSync(join(take, 'seed-take-0.png')).equals(readFileSync(join(dir, 'image-1.png')))).toBe(
    true,
  );

  const scenes = ['seed-take-0.png', 'seed-take-2.png'].map((preview) => ({
    pick: 'image' as const,
    preview,
    credit: { ...CREDIT, text: 'made up' },
  }));
  const run = newRun(await narrowRun(bodyOf(scenes), take, services.intake))!;
  expect(resultOf(run).credits).toEqual([CREDIT]);

  // One whose record is damaged can only be begun again.
  writeFileSync(join(take, 'run.json'), '{}');
  expect(await seed([0])).toMatchObject({ ok: true });
  await saveRun(take, run);
  expect(await seed([0])).toEqual({ ok: false, reason: 'busy' });
});

test('a new take shows the user’s photo and video as the flow has kept them, since he has moved his own', async () => {
  const { ask, change, dir, services } = await setUp();
  const [kept, spare] = ['kept.png', 'spare.png'].map((name) => join(dir, 'own', name));
  for (const path of [kept!, spare!]) await writeWhole(path, await scenePicture(1));
  const own = {
    0: ['photo', 'photo-0.png'],
    1: ['photo', 'photo-1.png'],
    2: ['own-video', 'own-2.mp4'],
  } as const;
  for (const [, file] of Object.values(own)) await writeWhole(join(dir, file), 'x');
  await change((run) => {
    for (const step of run.steps) {
      const [kind, file] = own[step.scene as 0] ?? [];
      if (kind && step.kind !== 'scratch') Object.assign(step, { kind, file });
    }
    run.scenes[0]!.photo = kept!;
    run.scenes[1]!.photo = '/moved.png';
    run.scenes[2]!.clip = { path: '/moved.mp4', start: 4, end: 6, focus: 0.3 };
    run.spares = [{ photo: spare!, kind: 'product' }];
  });
  const { scenes, spares } = (await ask('seed', {
    flow: 'take',
    scenes: [0, 1, 2],
  })) as unknown as SeedAnswer & {
    ok: true;
  };
  expect(scenes).toEqual({
    0: { kind: 'photo', photo: kept },
    1: { kind: 'photo', photo: join(dir, 'photo-1.png') },
    2: { kind: 'own-video', clip: { path: join(dir, 'own-2.mp4'), start: 0, end: 2, focus: 0.3 } },
  });
  const named = [0, 1, 2].map((at) => ({ pick: own[at as 0][0], ...scenes[at]! }));
  const taken = await narrowRun(bodyOf(named, { spares }), join(dir, '..', 'take'), services.intake);
  expect(taken).toMatchObject({
    scenes: named.map(({ photo, clip }) => ({ photo: photo ?? null, clip: clip ?? null })),
    spares,
  });
});

test('the church edition makes no video and no other take', async () => {
  const { ask, swap, scratch } = await setUp();
  fixFlavor('church');
  onTestFinished(() => fixFlavor('pomka'));
  expect([await swap(VIDEO), await ask('seed')]).toMatchObject([{ reason: 'invalid' }, { reason: 'off' }]);
  expect(await swap({ way: 'new', ask: '밤으로' })).toMatchObject({ ok: true });
  expect(scratch.ledger[0]!.request.note).toBe('밤으로');
});
