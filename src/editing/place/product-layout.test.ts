import { expect, test } from 'vitest';
import type { Clip } from '#shared/project/project-types.ts';
import { focusSpans, framingForBox, productLayout, spanFocusCommands } from './product-layout.ts';

const product = { cx: 0.6, cy: 0.5, w: 0.1, h: 0.2 };
const face = { cx: 0.3, cy: 0.4, h: 0.2, aspect: 16 / 9 };
const frame = { sourceAspect: 16 / 9, size: { width: 1080, height: 1920 } };

test('the window of a product moves away from the face, as long as the product fits', () => {
  const alignX = (box: typeof product, cx?: number) =>
    framingForBox(box, 9 / 8, 16 / 9, cx === undefined ? null : { cx }).alignX;
  expect([alignX(product, 0.9), alignX(product), alignX(product, 0.3)]).toEqual([57, 63, 70]);
  const wide = { ...product, w: 0.62 };
  expect(alignX(wide, 0.3)).toBe(alignX(wide));
});

test('a product stands alone without a face, and above one in its longest place', () => {
  const places = [
    { from: 0, to: 3, ...product, cx: 0.8 },
    { from: 3, to: 10, ...product },
  ];
  const found = { product, away: [{ from: 4, to: 6 }], places };
  const alone = productLayout({ ...frame, found });
  expect(alone).toMatchObject({ design: { layout: 'top-gradient', dualFrame: null }, spans: [], places: [] });
  expect(productLayout({ ...frame, found, mirror: true }).design?.videoAlignX).toBe(
    100 - alone.design!.videoAlignX!,
  );

  const both = productLayout({ ...frame, found, face });
  expect(both.design?.dualFrame?.top).toEqual(framingForBox(product, 9 / 8, 16 / 9, face));
  expect(both.places.map(({ top }) => top?.alignX)).toEqual([96, undefined]);
  expect(both.spans).toEqual([{ from: 4, to: 6, focus: 'bottom' }]);
  expect(productLayout({ ...frame, found: { ...found, reason: 'few' } }).design).toBeUndefined();
});

test('spans merge, split cuts away from their ends, and leave a focus that was set by hand', () => {
  const bottom = [
    [2, 3],
    [3.5, 9.9],
    [14, 16],
  ].map(([from, to]) => ({ from: from!, to: to! }));
  const spans = focusSpans([{ from: 15, to: 17 }], bottom);
  expect(spans.map(Object.values)).toEqual([
    [2, 9.9, 'bottom'],
    [15, 17, 'top'],
  ]);
  const segments = [
    { id: 'a', sourceStart: 0, sourceEnd: 10, focus: 'top', focusAuto: true },
    { id: 'b', sourceStart: 20, sourceEnd: 25, focus: 'top' },
  ];
  expect(spanFocusCommands({ id: 'c', design: {}, segments } as Clip, spans, () => 'new')).toMatchObject([
    { type: 'split-segment', segmentId: 'a', atSourceSeconds: 2 },
    { segmentId: 'a', focus: null },
    { segmentId: 'new', focus: 'bottom', auto: true },
  ]);
});
