import { afterEach, expect, test, vi } from 'vitest';
import type { AiCreateResult } from '#ai/create/requests.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { takeReceived } from '#ui/features/ai-make/make-runner.ts';
import { addImage } from './add-image.ts';

afterEach(() => vi.unstubAllGlobals());

const asset = { kind: 'layers', name: 'cat', file: 'cat.png', path: '/cat.png' } as const;
const result: AiCreateResult = { ok: true, status: 'done', asset, jobId: 'job' };

function setUp() {
  const create = vi.fn<() => Promise<AiCreateResult>>(async () => ({ ok: false, reason: 'late' }));
  const features = async () => ({ on: ['image'], made: {}, pending: [] });
  const assets = { listAll: vi.fn(async (): Promise<object[]> => [asset]) };
  vi.stubGlobal('qxDesktop', { shorts: { ai: { features, create }, assets } });
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  editor.open(sampleProject);
  const ask = () =>
    addImage(
      { intent: 'image-add', text: '', args: { subject: '고양이', via: 'ai' } },
      { project: editor.get().project, clip: editor.get().clip!, cutsLocked: false, layersLocked: false },
    );
  return { create, ask, assets };
}

test('a picture asked for in words is laid in once, whether the press or the background receives it', async () => {
  const { create, ask } = setUp();
  const press = async () => {
    const done = await ask();
    if ('commands' in done) editor.dispatchAll(done.commands);
  };
  const arrive = () => takeReceived({ kind: 'image', option: 'basic', prompt: '고양이', result });
  const pictures = () => editor.get().project.clips[0]!.design.layers?.length ?? 0;

  playhead.settle(10 as PlayedSeconds, 6 as PlayedSeconds);
  await press();
  expect(pictures()).toBe(0);
  // Its scene now begins the film.
  editor.dispatch({ type: 'remove-segment', clipId: 'clip', segmentId: 'a' });
  await arrive();
  expect(pictures()).toBe(1);
  expect(editor.get().clip!.design.layers).toMatchObject([{ from: 1 }]);
  await arrive();
  expect(pictures()).toBe(1);

  create.mockResolvedValue(result);
  await Promise.all([press(), arrive()]);
  expect(pictures()).toBe(2);
});

test('a picture lies inside of a film that was cut meanwhile, and one without a place is made again only when it was deleted', async () => {
  const { create, ask, assets } = setUp();
  playhead.settle(10 as PlayedSeconds, 9 as PlayedSeconds);
  create.mockImplementationOnce(async () => {
    editor.dispatch({ type: 'remove-segment', clipId: 'clip', segmentId: 'b' });
    return result;
  });
  for (const _ of ['first', 'again']) {
    const done = await ask();
    expect(done).toMatchObject({ commands: [{ type: 'add-layer', layer: { path: '/cat.png', to: 5 } }] });
    if ('giveBack' in done) done.giveBack?.();
  }
  expect(create).toHaveBeenCalledOnce();
  assets.listAll.mockResolvedValue([]);
  await ask();
  expect(create).toHaveBeenCalledTimes(2);
});
