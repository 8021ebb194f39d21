import { expect, test, vi } from 'vitest';
import type { BatchAnswer, BatchRequest } from '#exports/batch/requests.ts';
import type { UnmadeClips } from '#exports/batch/unmade-clips.ts';
import { clipState } from '#shared/project/clip-digest.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { createEditor } from '#ui/editor/project/editor-store.ts';
import { timingByHand } from '#ui/editor/timing/testing/timing-by-hand.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { registerFeatures } from '#ui/places/register.ts';
import type { RenderStep } from '#ui/places/steps.ts';
import { bakingRows } from './batch-rows.ts';
import { type BatchRunnerOptions, createBatchRunner } from './batch-runner.ts';
import { NO_BATCH } from './batch-store.ts';
import { BATCH } from './ko-batch.ts';
import { offerUnmade, rememberUnmade } from './unmade-clips.ts';

const slowStep = vi.fn<RenderStep>(() => ({}));
registerFeatures([
  {
    renderSteps: [
      { id: 'hold', order: 1, load: async () => () => ({ held: { held: '아직이에요' } }) },
      { id: 'slow', order: 2, load: async () => slowStep },
    ],
  },
]);

const project = edited(
  { ...sampleProject, clips: [] },
  ...['a', 'empty', 'b', 'c', 'held'].map((clipId) => ({
    type: 'add-clip' as const,
    clipId,
    title: clipId,
    segments: clipId === 'empty' ? [] : [{ id: `${clipId}-cut`, sourceStart: 0, sourceEnd: 2 }],
  })),
);

const unknown = () => undefined;

function open() {
  const editor = createEditor();
  editor.open(project);
  const store = createStore(NO_BATCH);
  const runs: { request: BatchRequest; answer(answer: BatchAnswer): void }[] = [];
  const listeners = { progress: (_: unknown) => {}, item: (_: unknown) => {} };
  const listen = (name: keyof typeof listeners) => (listener: (value: unknown) => void) => {
    listeners[name] = listener;
    return () => {};
  };
  const shorts = {
    renderBatch: (request: BatchRequest) => new Promise((answer) => runs.push({ request, answer })),
    renderBatchStop: vi.fn(async () => ({ ok: true })),
    onRenderProgress: listen('progress'),
    onRenderBatchItem: listen('item'),
    exportFolder: { change: vi.fn() },
  };
  const load = vi.fn(async () => ({ ok: true, project }));
  const save = async () => ({ ok: true });
  const bridge = (() => ({ shorts, project: { load, save } })) as unknown as BatchRunnerOptions['bridge'];
  const notices: string[] = [];
  const pushNotices: BatchRunnerOptions['pushNotices'] = (pushed) =>
    notices.push(...pushed.map(({ text }) => text));
  const timing = timingByHand();
  const runner = createBatchRunner({ store, editor, timing, bridge, pushNotices, onMoved() {} });
  const rows = () =>
    bakingRows(store.get(), unknown)
      .map(({ clipId, state }) => `${clipId} ${state}`)
      .join(', ');
  const run = (place: number) => vi.waitFor(() => runs[place] ?? expect.fail());
  return { editor, timing, store, runner, rows, run, runs, shorts, load, listeners, notices };
}

const film = (candidateId: string) => ({
  candidateId,
  outputPath: `/out/${candidateId}.mp4`,
  outputUrl: 'url',
});
const ended = (made: string, ...failed: object[]) =>
  ({ canceled: false, outputDirectory: '/out', results: [...made].map(film), failed }) as BatchAnswer;

test('rows follow their own run; a held clip is left out, and a retry during the run is the next run', async () => {
  const { editor, store, runner, rows, run, listeners, notices, shorts } = open();
  const whole = runner.ask(project);
  const { request, answer } = await run(0);
  const { runKey } = request;
  expect(request).toMatchObject({ numbers: [1, 3, 4], folder: 'remembered' });
  listeners.item({ ...film('a'), ok: true, index: 0, runKey });
  listeners.item({ ...film('c'), ok: true, index: 2, runKey: 1 });
  const full = { candidateId: 'b', reason: 'failed', detail: 'ENOSPC: no space left on device' };
  listeners.item({ ...full, ok: false, index: 1, runKey });
  listeners.progress({ percent: 80, index: 2, count: 3, runKey });
  listeners.progress({ percent: 10, index: 0, count: 1 });
  expect(bakingRows(store.get(), unknown)).toMatchObject([
    { state: 'done' },
    { note: expect.stringMatching(/^디스크가 꽉 찼어요/) },
    { percent: 40 },
    { note: '아직이에요' },
  ]);
  await vi.waitFor(() =>
    expect(editor.get().project.clips[0]!.exportedDigest).toBe(request.library![0]!.digest),
  );

  void runner.retry(['b']);
  expect(rows()).toBe('a done, b wait, c baking, held failed');
  answer(ended('ac', full));
  const next = await run(1);
  expect(next.request.numbers).toEqual([3]);
  next.answer({ ...ended(''), results: [{ ...film('b'), aiLabel: 'failed' }] } as BatchAnswer);
  await whole;
  expect(bakingRows(store.get(), unknown)[1]).toMatchObject({
    note: expect.stringMatching(/^AI 표시를 넣지 못했어요/),
  });
  expect(rows()).toBe('a done, b done, c done, held failed');
  expect(notices).toEqual([
    '영상 2편을 다 만들었어요',
    '영상 2편은 만들지 못했어요',
    '「b」 영상을 다 만들었어요',
  ]);

  // The list may be opened again after a correction.
  const shorter = { clipId: 'c', segmentId: 'c-cut', sourceStart: 0, sourceEnd: 1 };
  const corrected = edited(editor.get().project, { type: 'trim-segment', ...shorter });
  const now = bakingRows(store.get(), ({ clipId }) => clipState(corrected, clipId));
  expect(now.map(({ clipId, note }: { clipId: string; note?: string }) => [clipId, note])).toMatchObject([
    ['a', ''],
    ['b', expect.not.stringContaining(MAKE_TEXTS.older)],
    ['c', MAKE_TEXTS.older],
    ['held', '아직이에요'],
  ]);

  const moved = [{ from: '/out/a.mp4', to: '/new/a.mp4', url: 'new' }];
  shorts.exportFolder.change.mockResolvedValue({ ok: true, folder: '/new', moved, failed: [{}, {}] });
  await runner.changeExportFolder();
  expect(store.get().batch!.done.map(({ outputPath }) => outputPath)).toEqual([
    '/new/a.mp4',
    '/out/c.mp4',
    '/out/b.mp4',
  ]);
  expect(store.get().note?.text).toBe(BATCH.notMoved(2));
});

test('a stop before the render makes nothing; a later one drops what is queued and waits for the core', async () => {
  const { runner, rows, run, runs, shorts } = open();
  const early = runner.ask(project, ['a', 'b']);
  runner.stop();
  await early;
  expect([rows(), runs.length]).toEqual(['a stopped, b stopped', 0]);

  const whole = runner.retry(['a', 'b']);
  const { answer } = await run(0);
  void runner.ask(project, ['c']);
  runner.stop();
  expect(shorts.renderBatchStop).toHaveBeenCalledOnce();
  expect(rows()).toBe('a baking, b wait, c stopped');
  answer(ended('a', { candidateId: 'b', reason: 'stopped' }));
  await whole;
  expect([rows(), runs.length]).toEqual(['a done, b stopped, c stopped', 1]);
});

test('a stop ends the preparation at once, and what it had asked for still reaches the project', async () => {
  const { editor, runner, rows, run, runs } = open();
  let arrive = () => {};
  const arrived = new Promise<void>((done) => {
    arrive = done;
  });
  slowStep.mockClear().mockImplementationOnce(async ({ onLooking }) => {
    onLooking!('a');
    await arrived;
    return { commands: [{ type: 'rename-clip', clipId: 'a', title: '번역한 제목' }] };
  });
  const stopped = runner.ask(project, ['a']);
  await vi.waitFor(() => expect(rows()).toBe('a looking'));
  runner.stop();
  await stopped;
  expect([rows(), slowStep.mock.lastCall![0].signal?.aborted]).toEqual(['a stopped', true]);
  void runner.retry(['a']);
  await run(0);
  arrive();
  await vi.waitFor(() => expect(editor.get().project.clips[0]!.title).toBe('번역한 제목'));
  expect([rows(), runs.length]).toEqual(['a baking', 1]);
});

test('a closed dialog and a busy core are no failures, and another project’s ask leaves a running batch alone', async () => {
  const { store, runner, rows, run, notices } = open();
  const closed = runner.ask(project, ['a']);
  await runner.ask({ ...project, id: 'other' });
  expect(store.get()).toMatchObject({ batch: { projectId: project.id }, note: { text: BATCH.busy } });
  (await run(0)).answer({ canceled: true });
  await closed;
  expect(store.get()).toEqual(NO_BATCH);

  const refused = runner.ask(project, ['a']);
  (await run(1)).answer({ canceled: false, busy: true, outputPaths: [], results: [], failed: [] });
  await refused;
  expect([rows(), store.get().note?.text, notices]).toEqual(['', BATCH.busy, []]);
});

test('a batch waits for the word times of its clips; after a stop it makes them as they are by then', async () => {
  const { editor, timing, runner, rows, run, runs, load } = open();
  timing.hold();
  const stopped = runner.ask(project, ['a']);
  runner.stop();
  await stopped;
  editor.dispatch({ type: 'set-title', clipId: 'a', title: { line1: '새 제목' } });
  load.mockResolvedValue({ ok: true, project: editor.get().project });
  editor.close();
  void runner.retry(['a']);
  await new Promise(setImmediate);
  expect([rows(), runs.length]).toEqual(['a wait', 0]);
  timing.release();
  expect((await run(0)).request.items![0]!.title?.line1).toBe('새 제목');
});

test('what a batch has not made when the application ends is offered at the next start, and made films stay', async () => {
  let unmade: UnmadeClips | null = null;
  const note = (next: UnmadeClips | null) => {
    unmade = next;
  };
  const before = open();
  rememberUnmade(before.store, note);
  void before.runner.ask(project, ['a', 'b', 'c'], 'en');
  const since = (await before.run(0)).request.runKey!;

  const next = open();
  const filmOf = (clipId: string, doneAt: number) => ({
    ...{ projectId: project.id, clipId, path: `/out/${clipId}.mp4`, url: 'url' },
    doneAt: new Date(doneAt).toISOString(),
  });
  const items = [filmOf('b', since - 1), filmOf('a', since + 1), { ...filmOf('c', since + 1), url: null }];
  const rendering = { kind: 'render', projectId: project.id, endedAt: null };
  const onJobs = vi.fn<(listener: (rows: unknown) => void) => () => void>(() => () => {});
  const bridge = {
    jobs: { get: async () => [rendering], onState: onJobs },
    project: { load: async () => ({ ok: true, project }) },
    shorts: {
      library: { list: async () => ({ ok: true, items }) },
      unmadeClips: { note },
    },
  } as never;
  const offered = offerUnmade(next.store, bridge, unmade!);
  await new Promise(setImmediate);
  expect(next.rows()).toBe('');
  onJobs.mock.calls[0]![0]([{ ...rendering, endedAt: 1 }]);
  await offered;
  expect(next.rows()).toBe('a done, b stopped, c stopped');

  // Exporting all clips again would write a second file for the first clip.
  await next.runner.ask(project);
  expect([next.store.get().isShown, next.runs.length]).toEqual([true, 0]);
  rememberUnmade(next.store, note);
  void next.runner.retry(['b', 'c']);
  const { request, answer } = await next.run(0);
  expect(request.numbers).toEqual([3, 4]);
  expect(next.store.get().batch!.translate).toEqual({ a: 'en', b: 'en', c: 'en' });
  answer(ended('bc'));
  await vi.waitFor(() => expect(next.rows()).toBe('a done, b done, c done'));
  expect(unmade).toBeNull();
});
