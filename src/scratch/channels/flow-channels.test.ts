import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAiPendingStore } from '#ai/made/pending-store.ts';
import { feelRunRequest } from '#editing/scratch/run/feels.ts';
import { PHRASES } from '#editing/scratch/run/prompt-phrases.ts';
import { channelRig } from '#exports/testing/channel-rig.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { fixFlavor } from '#shared/edition.ts';
import type { BakeInput, ScratchBuild } from '#shared/scratch/bake.ts';
import type { RunProgress } from '#shared/scratch/run.ts';
import { createJobBoard } from '#shell/stores/job-board.ts';
import { clientAgainstStandIn } from '../../../test/fixtures/ai-client.ts';
import { scenePicture } from '../../../test/fixtures/stand-in/scratch-media.ts';
import { createPickedPaths } from '../intake/picked-paths.ts';
import { loadRun, saveRun } from '../run/record/run-file.ts';
import { bakeInto, bodyOf, runOf } from '../run/testing/flows.ts';
import { registerFlowChannels } from './flow-channels.ts';
import { createFlowRuns } from './flow-runs.ts';
import { createKeptPage } from './kept-page.ts';
import { seedFlow } from './seed.ts';
import type { FlowServices } from './services.ts';
import { createSwaps } from './swaps.ts';

const FLOW = { flow: 'flow' };

async function setUp() {
  const patience = { firstMs: 1, longestMs: 20, attempts: 2000 };
  const against = await clientAgainstStandIn({ patience });
  const { dir: root, frame, ask: askAny } = channelRig();
  const reel = join(root, 'reel.mp4');
  const pushes: RunProgress[] = [];
  const picked = createPickedPaths();
  const services: FlowServices = {
    client: against.client,
    ledger: against.ledger,
    account: () => against.session.token,
    patience,
    stock: null,
    pending: createAiPendingStore(join(root, 'ai-jobs.json')),
    ffmpeg: (args) => runProcess('ffmpeg', args),
    intake: {
      ...picked,
      acceptStoredClips: vi.fn(),
      scratchCutClip: async () => ({ ok: false, reason: 'invalid' }),
    },
    bake: (input) => bakeInto(reel, input),
    root,
    board: createJobBoard({ emit() {} }),
    push: (_channel, value) => pushes.push(value as RunProgress),
    frameOf: () => scenePicture(1),
    videoFileOf: vi.fn(),
    noteSourceHandedOut() {},
    log() {},
  };
  const runs = createFlowRuns(services);
  const keptPage = createKeptPage(root, picked);
  const swaps = createSwaps(services);
  registerFlowChannels(frame.registerTrustedShortsHandle, services, { runs, keptPage, swaps });
  const { scratch } = against.standIn;
  return {
    ...against,
    ...picked,
    services,
    runs,
    scratch,
    pushes,
    root,
    dir: join(root, 'flow'),
    ask: (name: string, payload?: unknown) => askAny(`scratch:${name}`, payload),
    baked: (): BakeInput => JSON.parse(readFileSync(reel, 'utf8')),
    jobs: () =>
      scratch.ledger
        .map(({ option }) => option)
        .sort()
        .join(' '),
  };
}

test('cut calls, a stop and a sign-out cost no second job, and the flow ends with its project', async () => {
  const { ask, scratch, session, jobs, baked, dir, pushes } = await setUp();
  const body = bodyOf(['image', 'image', 'video'], { look: 'cartoon', voiceOne: true, check: true });
  const unplaced: string[] = [];
  scratch.onAck = ({ option, jobId }) => {
    if (
      !readdirSync(dir).some((name) =>
        name.startsWith(option === 'voice-all' ? 'voice-all.json' : `${option}-${jobId}.`),
      )
    )
      unplaced.push(option);
  };

  const release = scratch.hold('image');
  const [stopped, other] = [ask('run', body), ask('run', body)];
  await vi.waitUntil(() => jobs().includes('image'), 90_000);
  expect(await ask('runs')).toMatchObject({ runs: [{ flow: 'flow', done: 1, running: true }] });
  expect([await ask('stop', FLOW), await stopped]).toMatchObject([
    { stopped: 1 },
    { paused: true, reason: 'cancelled' },
  ]);
  expect(await other).toBe(await stopped);
  release();

  const { token } = session;
  session.token = null;
  expect(await ask('resume', FLOW)).toMatchObject({ paused: true, reason: 'auth' });
  session.token = 'somebody else';
  expect(await ask('resume', FLOW)).toMatchObject({ paused: true, reason: 'account' });
  session.token = token;
  // The stored record is used, whatever the new request contains.
  expect(await ask('run', bodyOf(['card']))).toMatchObject({
    ok: true,
    fellBack: 0,
    picks: ['image', 'image', 'video'],
  });
  expect([jobs(), unplaced]).toEqual(['check check image image video voice-all', []]);
  expect(baked().scenes.map(({ voice }) => voice)).toEqual([0, 1, 2].map((line) => `voice-part-${line}.wav`));
  const [first, second] = scratch.ledger
    .filter(({ option }) => option === 'image')
    .map(({ request }) => request);
  expect([first!.refImage, second]).toMatchObject([
    undefined,
    { refImage: expect.any(String), prompt: 'picture 1 Same props as in the first picture.' },
  ]);
  const shown = { state: 'done', image: expect.stringMatching(/^data:image\/jpeg;base64,./) };
  await expect.poll(() => pushes.at(-1)).toMatchObject({ done: 5, board: { cards: [shown, shown, shown] } });

  expect(await ask('made', { ...FLOW, projectId: 'other' })).toEqual({ ok: false });
  expect([await ask('made', { ...FLOW, projectId: 'project' }), await ask('runs')]).toEqual([
    { ok: true },
    { ok: true, runs: [] },
  ]);
  const { build } = (await ask('resume', FLOW)) as unknown as { build: ScratchBuild };
  expect(await ask('resume', FLOW)).toMatchObject({ ok: true, done: true, projectId: 'project' });
  // The film was deleted with its project, and nothing of it is ordered again.
  rmSync(build.file.path);
  expect(await ask('resume', FLOW)).toMatchObject({ ok: true, done: 5, projectId: undefined, build });
  expect([existsSync(build.file.path), jobs()]).toEqual([true, 'check check image image video voice-all']);
});

test('who corrects the script of a stopped or finished film pays only for what he has changed', async () => {
  const { ask, scratch, baked, jobs, dir, root } = await setUp();
  const script = (flow: string, lines: string[], more = {}) =>
    bodyOf(
      lines.map((text) => ({ pick: 'image' as const, prompt: text, planned: { text } })),
      { voiceOne: true, flow, ...more },
    );
  const read = () =>
    scratch.ledger.flatMap(({ request }) => (request.voiceLines ? [request.voiceLines] : []));
  const [old, price] = ['월요일에 39,000원이에요.', '월요일에 36,000원이에요.'];
  const release = scratch.hold('image');
  const stopped = ask('run', script('flow', [old, '고양이가 와요.', '또 와요.']));
  await vi.waitUntil(() => jobs() === 'image image voice-all', 90_000);
  await ask('stop', FLOW);
  await stopped;
  release();
  const corrected = script('flow', [price, '강아지가 와요.', '또 와요.'], { corrected: true });
  expect(await ask('run', corrected)).toMatchObject({ ok: true, fellBack: 0 });
  expect(jobs()).toBe('image image image image voice-all voice-all');
  expect(read()).toEqual([
    [old, '고양이가 와요.', '또 와요.'],
    corrected.plan.scenes.slice(0, 2).map(({ text }) => text),
  ]);
  expect(baked().scenes).toHaveLength(3);
  // The picture that no longer fits is paid for, and waits in the editor.
  expect((await loadRun(dir))!.redraws).toMatchObject([{ scene: 1, kind: 'image' }]);

  await ask('made', { ...FLOW, projectId: 'project' });
  const again = script('next', ['화요일에 36,000원이에요.', '강아지가 와요.', '또 와요.'], {
    from: 'flow',
    corrected: true,
  });
  expect(await ask('run', again)).toMatchObject({ ok: true, fellBack: 0 });
  expect(read().slice(2)).toEqual([['화요일에 36,000원이에요.']]);

  // Taken back, heard once more or in another order, nothing is new.
  await ask('made', { flow: 'next', projectId: 'project' });
  const heard = {
    flow: 'next',
    text: '강아지가 와요.',
    language: 'ko',
    preview: true,
    requestId: randomUUID(),
  };
  expect(await ask('voice', heard)).toMatchObject({ ok: true, audioBase64: expect.any(String) });
  const back = script('back', ['또 와요.', old, '고양이가 와요.'], { from: 'next', corrected: true });
  expect(await ask('run', back)).toMatchObject({ ok: true, fellBack: 0 });
  expect(await ask('run', back)).toMatchObject({ ok: true, fellBack: 0 });
  expect(jobs()).toBe('image image image image image voice-all voice-all voice-all');
  // Each line is still heard in its own scene: the longest one takes the longest.
  const [short, longest, cat] = baked().scenes.map(
    ({ voice }) => readFileSync(join(root, 'back', voice!)).length,
  ) as [number, number, number];
  expect([short < cat, cat < longest]).toEqual([true, true]);
});

test('whoever takes a scene out of a film’s script pays for no other scene again', async () => {
  const { ask, baked, jobs, dir, root } = await setUp();
  const scenes = ['컵이에요.', '가방이에요.', '모자예요.'].map((text, at) => ({
    pick: 'image' as const,
    prompt: `${text} ${at > 0 ? PHRASES.reference : ''}`,
    planned: { text },
  }));
  await ask('run', bodyOf(scenes, { look: 'clay' }));
  await ask('made', { ...FLOW, projectId: 'project' });
  const before = baked().scenes;
  const run = (await loadRun(dir))!;
  const revideo = { key: 'revideo-0', kind: 'video', requestId: randomUUID(), status: 'done' } as const;
  await saveRun(dir, { ...run, revideos: [{ ...revideo, scene: 2, model: 'm', start: before[2]!.file! }] });
  const [, second, third] = scenes;
  const added = { ...third!, prompt: 'a shoe', planned: { text: '신발이에요.' } };
  const next = [{ ...second!, prompt: second!.planned.text }, third!, added];
  expect(
    await ask('run', bodyOf(next, { look: 'clay', flow: 'next', from: 'flow', corrected: true })),
  ).toMatchObject({
    ok: true,
  });
  expect(jobs()).toBe('image image image image voice voice voice voice');
  const after = baked().scenes;
  expect([after[0]!.file, after[1]!.file]).toEqual([before[1]!.file, before[2]!.file]);
  expect((await loadRun(join(root, 'next')))!.revideos).toMatchObject([{ scene: 1 }]);
  // No voice has taken another one's file.
  expect(new Set(after.map(({ voice }) => voice)).size).toBe(3);
});

test('a stopped film tells which pictures it has and which are on their way', async () => {
  const { ask, scratch, jobs } = await setUp();
  const scenes = [4, 7].map((id) => ({ pick: 'image' as const, planned: { id } }));
  const release = scratch.hold('image');
  const stopped = ask('run', bodyOf(scenes, { look: 'clay' }));
  await vi.waitUntil(() => jobs().includes('image'), 90_000);
  await ask('stop', FLOW);
  await stopped;
  const { requestId } = scratch.ledger.find(({ option }) => option === 'image')!;
  const told = () => ask('pictures', FLOW);
  expect(await told()).toMatchObject({
    scenes: [{ id: 4, ordered: requestId }, { id: 7 }],
    pictures: [],
  });
  release();
  const file = expect.stringMatching(/png$/);
  await expect.poll(told).toMatchObject({
    scenes: [{ id: 4, file }, { id: 7 }],
    pictures: [{ file, requestId, thumb: expect.any(String) }],
  });
});

test('a script is told of the video that its film has, also of one that was made from words alone', async () => {
  const { ask } = await setUp();
  await ask('run', bodyOf(['video']));
  const file = expect.stringMatching(/mp4$/);
  expect(await ask('pictures', FLOW)).toMatchObject({
    scenes: [{ file }],
    pictures: [{ file, thumb: expect.any(String) }],
  });
});

const refused = (status: number, error = '', more = {}) => ({ status, json: { error, ...more } });

test.each([
  ['an outage', []],
  ['refusals', [refused(401), refused(403), refused(404), refused(503, 'off')]],
  ['a repeat', [refused(409, 'repeat', { running: true })]],
])('answers that are lost, and then %s, only delay a flow', async (_name, refusals) => {
  const { ask, scratch, standIn, jobs, pushes } = await setUp();
  const planId = randomUUID();
  const release = scratch.hold('image');
  scratch.cut('image', 'after', 5);
  const made = ask('run', bodyOf(['image'], { planId }));
  await vi.waitUntil(() => jobs().includes('image'), 90_000);
  for (const refusal of refusals) standIn.fail('POST /api/ai-create', refusal, 1);
  standIn.fail('GET /scratch-results/*', 'cut', 5);
  release();
  expect([await made, jobs()]).toMatchObject([{ ok: true, fellBack: 0 }, 'image voice']);
  const waits = pushes.flatMap(({ waiting }) => (waiting === undefined ? [] : waiting));
  expect([waits.includes('unavailable'), waits.at(-1)]).toEqual([true, null]);
});

test('a flow that was under way when the application quit goes on after the next start', async () => {
  const { ask, runs, services, scratch, jobs, dir } = await setUp();
  const release = scratch.hold('voice');
  const cutOff = ask('run', bodyOf(['image']));
  await vi.waitUntil(() => jobs() === 'voice', 90_000);
  runs.stopAll();
  await cutOff;
  release();
  const next = createFlowRuns(services);
  await next.continueAll(async () => true);
  await next.idle();
  expect([(await loadRun(dir))!.status, jobs()]).toEqual(['built', 'image voice']);
});

test('what was sent before a stop is fetched once its user is there, and nothing else is ordered', async () => {
  const { ask, runs, services, session, scratch, jobs, dir } = await setUp();
  const release = scratch.hold('image');
  const running = ask('run', bodyOf(['image', 'image', 'image']));
  const drawn = () => jobs().match(/image/g)?.length;
  // Two pictures are drawn at a time.
  await vi.waitUntil(() => drawn() === 2, 90_000);
  const user = session.token;
  session.token = 'somebody else';
  await ask('stop', FLOW);
  expect(await running).toMatchObject({ paused: true });
  // As if a full disk had kept the pause out of the record.
  await saveRun(dir, { ...(await loadRun(dir))!, status: 'running' });
  release();
  const looks = vi.spyOn(services, 'account');
  await vi.waitUntil(() => looks.mock.calls.length > 20, 90_000);
  session.token = user;
  await runs.idle();
  const { status, steps } = (await loadRun(dir))!;
  const pictures = steps.filter(({ kind }) => kind === 'image').map((step) => step.status);
  expect([status, pictures.includes('sent'), drawn()]).toEqual(['paused', false, 2]);
  expect(pictures.filter((each) => each === 'done')).toHaveLength(2);
});

test('an order that the server never answers keeps no other one from arriving', async () => {
  const { ask, runs, scratch, standIn, dir } = await setUp();
  const release = scratch.hold('image');
  const running = ask('run', bodyOf(['image', 'image']));
  const drawn = () => scratch.ledger.filter(({ option }) => option === 'image');
  await vi.waitUntil(() => drawn().length === 2, 90_000);
  const [first] = drawn();
  standIn.fail('POST /api/ai-create', async ({ json }, answer) =>
    json.requestId === first!.requestId ? refused(429) : answer(),
  );
  await ask('stop', FLOW);
  await running;
  release();
  const statuses = async () =>
    (await loadRun(dir))!.steps.filter(({ kind }) => kind === 'image').map((step) => step.status);
  await vi.waitUntil(async () => (await statuses()).includes('done'), 90_000);
  expect(await statuses()).toContain('sent');
  runs.stopAll();
});

test('a question about a video that the server refuses says nothing about the video', async () => {
  const { ask, standIn, jobs } = await setUp();
  for (const refusal of [refused(503, 'off'), refused(403, 'consent')])
    standIn.fail('GET /api/ai-create', refusal, 1);
  expect([await ask('run', bodyOf(['video'])), jobs()]).toMatchObject([
    { ok: true, fellBack: 0 },
    'video voice',
  ]);
});

test('what the server has refused until the stop is not ordered behind the user’s back', async () => {
  const { ask, runs, standIn, pushes, jobs } = await setUp();
  const serve = standIn.fail('POST /api/ai-create', 429);
  const picture = { ...FLOW, pick: 'image', prompt: 'sea', bundle: true, requestId: randomUUID() };
  expect(await ask('asset', picture)).toMatchObject({ reason: 'busy', unsent: true });
  const running = ask('run', bodyOf(['image']));
  await vi.waitUntil(() => pushes.some((push) => 'waiting' in push && push.waiting === 'busy'), 90_000);
  await ask('stop', FLOW);
  expect(await running).toMatchObject({ paused: true });
  serve();
  await runs.idle();
  // The voice may have been ordered before the stop.
  expect(jobs()).not.toContain('image');
  await ask('resume', FLOW);
  expect(jobs().split(' ').sort()).toEqual(['image', 'voice']);
});

test('a reading without pauses is asked for line by line, once', async () => {
  const { ask, scratch, jobs, baked } = await setUp();
  scratch.pauses = false;
  scratch.cut('voice-part', 'after', 3);
  await ask('run', bodyOf(['card', 'card'], { voiceOne: true }));
  expect([jobs(), ...baked().scenes.map(({ voice }) => voice)]).toEqual([
    'voice-all voice-part voice-part',
    'voice-0.mp3',
    'voice-1.mp3',
  ]);
});

test('what was heard and drawn ahead is not bought again, and stays right when a scene before it is removed', async () => {
  const { ask, jobs, baked, dir } = await setUp();
  const text = '창가에서 천천히 즐겨요.';
  const heard = await ask('voice', { ...FLOW, text, scene: 1, requestId: randomUUID(), preview: true });
  const drawn = await ask('asset', {
    ...FLOW,
    pick: 'image',
    prompt: 'a cup',
    bundle: true,
    requestId: randomUUID(),
  });
  expect(drawn.thumb).toMatch(/^\/9j\//);
  const scene = {
    pick: 'image' as const,
    planned: { text },
    preview: `${drawn.file}`,
    voicePreview: { file: `${heard.file}`, text },
  };
  await ask(
    'run',
    bodyOf([scene, { pick: 'image', preview: 'gone.png', planned: { text: '다른 문장이에요.' } }]),
  );
  const [first, second] = baked().scenes;
  expect([jobs(), first!.file, second!.pick]).toEqual(['image voice voice', drawn.file, 'card']);
  expect(readFileSync(join(dir, first!.voice!), 'base64')).toBe(heard.audioBase64);
});

test('a line that is ordered by itself is ordered once for all films', async () => {
  const { ask, jobs, baked, root } = await setUp();
  const standing = { pick: 'card' as const, planned: { text: '구독과 좋아요 부탁드려요.' } };
  await ask('run', bodyOf(['card', standing]));
  const first = baked().scenes[1]!.voice!;
  const other = { pick: 'card' as const, planned: { text: '다른 영상이에요.' } };
  await ask('run', bodyOf([standing, other], { flow: 'other' }));
  expect(jobs()).toBe('voice voice voice');
  const again = readFileSync(join(root, 'other', baked().scenes[0]!.voice!));
  expect(again.equals(readFileSync(join(root, 'flow', first)))).toBe(true);
});

test('a line that was heard or read for one film is heard in any other without another order', async () => {
  const { ask, baked, jobs, session, root } = await setUp();
  const hear = (flow: string, text: string, more = {}) =>
    ask('voice', { flow, text, scene: 0, language: 'ko', preview: true, requestId: randomUUID(), ...more });
  await ask(
    'run',
    bodyOf([{ pick: 'card', planned: { text: '구독해 주세요.' } }, 'card'], { voiceOne: true }),
  );
  expect(await hear('other', '구독해 주세요.')).toMatchObject({ ok: true, audioBase64: expect.any(String) });
  const { audioBase64 } = await hear('other', '안녕하세요.');
  const requestId = randomUUID();
  expect(await hear('third', '안녕하세요.', { requestId })).toMatchObject({ audioBase64 });
  expect(jobs()).toBe('voice voice-all');
  // The copy outlives the script for which the line was read.
  rmSync(join(root, 'other'), { recursive: true });
  expect(await hear('third', '안녕하세요.', { requestId })).toMatchObject({ audioBase64 });
  expect(jobs()).toBe('voice voice-all');
  const { token } = session;
  session.token = 'somebody else';
  expect(await hear('fourth', '구독해 주세요.')).toMatchObject({ ok: false });
  session.token = token;
  await hear('fourth', '안녕하세요.', { language: 'en' });
  expect(jobs()).toBe('voice voice voice-all');
  // A film whose lines are ordered one by one has them, too.
  const lines = ['구독해 주세요.', '안녕하세요.'].map((text) => ({
    pick: 'card' as const,
    planned: { text },
  }));
  expect(await ask('run', bodyOf(lines, { flow: 'fifth' }))).toMatchObject({ ok: true, fellBack: 0 });
  expect(baked().scenes.every(({ voice }) => voice)).toBe(true);
  expect(jobs()).toBe('voice voice voice-all');
});

test('another version of a film has only the lines spoken that are new', async () => {
  const { ask, scratch, baked, dir, root, services } = await setUp();
  await ask('run', bodyOf(['card', 'card', 'card'], { voiceOne: true }));
  await ask('made', { ...FLOW, projectId: 'project' });
  const made = (await loadRun(dir))!;
  const [first, second] = made.plan.scenes.map(({ text }) => text);
  const seeded = await seedFlow({ projectId: 'project', flow: 'take', scenes: [0, 1, 2] }, services);
  if (!seeded.ok) throw new Error(seeded.reason);

  const lines = [second!, '새로 쓴 문장이에요.', first!];
  const feel = { top: '', scenes: lines.map((text, from) => ({ from, text, seconds: 3 })) };
  await ask('run', { ...feelRunRequest(made, feel, seeded.scenes, 'take'), from: 'flow' });
  expect(scratch.ledger.map(({ request }) => request.voiceLines?.length)).toEqual([3, 1]);
  const soundOf = (flow: string, file?: string | null) => readFileSync(join(root, flow, file!), 'base64');
  const [again, , last] = baked().scenes;
  expect([soundOf('take', again!.voice), soundOf('take', last!.voice)]).toEqual([
    soundOf('flow', 'voice-part-1.wav'),
    soundOf('flow', 'voice-part-0.wav'),
  ]);
});

test.each([
  ['made', 'image image voice'],
  ['paused', 'image image'],
])('a picture that should have replaced the one in the film arrives when that is %s', async (state, all) => {
  const { ask, scratch, jobs, dir } = await setUp();
  const order = async () => {
    const requestId = randomUUID();
    const { file } = await ask('asset', { ...FLOW, pick: 'image', prompt: 'sea', bundle: true, requestId });
    return { scene: 0, requestId, file, at: Date.now() };
  };
  const seen = await order();
  const goOn = scratch.cut('image', 'after', Number.POSITIVE_INFINITY);
  const late = await order();
  goOn();
  const gone = { scene: 0, requestId: randomUUID(), file: 'gone.png' };
  if (state === 'paused') await ask('stop', { ...FLOW, ahead: true });
  await ask('run', bodyOf([{ pick: 'image', preview: `${seen.file}` }], { drawn: [seen, gone, late] }));
  if (state === 'made') await ask('made', { ...FLOW, projectId: 'project' });
  await vi.waitUntil(async () => (await loadRun(dir))!.redraws![1]!.status === 'done', 90_000);
  expect([(await loadRun(dir))!.redraws, jobs()]).toMatchObject([
    [{ file: seen.file, used: true }, { requestId: late.requestId }],
    all,
  ]);
});

test('only files that the user picked are opened, and a stored flow may open its clips after a restart', async () => {
  const { ask, root, dir, scratchPickedPhotos, scratchPickedVideos, services, baked } = await setUp();
  const [mine, foreign] = [join(root, 'mine.png'), join(root, 'foreign.png')];
  for (const path of [mine, foreign]) writeFileSync(path, await scenePicture(1));
  scratchPickedPhotos.add(mine);
  scratchPickedVideos.add(mine);
  expect(await ask('asset', { ...FLOW, pick: 'photo', path: foreign, index: 0 })).toEqual({
    ok: false,
    reason: 'invalid',
  });
  const paths = [mine, foreign];
  const planned = { text: '' };
  const scenes = paths.flatMap((path) => [
    { pick: 'photo' as const, photo: path, planned },
    { pick: 'own-video' as const, clip: { path, start: 0, end: 2 }, planned },
  ]);
  await ask(
    'run',
    bodyOf(scenes, { productRefs: paths, spares: paths.map((photo) => ({ photo, kind: 'product' })) }),
  );
  expect(readFileSync(join(dir, 'run.json'), 'utf8')).not.toContain('foreign');
  expect(baked()).toMatchObject({
    scenes: [{ file: 'photo-0.png' }, {}, { pick: 'card' }, {}],
    spares: [{ file: 'photo-80.png' }],
  });
  vi.mocked(services.intake.acceptStoredClips).mockClear();
  await ask('resume', FLOW);
  expect(services.intake.acceptStoredClips).toHaveBeenCalledWith((await loadRun(dir))!.scenes);
});

test('the page finds its material again after a restart, until a video is made from it', async () => {
  const { ask, root, dir, scratchPickedPhotos, scratchPickedVideos } = await setUp();
  const names = ['mine', 'slice', 'late', 'clip', 'foreign'];
  const [mine, slice, late, clip, foreign] = names.map((name) => join(root, name));
  for (const name of names) writeFileSync(join(root, name), '');
  scratchPickedPhotos.add(mine!).add(slice!).add(late!);
  scratchPickedVideos.add(clip!);
  const input = { photos: [{ path: mine, slices: [{ path: slice }] }, { path: foreign }] };
  const script = {
    settings: FLOW,
    input: { videos: [{ path: clip }, { path: foreign }] },
    planned: { previews: [{ file: 'drawn.png' }] },
  };
  // The page has other material by now than when this script was ordered.
  const lostPlans = [{ input: { photos: [{ path: late }] } }];
  const page = { flow: null, input, script, lostPlans };
  expect(await ask('keep-page', { base: null, name: 'a', change: { value: page } })).toEqual({ ok: true });

  const picked = createPickedPaths();
  const next = createKeptPage(root, picked);
  expect([await next.files(), await next.load()]).toMatchObject([
    [mine, slice, late, clip, ...['run.json', 'drawn.png'].map((name) => join(dir, name))],
    page,
  ]);
  expect(picked).toEqual({
    scratchPickedPhotos: new Set([mine, slice, late]),
    scratchPickedVideos: new Set([clip]),
  });
  await ask('run', bodyOf(['card']));
  // Whoever wants to correct the script of a stopped film takes it back.
  expect(await next.load()).toMatchObject({ input, script: null, earlierScripts: [script] });
  // Both films are shown in a later version. The run of the second one's first version was removed.
  const films = ['flow', 'old'].map((flow) => ({
    made: { flow: 'flow', take: { first: { run: { flow } } } },
  }));
  await ask('keep-page', {
    base: null,
    name: 'b',
    change: { value: { ...page, flow: 'flow', left: [page], films } },
  });
  expect(await next.load()).toMatchObject({
    input,
    script: null,
    left: [{ input, script: null }],
    films: [films[0]],
  });
  await ask('made', { ...FLOW, projectId: 'project' });
  const after = await next.load();
  expect(after).toMatchObject({ earlierScripts: [{ ...script, isMade: true }] });
  // He was correcting both scripts when the application ended.
  await saveRun(join(root, 'stopped'), { ...(await loadRun(dir))!, flow: 'stopped', status: 'paused' });
  for (const taken of [{ ...script, isMade: true }, { settings: { flow: 'stopped' } }]) {
    const value = { flow: null, input, script: taken };
    await ask('keep-page', { base: null, name: taken.settings.flow, change: { value } });
    expect(await next.load()).toMatchObject({ script: taken, earlierScripts: [] });
  }
  // The clean-up leaves the film of a script alone.
  expect(await next.files()).toContain(join(root, 'stopped', 'run.json'));
  expect(after).not.toHaveProperty('input');

  // Reading a folder fails like a file that another program holds.
  rmSync(join(root, 'page.json'));
  mkdirSync(join(root, 'page.json'));
  await expect(next.load()).rejects.toThrow('EISDIR');
});

test('a film with a damaged record goes on with its old ids, and a stop may come before its run', async () => {
  const { ask, dir, scratch } = await setUp();
  const body = bodyOf(['card']);
  await ask('stop', { ...FLOW, ahead: true });
  expect([await ask('run', body), scratch.ledger]).toMatchObject([{ paused: true, reason: 'cancelled' }, []]);
  const stored = (await loadRun(dir))!;

  // Earlier versions kept no copy.
  rmSync(join(dir, 'run.json.copy'));
  writeFileSync(join(dir, 'run.json'), JSON.stringify({ ...stored, status: 'odd' }).slice(0, -9));
  expect(await ask('runs')).toMatchObject({ runs: [{ broken: true, all: 0 }] });
  expect([await ask('resume', FLOW), await ask('resume', { flow: 'other' })]).toMatchObject([
    { reason: 'broken' },
    { reason: 'notfound' },
  ]);
  // A flow with a record isn't stopped ahead of its start.
  await ask('stop', { ...FLOW, ahead: true });
  expect([(await ask('run', body)).ok, existsSync(join(dir, 'run.json.bad'))]).toEqual([true, true]);
  writeFileSync(join(dir, 'run.json'), '');
  expect((await ask('resume', FLOW)).ok).toBe(true);
  expect(scratch.ledger).toMatchObject([{ requestId: stored.steps[0]!.requestId }]);
});

test('a script and a film tell which limit the user has reached, and the film goes on when that is renewed', async () => {
  const { ask, standIn, pushes, runs } = await setUp();
  const renew = standIn.fail('POST /api/ai-create', { status: 429, json: { error: 'daily' } });
  const request = { template: 'product', seconds: 30, input: { text: '텀블러' } };
  expect(await ask('plan', request)).toMatchObject({ ok: false, reason: 'daily' });
  const making = ask('run', bodyOf(['card']));
  await vi.waitUntil(() => pushes.some(({ waiting }) => waiting === 'daily'), 90_000);
  expect([runs.isRunning(), runs.isMaking()]).toEqual([true, false]);
  renew();
  expect(await making).toMatchObject({ ok: true });
  expect(pushes.flatMap(({ waiting }) => (waiting === undefined ? [] : waiting))).toEqual(['daily', null]);
});

test('nothing is ordered for a film whose video is no longer there', async () => {
  const { ask, scratch, dir, scratchPickedVideos } = await setUp();
  const clip = { path: '/gone.mp4', start: 0, end: 1 };
  scratchPickedVideos.add(clip.path);
  const answer = await ask('run', bodyOf([{ pick: 'own-video', clip }, 'image']));
  expect([answer, scratch.ledger, existsSync(dir)]).toEqual([{ ok: false, reason: 'moved' }, [], false]);
});

test('a film waits for a video whose drive was taken away while it is made', async () => {
  const { ask, services, root, scratchPickedVideos } = await setUp();
  const path = join(root, 'trip.mp4');
  writeFileSync(path, 'video');
  scratchPickedVideos.add(path);
  services.intake.scratchCutClip = async ({ clip }) => {
    rmSync(clip.path);
    return { ok: false, reason: 'failed' };
  };
  const request = bodyOf([{ pick: 'own-video', clip: { path, start: 0, end: 1 } }]);
  expect(await ask('run', request)).toMatchObject({ ok: false, paused: true, reason: 'moved' });
});

test('a photo that is given again under another name keeps the video that was made of it', async () => {
  const { ask, jobs, root, scratchPickedPhotos } = await setUp();
  const picture = await scenePicture(1);
  const bodyWith = (name: string, more?: object) => {
    const photo = join(root, name);
    writeFileSync(photo, picture);
    scratchPickedPhotos.add(photo);
    return bodyOf([{ pick: 'i2v', photo }], { i2v: { model: 'm-1' }, ...more });
  };
  await ask('run', bodyWith('front.png'));
  await ask('made', { ...FLOW, projectId: 'project' });
  const ordered = jobs();
  await ask('run', bodyWith('front (1).png', { flow: 'next', from: 'flow', corrected: true }));
  expect([ordered, jobs()]).toEqual(['video voice', 'video voice']);
});

test('a film of a corrected script copies no video of the user’s that it doesn’t show', async () => {
  const { ask, services, root, scratchPickedVideos } = await setUp();
  const clips = ['trip', 'home'].map((name) => ({ path: join(root, `${name}.mp4`), start: 0, end: 1 }));
  for (const { path } of clips) {
    writeFileSync(path, 'video');
    scratchPickedVideos.add(path);
  }
  services.intake.scratchCutClip = async ({ clip }) => ({
    ok: true,
    kind: 'own-video',
    path: clip.path,
  });
  const bodyWith = (shown: typeof clips, more?: object) =>
    bodyOf(
      shown.map((clip) => ({ pick: 'own-video', clip })),
      more,
    );
  await ask('run', bodyWith(clips));
  await ask('made', { ...FLOW, projectId: 'project' });
  await ask('run', bodyWith(clips.slice(0, 1), { flow: 'next', from: 'flow', corrected: true }));
  expect(readdirSync(join(root, 'next', 'own'), { recursive: true })).toEqual(['0', join('0', 'trip.mp4')]);
});

test('the list has a flow that will soon be removed first, then the newest', async () => {
  const { ask, root } = await setUp();
  for (let at = 0; at < 7; at += 1)
    await saveRun(join(root, `f${at}`), {
      ...runOf(['card']),
      at,
      status: 'built',
      stalledAt: at === 1 ? 1 : undefined,
    });
  expect((await ask('runs')).runs).toMatchObject([
    { flow: 'f1', stalled: true },
    { at: 6 },
    { at: 5 },
    { at: 4 },
    { at: 3 },
  ]);
});

test('a script whose answer was lost is read from its address, and one that is no script stays on the server', async () => {
  const { ask, scratch, standIn } = await setUp();
  const request = { template: 'product', seconds: 30, input: { text: '텀블러' } };
  scratch.cut('plan', 'after');
  expect(await ask('plan', request)).toMatchObject({ ok: false, reason: 'late' });
  const open = { ...request, onlyOpen: true };
  const { plan, planId } = await ask('plan', open);
  expect(await ask('plan', open)).toEqual({ ok: false, reason: 'gone' });
  expect([plan, scratch.ledger]).toMatchObject([
    { title: '텀블러 이야기' },
    [{ requestId: planId, acked: true }],
  ]);
  expect((await ask('plan', { ...request, ask: true })).questions).toHaveLength(2);
  expect(
    (await ask('plan', { ...request, feels: { planId, base: plan, ids: ['calm'] } })).feels,
  ).toMatchObject([{ id: 'calm' }]);

  standIn.fail('POST /api/ai-create', { json: { jobId: 'odd', status: 'done', plan: { scenes: 3 } } }, 1);
  expect([await ask('plan', request), standIn.aiCreate.acked]).toEqual([{ ok: false, reason: 'retry' }, []]);
});

test('the church edition asks no questions, takes nothing from a preview and sends no board', async () => {
  const { ask, scratch, pushes, baked } = await setUp();
  fixFlavor('church');
  onTestFinished(() => fixFlavor('pomka'));
  expect(await ask('plan', { ask: true })).toEqual({ ok: false, reason: 'off' });
  const drawn = await ask('asset', {
    ...FLOW,
    pick: 'image',
    prompt: 'a cup',
    bundle: true,
    requestId: randomUUID(),
  });
  expect([drawn.ok, drawn.thumb, scratch.ledger]).toEqual([true, undefined, []]);
  await ask(
    'run',
    bodyOf([{ pick: 'image', preview: `${drawn.file}`, planned: { text: '' } }], { check: true, fit: 30 }),
  );
  expect([scratch.ledger.length, baked().fit, pushes.at(-1)]).toEqual([
    1,
    undefined,
    { flow: 'flow', done: 2, all: 2 },
  ]);
});
