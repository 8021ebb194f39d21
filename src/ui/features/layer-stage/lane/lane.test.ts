import { expect, it } from 'vitest';
import { timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { layerSecondAt, movedSpan, partsOn } from './lane-times.ts';
import { layerRows } from './layer-rows.ts';

const span = (from: number, to: number) => ({ from, to });

it('gives layers that overlap rows of their own, and no layers no lane', () => {
  expect(layerRows([span(4, 6), span(0, 5), span(5, 8), span(1, 2)]).rows).toEqual([1, 0, 0, 1]);
  expect(layerRows().height).toBe(0);
});

it('lays a span on the ruler of the played clip and of the source, and reads it back', () => {
  const segments = [
    { id: 'late', sourceStart: 10, sourceEnd: 14 },
    { id: 'early', sourceStart: 2, sourceEnd: 6 },
  ];
  const [clip] = edited(
    { ...sampleProject, clips: [] },
    { type: 'add-clip', clipId: 'clip', title: '', segments },
    { type: 'set-design', clipId: 'clip', design: { speed: 2 } },
  ).clips;
  const [output, source] = [timelineAxis(clip!, 'output'), timelineAxis(clip!, 'source')];
  expect(partsOn(output, clip!, span(3, 20))).toEqual([span(1.5, 4)]);
  expect(partsOn(source, clip!, span(3, 5))).toEqual([span(13, 14), span(2, 3)]);
  expect([layerSecondAt(output, clip!, 1.5), layerSecondAt(source, clip!, 3)]).toEqual([3, 5]);
});

it('moves a span inside its clip, caught by the end that is nearer to a candidate', () => {
  const moved = (by: number) => movedSpan(span(2, 4), by, 10, [3.1, 4.95, 10.05], 0.2);
  expect(moved(1)).toEqual({ patch: span(2.95, 4.95), snapped: 4.95 });
  expect(moved(6.1)).toEqual({ patch: span(8, 10), snapped: null });
  expect(moved(-9)).toEqual({ patch: span(0, 2), snapped: null });
});
