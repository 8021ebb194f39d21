import { mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import type { ScratchRun } from '#shared/scratch/run.ts';
import { testFolder } from '../../../../test/fixtures/ai-client.ts';
import { bodyOf, runOf, type TestScene } from '../testing/flows.ts';
import { pruneRuns, sweepScratchParts } from './clean-up.ts';
import { correctedRun } from './corrected-run.ts';
import { newRun, salvageRun } from './new-run.ts';
import { copyOwnFiles } from './own-copies.ts';
import { loadRun, requestIdsIn, saveRun } from './run-file.ts';

const DAY = 24 * 60 * 60_000;
const BLANK = { pick: 'card', planned: { text: ' ' } } as const;
const MODEL = { model: 'quick-1' };

test.each<[string, object]>([
  ['13 scenes', bodyOf(Array(13).fill('card'))],
  ['a pick too few', bodyOf(['card', 'card'], { picks: ['card'] })],
  ['an unknown pick', bodyOf(['card'], { picks: ['gif'] })],
  ['no scene records', bodyOf(['card'], { scenes: [] })],
  ['a flow that leaves its folder', bodyOf(['card'], { flow: '../x' })],
  ['the held folder as its flow', bodyOf(['card'], { flow: 'Held' })],
])('a request with %s gives no record', (_, body) => expect(newRun(body)).toBeNull());

test("a record keeps none of the user's words, no chain of borrowed pictures and no voice of an older line", () => {
  const body = bodyOf(
    [
      { pick: 'image', imageFrom: 1, motion: 2, voicePreview: { file: 'heard.mp3', text: '예전 문장' } },
      { pick: 'image', imageFrom: 1, motion: 3, preview: '../run.json' },
      { pick: 'image', imageFrom: 0, planned: { text: '가'.repeat(130) } },
    ],
    { fit: 40, look: 'oil', voiceId: 'v-ABCDEF0123' },
  );
  const asks = [{ kind: 'look', said: '만화로', kept: false, why: '비밀' }];
  const run = newRun({ ...body, plan: { ...body.plan, facts: ['비밀'], asks } })!;
  expect(JSON.stringify(run)).not.toMatch(/비밀|heard|run\.json|"fit"|voiceId/);
  expect(run.scenes.map(({ imageFrom, motion }) => [imageFrom, motion])).toEqual([
    [1, 2],
    [1, 0],
    [undefined, undefined],
  ]);
  expect([run.look, run.plan.scenes[2]!.text.length]).toEqual(['photo', 120]);
});

test.each<[TestScene[], object, string]>([
  [
    ['image', BLANK, 'video'],
    { look: 'cartoon' },
    'voice-0 voice voice-2 voice image-0 scratch card-1 video-2 4s',
  ],
  [
    [BLANK, 'image', 'image'],
    { look: 'clay', voiceOne: true },
    'voice-all voice-all image-1 scratch card-0 image-2 scratch ref',
  ],
  [
    [BLANK, { ...BLANK, pick: 'image', preview: 'a.png' }, { ...BLANK, pick: 'image' }],
    { look: 'clay' },
    'card-0 image-2 scratch ref',
  ],
  [[{ ...BLANK, pick: 'image', place: true, photo: '/a.jpg' }], {}, 'image-0 scratch product'],
  [[{ ...BLANK, pick: 'image', place: true, photo: '/a.jpg' }], { cheapImage: true }, 'image-0 image-cheap'],
  [[{ ...BLANK, pick: 'i2v' }], {}, 'photo-0'],
  [[{ ...BLANK, pick: 'i2v', productScene: true }], { i2v: MODEL }, 'image-0 scratch product video-0 5s'],
  [[{ ...BLANK, pick: 'video', preview: 'seed-0.mp4' }], { video: MODEL }, ''],
])('the steps of %j with %j', (scenes, more, expected) => {
  const words = runOf(scenes, more).steps.flatMap(({ key, option, ref, product }) => [
    key,
    option,
    ref && 'ref',
    product && 'product',
  ]);
  expect(words.filter(Boolean).join(' ')).toBe(`${expected} bake project`.trim());
});

test('a flow keeps its photos and videos when the user moves them, and one that is gone already breaks nothing', async () => {
  const dir = testFolder();
  const [photo, video, gone] = ['한라봉.png', 'a.mp4', 'gone.png'].map((name) => join(dir, name));
  writeFileSync(photo!, 'picture');
  writeFileSync(video!, 'film');
  const run = runOf(
    [
      { pick: 'photo', photo },
      { pick: 'photo', photo: gone },
      { pick: 'own-video', clip: { path: video!, start: 0, end: 1 } },
    ],
    { productRefs: [photo] },
  );
  await copyOwnFiles(run, join(dir, 'flow'));
  for (const path of [photo, video]) rmSync(path!);
  expect(readFileSync(run.scenes[2]!.clip!.path, 'utf8')).toBe('film');
  const [own, missing] = run.scenes.map((scene) => scene.photo!);
  expect([readFileSync(own!, 'utf8'), basename(own!)]).toEqual(['picture', '한라봉.png']);
  expect([run.productRefs, missing]).toEqual([[own], gone]);
});

test('a damaged record is read from its copy, or gives its usable ids to the next', async () => {
  const dir = testFolder();
  const run = runOf(['image']);
  const [voice, image] = run.steps;
  await saveRun(dir, run);
  writeFileSync(join(dir, 'run.json'), '');
  expect(await loadRun(dir)).toEqual(run);
  const broken = {
    ...run,
    steps: [
      { ...voice!, requestId: 'x' },
      { ...image!, status: 'done' as const },
    ],
  };
  for (const stored of [broken, { ...run, v: 2 }, { ...run, steps: [{ ...image, scene: 12 }] }]) {
    await saveRun(dir, stored as ScratchRun);
    expect(await loadRun(dir)).toBeNull();
  }
  const salvaged = async () => salvageRun(await requestIdsIn(dir), bodyOf(['image']))!.steps.slice(0, 2);
  const text = JSON.stringify(broken);
  writeFileSync(join(dir, 'run.json'), text.slice(0, text.indexOf(image!.requestId!) + 40));
  expect(await salvaged()).toMatchObject([
    { status: 'todo', requestId: expect.stringMatching(/^.{36}$/) },
    { status: 'sent', requestId: image!.requestId },
  ]);
  // What a power cut leaves empty tells nothing, but the file beside a received voice does.
  writeFileSync(join(dir, 'run.json'), '');
  writeFileSync(join(dir, 'voice-0.json'), JSON.stringify({ requestId: voice!.requestId }));
  expect(await salvaged()).toMatchObject([
    { status: 'sent', requestId: voice!.requestId },
    { status: 'todo' },
  ]);
});

test('old flows go at once, those with something paid for three days later, and one that runs or whose film is there never', async () => {
  const root = testFolder();
  const now = Date.now();
  const unpaid = { ...runOf(['image']), status: 'paused' };
  const swapStep = { key: 'x', scene: 0, requestId: 'x' };
  const flows = {
    unpaid,
    active: unpaid,
    finished: { ...unpaid, status: 'done' },
    trashed: { ...unpaid, status: 'done', projectId: 'removed' },
    used: { ...unpaid, status: 'done', projectId: 'film' },
    paid: { ...unpaid, status: 'running', steps: unpaid.steps.map((step) => ({ ...step, status: 'done' })) },
    revideo: { ...unpaid, status: 'done', revideos: [{ ...swapStep, kind: 'video', status: 'done' }] },
    waiting: {
      ...unpaid,
      status: 'done',
      redraws: [{ ...swapStep, kind: 'image', status: 'sent', sentAt: now + 11.5 * DAY }],
    },
  };
  for (const [flow, run] of Object.entries(flows)) await saveRun(join(root, flow), run as ScratchRun);
  mkdirSync(join(root, 'held'));
  // Reading a folder fails like a file that another program holds.
  mkdirSync(join(root, 'locked', 'run.json'), { recursive: true });
  const leftAfter = async (days: number) => {
    await pruneRuns(
      root,
      now + days * DAY,
      (flow) => flow === 'active',
      (id) => id === 'film',
    );
    return readdirSync(root).sort().join(' ');
  };
  expect(await leftAfter(6)).toBe('active finished held locked paid revideo trashed unpaid used waiting');
  expect(await leftAfter(8)).toBe('active locked paid revideo trashed used waiting');
  // A film that was broken off lately is continued by itself. This one mustn't look like that.
  expect((await loadRun(join(root, 'paid')))?.status).toBe('paused');
  expect(await leftAfter(10)).toBe('active locked paid revideo trashed used waiting');
  expect(await leftAfter(12)).toBe('active locked used waiting');
});

test('the sweep takes only what an earlier run left half written', async () => {
  const [sources, root] = [testFolder(), testFolder()];
  const flow = join(root, 'flow');
  mkdirSync(flow);
  for (const dir of [sources, flow]) {
    for (const name of ['.scratch-a.1-2-x.part', '.voice-1.mp3.1-2-x.part', 'voice-1.mp3']) {
      writeFileSync(join(dir, name), 'x');
      utimesSync(join(dir, name), 1, 1);
    }
    writeFileSync(join(dir, '.scratch-now.3-4-x.part'), 'x');
  }
  expect(await sweepScratchParts(sources, root, Date.now() - DAY)).toBe(3);
  expect(readdirSync(sources).sort()).toEqual([
    '.scratch-now.3-4-x.part',
    '.voice-1.mp3.1-2-x.part',
    'voice-1.mp3',
  ]);
  expect(readdirSync(flow).sort()).toEqual(['.scratch-now.3-4-x.part', 'voice-1.mp3']);
});

test('the video of a rewritten line stays in its scene, and waits in the editor if that can’t be told', () => {
  const runWith = (text: string, id?: number) =>
    runOf([{ pick: 'i2v', photo: '/cat.png', videoPrompt: text, planned: { text, id } }], {
      i2v: { model: 'm-1' },
    });
  const known = runWith('고양이가 와요.', 3);
  const own = known.steps.find(({ kind }) => kind === 'video')!;
  const kept = correctedRun(known, runWith('오늘 가게를 열어요.', 3));
  expect(kept.steps.find(({ kind }) => kind === 'video')).toMatchObject({ requestId: own.requestId });

  const before = runWith('고양이가 와요.');
  const [picture, video] = ['photo', 'video'].map((kind) => before.steps.find((step) => step.kind === kind)!);
  Object.assign(picture!, { status: 'done', file: 'photo-0.png' });
  Object.assign(video!, { status: 'sent', sentAt: 1 });
  const { revideos } = correctedRun(before, runWith('강아지가 와요.'));
  expect(revideos).toMatchObject([
    { scene: 0, status: 'sent', requestId: video!.requestId, start: 'photo-0.png' },
  ]);
});

test('a picture that its scene shows is given to no other scene, whose line is much alike', () => {
  const scenes = (preview?: string) =>
    ['손님들이 다시 찾는 이유가 있어요.', '손님들이 다시 찾는 맛이 있어요.'].map((text, at) => ({
      pick: 'image' as const,
      preview: at === 0 ? preview : undefined,
      planned: { text },
    }));
  const before = runOf(scenes());
  const [drawn, other] = before.steps.filter(({ kind }) => kind === 'image');
  Object.assign(drawn!, { status: 'done', file: 'a.png' });
  // The film was stopped before the second picture was ordered, and that scene came later.
  before.steps = before.steps.filter((step) => step !== other);
  const now = runOf(scenes('a.png'), { drawn: [{ scene: 0, requestId: drawn!.requestId, file: 'a.png' }] });
  const image = correctedRun(before, now).steps.find(({ kind }) => kind === 'image');
  expect(image).toMatchObject({ scene: 1, status: 'todo' });
});
