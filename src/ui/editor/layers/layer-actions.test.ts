import { expect, test } from 'vitest';
import type { Clip, Layer } from '#shared/project/project-types.ts';
import {
  type LayerActionId,
  layerActionCommand,
  layerActions,
  planSpread,
  wholeClipSpan,
} from './layer-actions.ts';
import { layerFrameRect } from './layer-boxes.ts';

const clipOf = (id: string, seconds: number, ...layers: Layer[]) =>
  ({
    id,
    segments: seconds ? [{ id: 'cut', sourceStart: 0, sourceEnd: seconds, captions: [] }] : [],
    design: { layers },
  }) as unknown as Clip;
const base = { from: 1, to: 4, x: 0.1, y: 0.1 };
const picture: Layer = { ...base, id: 'picture', kind: 'image', path: '/a.png', w: 0.4 };
const text: Layer = { ...base, id: 'text', kind: 'text', text: '가' };
const mosaic: Layer = { ...base, id: 'mosaic', kind: 'blur', w: 0.3, h: 0.2 };
const factsOf = (clip: Clip, layer: Layer) => ({ clip, layer, box: layerFrameRect(layer, '9:16') });

test('front and back pass only a layer that can be covered', () => {
  const clip = clipOf('a', 10, picture, text, { ...mosaic, id: 'later', from: 5, to: 6 }, mosaic);
  const step = (id: LayerActionId, layer: Layer) => layerActionCommand(id, factsOf(clip, layer));
  expect(step('front', picture)).toMatchObject({ toIndex: 3 });
  expect(step('back', mosaic)).toMatchObject({ toIndex: 0 });
  expect([step('front', text), step('back', text)]).toEqual([null, null]);
});

test('each kind has its actions, blocked where they would change nothing', () => {
  const rows = (layer: Layer, locked = false) =>
    layerActions({
      ...factsOf(clipOf('a', 10, layer), layer),
      locked,
      spread: { targets: [], skipped: 0 },
      clipCount: 1,
    })
      .slice(2)
      .map(({ id, block }) => (block ? `${id}:${block}` : id))
      .join(' ');
  expect(rows(text, true)).toBe('centerX:locked centerY:locked whole:locked');
  expect(rows({ ...mosaic, x: 0.35, y: 0.4 })).toBe('centerX:centered centerY:centered home:at-home whole');
  expect(rows({ ...picture, fill: true })).toBe('centerX:filled centerY:filled fit fill flip home whole');
  expect(rows({ ...base, id: 'rain', kind: 'effect', effect: 'rain', color: 'white' })).toBe('whole');
  const tall = layerActionCommand('fit', { ...factsOf(clipOf('a', 10), picture), hPerW: 2 });
  expect(tall).toMatchObject({ patch: { x: 0.25, y: 0, w: 0.5 } });
});

test('the whole clip is turned on, and off to the span before or to one at the playhead', () => {
  const clip = clipOf('a', 10);
  const whole = { ...text, from: 0, to: 10 };
  expect(wholeClipSpan(text, clip, 0)).toEqual({ patch: { from: 0, to: 10 }, remember: { from: 1, to: 4 } });
  expect(wholeClipSpan(whole, clip, 9, { from: 1, to: 4 })?.patch).toEqual({ from: 1, to: 4 });
  expect(wholeClipSpan(whole, clip, 9, { from: 1, to: 14 })?.patch).toEqual({ from: 7, to: 10 });
  expect(wholeClipSpan(whole, clipOf('b', 2), 0)?.patch).toEqual({ from: 0, to: 1 });
  expect(wholeClipSpan(text, clipOf('c', 0), 0)).toBeNull();
});

test('a copy fits into each other clip that is not empty and lacks it', () => {
  const { x, y } = text;
  const clips = [
    clipOf('a', 10, text),
    clipOf('short', 3.5),
    clipOf('empty', 0),
    clipOf('has', 9, { ...text, id: 'x' }),
    clipOf('has it elsewhere', 9, { ...text, y: 0.7, found: { at: { x, y: 0.7 }, wanted: { x, y } } }),
  ];
  expect(planSpread(clips, clips[0]!, text)).toEqual({
    targets: [{ clipId: 'short', span: { from: 0.5, to: 3.5 } }],
    skipped: 3,
  });
});

test.each([
  [0, 10, [0, 30], [0, 4]],
  [2, 10, [2, 30], [0, 4]],
  [7, 10, [27, 30], [1, 4]],
  [6, 9, [6, 9], [1, 4]],
])(
  'a copy of what lasts from %d to %d of 10 seconds has the same place in other clips',
  (from, to, ...spans) => {
    const clips = [clipOf('a', 10), clipOf('long', 30), clipOf('short', 4)];
    const { targets } = planSpread(clips, clips[0]!, { ...text, from, to });
    expect(targets.map(({ span }) => [span.from, span.to])).toEqual(spans);
  },
);
