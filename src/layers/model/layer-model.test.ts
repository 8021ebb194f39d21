import { expect, test } from 'vitest';
import type { Layer } from '#shared/project/project-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { getBlurGeometry } from './blur-geometry.ts';
import { drawableLayers } from './layer-model.ts';
import { remapLayerTimes } from './layer-times.ts';
import { frameAssExtras, layersAtMoment } from './layers-at-moment.ts';

const span = { from: 1, to: 2, x: 0, y: 0 };
const clean = (...layers: unknown[]) =>
  drawableLayers(readPayload({ layers }).layers, { isAllowed: (path) => path === '/ok' });

test.each<[object, object]>([
  [
    {
      kind: 'text',
      text: ' 글',
      size: 200,
      opacity: 0.456,
      fontFamily: 'A, {B}\\  C',
      anim: 'spin',
      bold: 1,
    },
    { text: ' 글', size: 120, fontFamily: 'A B C', opacity: 0.46 },
  ],
  [
    { kind: 'text', text: '글', opacity: 1, outline: { color: 'ink', width: 20 }, shadow: { depth: 3 } },
    { text: '글', size: 48, outline: { color: 'ink', width: 16 } },
  ],
  [
    { kind: 'image', path: '/ok', w: '0.5', pinned: true, anim: 'pop', animated: { frames: 7, fps: 25 } },
    {
      pinned: true,
      path: '/ok',
      w: 0.5,
      opacity: 1,
      anim: 'pop',
      animated: { frames: 7, fps: 25, seconds: 0.28 },
    },
  ],
  [
    { kind: 'video', path: '/ok', w: 3, opacity: null, start: -4 },
    { path: '/ok', w: 1, opacity: 0, start: 0 },
  ],
  [
    { kind: 'effect', effect: 'rain', blend: 'constructor', rate: 3, opacity: 0, loop: 'true' },
    { effect: 'rain', color: 'white', opacity: 0.1, rate: 2 },
  ],
  [
    { kind: 'rank', items: [{ label: ' ' }, null, { label: '가', value: '3' }, { label: '나', value: 'x' }] },
    { items: [{ label: '가', value: 3 }, { label: '나' }], color: 'yellow' },
  ],
  [
    {
      kind: 'motion',
      template: 'comment',
      lines: [' 가  나', ''],
      hide: ['likes', 'x', 'date'],
      kicker: '다',
      still: true,
    },
    { template: 'comment', theme: 'ink', lines: ['가 나'], hide: ['date', 'likes'] },
  ],
  [
    { kind: 'motion', template: 'intro-neon', theme: 'red', hide: ['likes'], look: 'tiktok', kicker: ' 다' },
    { template: 'intro-neon', theme: 'red', lines: [], kicker: '다' },
  ],
])('a layer is rebuilt field by field: %j', (sent, kept) => {
  const { kind } = sent as Layer;
  expect(JSON.stringify(clean({ ...sent, ...span }).layers)).toBe(
    JSON.stringify([{ kind, ...span, ...kept }]),
  );
});

test('what can not be drawn is dropped, and only files and the limit are told of', () => {
  const mosaic = { ...span, kind: 'blur' };
  const silent = [
    null,
    { ...mosaic, kind: 'toString' },
    { ...mosaic, from: 2 },
    { ...mosaic, from: -2, to: 0 },
    { ...span, kind: 'text', text: ' \n' },
    { ...span, kind: 'effect', effect: 'Rain' },
    { ...span, kind: 'rank', items: [] },
    { ...span, kind: 'motion', template: 'intro-unknown' },
  ];
  expect(clean(...silent)).toEqual({ layers: [], warnings: [] });
  expect(clean({ ...span, kind: 'image', path: '/no' }, { ...span, kind: 'video' })).toEqual({
    layers: [],
    warnings: ['layer-unavailable'],
  });
  expect(
    drawableLayers(readPayload({ layers: [{ ...span, kind: 'image', path: '/ok' }] }).layers).layers,
  ).toEqual([]);
  const twenty = Array(20).fill(mosaic);
  expect(clean(...twenty).warnings).toEqual([]);
  expect(clean(...twenty, mosaic)).toMatchObject({ layers: { length: 20 }, warnings: ['layer-limit'] });
});

test('a mosaic stays inside the frame, with a radius that ffmpeg takes', () => {
  const box = { x: 0.99, y: 0.1, w: 0.2, h: 0.1, strength: 3 };
  expect(getBlurGeometry(box, 1080, 1920)).toEqual({
    cropW: 216,
    cropH: 192,
    cropX: 864,
    cropY: 192,
    radius: 45,
  });
  expect(getBlurGeometry(box, 720, 1280).radius).toBe(30);
  expect(getBlurGeometry({ ...box, w: 0.02, h: 0.02 }, 1080, 1920)).toMatchObject({
    cropW: 22,
    cropH: 38,
    radius: 4,
  });
  expect(getBlurGeometry({ ...box, w: 0 }, 1080, 1920)).toMatchObject({ cropW: 4, radius: 1 });
});

test('layers stay on their scenes when cuts are split, dropped, widened and sped up', () => {
  const cuts = [
    { id: 'a', sourceStartSeconds: 10, sourceEndSeconds: 20 },
    { id: 'gone', sourceStartSeconds: 30, sourceEndSeconds: 32.0004 },
    { sourceStartSeconds: 40, sourceEndSeconds: 50, speed: 2 },
  ];
  const pieces = [
    { id: 'a-cue-1', startSeconds: 10, endSeconds: 14 },
    { id: 'a-cue-2', startSeconds: 14.5, endSeconds: 20 },
    { id: 'segment-3', startSeconds: 39, endSeconds: 50, rate: 2 },
  ];
  const cases = [
    [5, 8, 4.5, 7.5],
    [4.2, 5, 4, 4.5],
    [1, 4.2, 1, 4],
    [10.5, 11, 9.5, 9.5],
    [11, 13, 9.5, 11],
    // The time counts as being on the border 0.4 ms later, so the layer also covers the extension of the cut.
    [12, 99, 9.5, 15],
    [12.5, 17, 10.5, 15],
    [18, 19, 15, 15],
  ] as const;
  const moved = remapLayerTimes(
    cases.map(([from, to]) => ({ from: from as number, to: to as number })),
    cuts,
    pieces,
  );
  expect(moved.map(({ from, to }) => [from, to])).toEqual(cases.map((times) => times.slice(2)));
});

test('a still takes the layers that are on, as far as they have come', () => {
  const { layers } = clean(
    { from: 3, to: 5, kind: 'video', path: '/ok', start: 10 },
    { from: 3, to: 5, kind: 'image', path: '/ok', anim: 'spin' },
    { from: 4, to: 5, kind: 'text', text: '글' },
  );
  expect(layersAtMoment(layers, 3.3, 2)).toMatchObject([
    { from: 0, to: 2, start: 10.3 },
    { from: 0, to: 2, animatedSince: 0.3 },
  ]);
  expect([2.9995, 5.0005, 5.002].map((at) => layersAtMoment(layers, at, 2)?.length)).toEqual([
    2,
    3,
    undefined,
  ]);
  expect(frameAssExtras(layers, 3.3)).toEqual({});
  expect(frameAssExtras(layers, 4.5)).toEqual({ layers: [layers[2]], freezeLayersAt: 4.5 });
});
