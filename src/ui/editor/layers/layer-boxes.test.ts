import { expect, it } from 'vitest';
import type { ImageLayer, Layer } from '#shared/project/project-types.ts';
import {
  defaultLayerRect,
  layerFrameRect,
  layerPixelRect,
  nudgeNewLayer,
  snapResizeRect,
  wayClear,
} from './layer-boxes.ts';

const picture: ImageLayer = {
  id: 'a',
  kind: 'image',
  path: '/a.png',
  from: 0,
  to: 3,
  x: 0.6,
  y: 0.14,
  w: 0.34,
};

it('lands new pictures and videos inside every frame', () => {
  expect(defaultLayerRect('image', '9:16', 9)).toEqual({ x: 0.6, y: 0.14, w: 0.34 });
  for (const kind of ['image', 'video'] as const) {
    for (const aspect of ['16:9', '1:1', '4:3'] as const) {
      for (const ratio of [0.3, 1, 2.5, 8]) {
        const place = defaultLayerRect(kind, aspect, ratio);
        const { x, y, w, h } = layerFrameRect({ ...picture, kind, ...place } as Layer, aspect, { ratio });
        const edges = [x, y, 1 - x - w, 1.005 - y - h];
        expect(Math.min(...edges), `${kind} ${aspect} ${ratio}`).toBeGreaterThanOrEqual(0);
      }
    }
  }
});

it('covers the box that is drawn', () => {
  const frame = { width: 900, height: 1600 };
  const boxes = (layer: Layer, measures = {}) => layerPixelRect(layer, frame, measures);
  expect(boxes(picture, { ratio: 2 }).h).toBeCloseTo(0.3825);
  expect(boxes({ ...picture, round: true }, { ratio: 2 }).h).toBeCloseTo(0.34 * 0.5625);
  expect(boxes({ ...picture, fill: true })).toEqual({ x: 0, y: 0, w: 1, h: 1 });
  const text: Layer = { id: 't', kind: 'text', text: '글', from: 0, to: 1, x: 0.5, y: 0.5 };
  expect(boxes(text, { text: { offsetX: -0.1, offsetY: 0, w: 0.2, h: 0.05 } })).toMatchObject({
    x: 0.4,
    w: 0.2,
  });
});

it('keeps a layer from hiding behind another, as far as there is room', () => {
  const again = { ...picture, id: 'b' };
  expect(nudgeNewLayer(again, [picture], '9:16')).toMatchObject({ x: 0.64, y: 0.18 });
  expect(nudgeNewLayer({ ...again, from: 3, to: 4 }, [picture], '9:16')).toMatchObject({ x: 0.6 });
  const atEdge = { ...picture, x: 0.66 };
  expect(nudgeNewLayer({ ...atEdge, id: 'b' }, [atEdge], '9:16')).toMatchObject({ x: 0.66, y: 0.18 });
  const blur: Layer = { id: 'c', kind: 'blur', from: 0, to: 1, x: 0, y: 0, w: 0.1, h: 0.1 };
  expect(nudgeNewLayer(blur, [{ ...blur, id: 'd' }], '9:16')).toBe(blur);
});

it('makes room below or above what is taken, where there is any', () => {
  const box = { x: 0.3, y: 0.2, w: 0.4, h: 0.1 };
  const row = (y: number, h = 0.1) => ({ x: 0, y, w: 1, h });
  const room = { top: 0.1, bottom: 0.8 };
  expect(wayClear(box, [row(0.3), { ...row(0.2), w: 0.3 }], room)).toBe(0);
  expect(wayClear(box, [row(0.18), row(0.32)], room)).toBeCloseTo(0.23);
  expect(wayClear({ ...box, y: 0.7 }, [row(0.7)], room)).toBeCloseTo(-0.11);
  expect(wayClear(box, [row(0.1, 0.65)], room)).toBe(null);
});

it('snaps the edges that are pulled, and never below the smallest side', () => {
  const rect = { x: 0.1, y: 0.1, w: 0.38, h: 0.19 };
  const lines = { xs: [0.5], ys: [0.3] };
  const near = { x: 0.03, y: 0.03 };
  const free = snapResizeRect(rect, lines, near, { minSide: 0.05 });
  expect(free).toEqual({ rect: { x: 0.1, y: 0.1, w: 0.4, h: 0.2 }, lines: { x: 0.5, y: 0.3 } });
  const fixed = snapResizeRect(rect, lines, near, { ratio: 0.5, minSide: 0.05 });
  expect(fixed).toEqual({ rect: { x: 0.1, y: 0.1, w: 0.4, h: 0.2 }, lines: { x: null, y: 0.3 } });
  expect(snapResizeRect(rect, lines, near, { ratio: 0.5, minSide: 0.3 }).rect).toBe(rect);
});
