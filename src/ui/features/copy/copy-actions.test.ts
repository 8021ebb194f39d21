import { expect, test, vi } from 'vitest';
import { copyTextLayer } from '#editing/copy/copy-results.ts';
import { MAX_LAYERS } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { paidRequest } from '../../../../test/fixtures/paid-answers.ts';
import { writeTexts } from './copy-actions.ts';

test('written texts reach their scenes, although the clip was cut and another one opened meanwhile', async () => {
  const texts = [1, 7].map((at) => ({ at, seconds: 1, text: `${at}초`, look: 'plain' }));
  const generate = async () => {
    editor.dispatch({ type: 'remove-segment', clipId: 'clip', segmentId: 'a' });
    editor.openClip('other');
    return { ok: true, result: { texts } };
  };
  vi.stubGlobal('qxDesktop', { shorts: { copy: { generate } } });
  const segments = [{ id: 'c', sourceStart: 0, sourceEnd: 5 }];
  editor.open(edited(sampleProject, { type: 'add-clip', clipId: 'other', title: '다른 클립', segments }));
  await writeTexts(editor.get().clip!, { tone: 'auto', frequency: 'some' });
  const [clip, other] = editor.get().project.clips;
  expect(clip!.design.layers).toMatchObject([{ text: '7초', from: 2, to: 3 }]);
  expect(other!.design.layers ?? []).toEqual([]);
});

test('a written text stays out where its line was corrected meanwhile', async () => {
  const texts = [1, 7].map((at) => ({ at, seconds: 1, text: `${at}초`, look: 'plain' }));
  const generate = async () => {
    editor.dispatch({ type: 'edit-caption-text', clipId: 'clip', captionId: 'a-w0', text: '3,800원이에요' });
    return { ok: true, result: { texts } };
  };
  vi.stubGlobal('qxDesktop', { shorts: { copy: { generate } } });
  editor.open(sampleProject);
  await writeTexts(editor.get().clip!, { tone: 'auto', frequency: 'some' });
  expect(editor.get().clip!.design.layers).toMatchObject([{ text: '7초' }]);
});

test('texts that the clip has are not added again after a restart', async () => {
  let made = 0;
  const generate = async () => {
    made += 1;
    return { ok: true, result: { texts: [{ at: made, seconds: 1, text: `${made}`, look: 'plain' }] } };
  };
  const { ask, orders, reload } = paidRequest('/api/copy', generate);
  vi.stubGlobal('qxDesktop', { shorts: { copy: { generate: ask } }, orders });
  editor.open(sampleProject);
  const press = () => writeTexts(editor.get().clip!, { tone: 'auto', frequency: 'many' });
  await press();
  reload();
  await press();
  expect(editor.get().clip!.design.layers).toMatchObject([{ text: '1' }, { text: '2' }]);
});

test('texts without room come with the next press for the same, once there is room', async () => {
  const texts = [1, 2, 3].map((at) => ({ at, seconds: 1, text: `${at}초`, look: 'plain' }));
  const generate = vi.fn(async () => ({ ok: true, result: { texts } }));
  vi.stubGlobal('qxDesktop', { shorts: { copy: { generate } } });
  editor.open(sampleProject);
  const clipId = 'clip';
  const layer = (at: number) => ({
    ...copyTextLayer(editor.get().clip!, { id: `own-${at}`, text: '글', from: 0, to: 1 }, 'hook'),
  });
  editor.dispatchAll(
    Array.from({ length: MAX_LAYERS - 1 }, (_, at) => ({ type: 'add-layer', clipId, layer: layer(at) })),
  );
  const press = () => writeTexts(editor.get().clip!, { tone: 'auto', frequency: 'some' });
  expect(await press()).toEqual({ value: 1 });
  editor.dispatchAll([0, 1, 2].map((at) => ({ type: 'remove-layer', clipId, layerId: `own-${at}` })));
  expect([await press(), generate.mock.calls.length]).toEqual([{ value: 2 }, 1]);
  expect(editor.get().clip!.design.layers).toMatchObject([
    ...Array(MAX_LAYERS - 4).fill({}),
    ...texts.map(({ text }) => ({ text })),
  ]);
});

test('texts for a clip that was deleted meanwhile are there for the next press, and the one after asks anew', async () => {
  const texts = [{ at: 1, seconds: 1, text: '바다', look: 'plain' }];
  const generate = vi.fn(async () => ({ ok: true, result: { texts } }));
  const { ask, orders } = paidRequest('/api/copy', generate);
  vi.stubGlobal('qxDesktop', { shorts: { copy: { generate: ask } }, orders });
  editor.open(sampleProject);
  const press = () => writeTexts(editor.get().clip!, { tone: 'auto', frequency: 'few' });
  const pressed = press();
  editor.dispatch({ type: 'remove-clip', clipId: 'clip' });
  expect(await pressed).toHaveProperty('failure');
  editor.undo();
  expect([await press(), generate.mock.calls.length]).toEqual([{ value: 1 }, 1]);
  await press();
  expect(generate).toHaveBeenCalledTimes(2);
});
