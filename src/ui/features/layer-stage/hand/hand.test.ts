import { expect, it } from 'vitest';
import { type Clip, type Layer, MAX_LAYERS } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { controlOfKey } from '#ui/editor/controls/keys.ts';
import { pickedOnStage } from '#ui/editor/layers/shown-layers.ts';
import { followClip, playhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { LAYER_CONTROLS } from '../layer-controls.ts';
import { pasteLayer } from './paste-layer.ts';
import { movedLayer, resizedLayer, snapLinesOf } from './place-drag.ts';

// No other test may use this id, since the sizes of new layers are kept by id and test files share a process.
const at = { id: 'original', from: 2, to: 4, x: 0.1, y: 0.1 };
const picture: Layer = { ...at, kind: 'image', path: '/a.png', w: 0.4 };
const box = { x: 0.1, y: 0.1, w: 0.4, h: 0.2 };
/** The layer's position is the middle of its upper edge. */
const text: Layer = { ...at, kind: 'text', text: '글', x: 0.3, size: 60, align: 'center' };
const snap = { ...snapLinesOf([{ x: 0, y: 0.62, w: 1, h: 0.3 }]), distance: { x: 0.02, y: 0.02 } };

it('moves a box inside the frame, and lets its middle and edges catch', () => {
  expect(movedLayer(text, box, { x: 0.19, y: 0.33 }, snap)).toMatchObject({
    patch: { x: 0.5, y: 0.42 },
    lines: { x: 0.5, y: 0.62 },
  });
  expect(movedLayer(text, box, { x: 0.19, y: 0 }).patch).toMatchObject({ x: 0.49, y: 0.1 });
  expect(movedLayer(text, box, { x: -1, y: 1 }).patch).toMatchObject({ x: 0.2, y: 0.8 });
  // A layer that reaches over the frame's edge stays there, but can't be moved further out.
  const over = { ...box, h: 0.95 };
  expect(movedLayer(picture, over, { x: 0, y: 0.1 }).patch).toMatchObject({ y: 0.1 });
});

it('sizes each kind from its upper left corner, within its limits', () => {
  const by = { x: 0.2, y: 0.1 };
  expect(resizedLayer(picture, box, by).patch).toMatchObject({ w: 0.6 });
  expect(resizedLayer(picture, box, { x: 5, y: 5 }).patch).toMatchObject({ w: 0.9 });
  expect(resizedLayer(text, box, by).patch).toMatchObject({ size: 90, x: 0.4 });
  expect(resizedLayer(text, box, { x: -5, y: -5 }).patch).toMatchObject({ size: 24 });
  const mosaic: Layer = { ...at, ...box, kind: 'blur' };
  expect(resizedLayer(mosaic, box, { x: -5, y: 0.31 }, snap).patch).toEqual({ w: 0.03, h: 0.52 });
});

it('pastes at the playhead and in sight, or says why not', () => {
  const credit: Layer = { ...at, kind: 'motion', template: 'source', lines: ['바다'] };
  const paste = (layer: Layer, layers: Layer[] = [], more: object = {}, spannedClip = false) => {
    const clip: Clip = { ...sampleProject.clips[0]!, design: { layers } };
    const view = { x: 0, y: 0, w: 1, h: 1 };
    return pasteLayer(
      { layer, projectId: 'p', spannedClip },
      { projectId: 'p', clip, at: 9, id: 'copy', view, ...more },
    );
  };
  expect(paste(picture)).toEqual({ layer: { ...picture, id: 'copy', from: 8, to: 10 } });
  expect(paste(picture, [picture], {}, true)).toMatchObject({ layer: { from: 0, to: 10, x: 0.14 } });
  expect(paste(text, [text], {}, true)).toMatchObject({ layer: { x: 0.3, y: expect.closeTo(0.145, 3) } });
  expect(paste(picture, [], { view: { x: 0.6, y: 0, w: 0.4, h: 1 } })).toMatchObject({ layer: { x: 0.6 } });
  expect(paste(picture, Array(MAX_LAYERS).fill(text))).toEqual({ why: 'full' });
  expect(paste(credit, [credit])).toEqual({ why: 'hasCredit' });
  expect(paste(credit, [], { projectId: 'other' })).toEqual({ why: 'creditElsewhere' });
});

it('takes the arrows only while the playhead is on the chosen layer, also before the stage has drawn a jump', () => {
  editor.open(edited(sampleProject, { type: 'add-layer', clipId: 'clip', layer: picture }));
  editor.pick({ kind: 'layer', id: 'original' });
  const unfollow = followClip(editor, playhead);
  pickedOnStage.set({ box });
  const press = {
    key: 'ArrowRight',
    code: '',
    shiftKey: true,
    altKey: false,
    metaKey: false,
    ctrlKey: false,
  };
  const moves = (seconds: number) => {
    playhead.seek(seconds);
    return controlOfKey(LAYER_CONTROLS, press, false) !== null;
  };
  expect([moves(3), moves(0), moves(4)]).toEqual([true, false, true]);
  unfollow();
});
