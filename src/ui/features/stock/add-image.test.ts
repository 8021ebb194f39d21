import { afterEach, expect, test, vi } from 'vitest';
import type { AiCreateResult } from '#ai/create/requests.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { takeReceived } from '#ui/features/ai-make/make-runner.ts';
import { addImage } from './add-image.ts';

afterEach(() => vi.unstubAllGlobals());

test('a picture asked for in words is laid in once, whether the press or the background receives it', async () => {
  const create = vi.fn<() => Promise<AiCreateResult>>(async () => ({ ok: false, reason: 'late' }));
  const features = async () => ({ on: ['image'], made: {}, pending: [] });
  const assets = { listAll: async () => [] };
  vi.stubGlobal('qxDesktop', { shorts: { ai: { features, create }, assets } });
  const kept = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
  editor.open(sampleProject);
  const { project } = editor.get();
  const clip = editor.get().clip!;
  const press = async () => {
    const step = { intent: 'image-add', text: '', args: { subject: '고양이', via: 'ai' } } as const;
    const context = { project, clip, cutsLocked: false, layersLocked: false };
    const done = await addImage(step, context);
    if ('commands' in done) editor.dispatchAll(done.commands);
  };
  const asset = { kind: 'layers', name: 'cat', file: 'cat.png', path: '/cat.png' } as const;
  const result: AiCreateResult = { ok: true, status: 'done', asset, jobId: 'job' };
  const arrive = () => takeReceived({ kind: 'image', option: 'basic', prompt: '고양이', result });
  const pictures = () => editor.get().project.clips[0]!.design.layers?.length ?? 0;

  await press();
  expect(pictures()).toBe(0);
  await arrive();
  expect(pictures()).toBe(1);
  await arrive();
  expect(pictures()).toBe(1);

  create.mockResolvedValue(result);
  await Promise.all([press(), arrive()]);
  expect(pictures()).toBe(2);
});
