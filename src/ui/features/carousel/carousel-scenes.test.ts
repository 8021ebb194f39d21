import { expect, test } from 'vitest';
import type { CaptionRow } from '#shared/render/caption-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { carouselResultLine, carouselSceneSeconds } from './carousel-scenes.ts';

const clip = sampleProject.clips[0]!;
const [first, second] = clip.segments[0]!.captions;

test('scenes lie in the middle of captions, never twice and never in a line that is cut out', () => {
  expect(carouselSceneSeconds(clip, 4)[0]).toBeCloseTo((first!.fromSeconds + first!.toSeconds) / 2, 1);
  const [cut, ...others] = clip.segments;
  const captions = cut!.captions.map((line) =>
    line === second ? { ...line, excluded: true as const } : line,
  );
  const scenes = carouselSceneSeconds({ ...clip, segments: [{ ...cut!, captions }, ...others] }, 99);
  expect(scenes.filter((at) => second!.fromSeconds <= at && at < second!.toSeconds)).toEqual([]);
  expect(new Set(scenes).size).toBe(scenes.length);
  expect(scenes.length).toBeGreaterThan(6);
  expect(scenes.length).toBeLessThanOrEqual(10);
});

test('no caption is shown on two photos, and a long one with each of its rows', () => {
  const long = { ...first!, fromSeconds: 0, toSeconds: 5 };
  const talk = { ...clip, segments: [{ ...clip.segments[0]!, captions: [long] }] };
  const rowsOf = (...rows: [number, number][]) =>
    rows.map(
      ([fromSeconds, toSeconds]) => ({ captionId: long.captionId, fromSeconds, toSeconds }) as CaptionRow,
    );
  expect(carouselSceneSeconds(talk, 4, rowsOf([0, 5]))).toEqual([2.5]);
  expect(carouselSceneSeconds(talk, 4, rowsOf([0, 1.5], [1.5, 5]))).toEqual([0.75, 3.25]);
});

test('a carousel that ended early tells what is saved', () => {
  expect(carouselResultLine({ ok: false, reason: 'cancelled', count: 2, first: '/01.png' }, 5)).toEqual({
    text: '그만뒀어요 · 5장 중 2장은 저장했어요',
    failed: false,
    first: '/01.png',
  });
});
