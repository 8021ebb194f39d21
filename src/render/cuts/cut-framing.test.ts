import { expect, test } from 'vitest';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { faceFramingAt } from '../cameras/angle-framing.ts';
import { computeFaceFramings } from './cut-framing.ts';

const SIZE = { width: 1080, height: 1920 };
const FACE = { cx: 0.25, cy: 0.4, h: 0.2, aspect: 16 / 9 };
const cut = (startSeconds: number, endSeconds: number, more: Partial<PlanSegment> = {}): PlanSegment => ({
  id: `${startSeconds}`,
  startSeconds,
  endSeconds,
  durationSeconds: endSeconds - startSeconds,
  text: '',
  purpose: '',
  captions: [],
  face: FACE,
  ...more,
});

test('follows a face as the viewer sees it, and no face of another picture', () => {
  const cuts = [
    cut(0, 5),
    cut(5, 9, { mirror: true }),
    cut(9, 12, { mirror: true, faceInAngle: true, angle: { path: '/b.mp4', offset: 0 } }),
    cut(12, 15, { face: undefined }),
  ];
  const framingsOf = (faceFollow?: 'track' | 'punch') =>
    computeFaceFramings(cuts, { faceFollow, layout: 'top-gradient' }, SIZE);
  const [first, mirrored, angle, none] = framingsOf('track');
  expect(first!.alignX).toBeLessThan(30);
  expect(mirrored).toEqual({ ...first, alignX: 100 - first!.alignX });
  expect([angle, none]).toEqual([first, null]);
  expect(framingsOf('punch')[1]!.zoom).toBeGreaterThan(mirrored!.zoom);
  expect(framingsOf()).toEqual([null, null, null, null]);
});

test.each([1, 1.5, 2])('at speed %f, each frame of the film shows the person in its own shot', (speed) => {
  const frame = {
    alignX: 10,
    shots: [12.367, 14.04].map((start, index) => ({ start, alignX: 90 - 40 * index })),
  };
  const [framing, late] = computeFaceFramings(
    [cut(10.21, 15, { frame }), cut(13, 15, { frame })],
    { speed },
    SIZE,
  );
  for (let middle = speed / 60; middle < 4.7; middle += speed / 30) {
    const shot = frame.shots.findLast(({ start }) => start <= 10.21 + middle) ?? frame;
    expect(faceFramingAt(framing!, middle - speed / 60)!.alignX).toBeCloseTo(shot.alignX);
  }
  expect(late!.alignX).toBe(90);
});

test('pieces of one cut share one way of the window', () => {
  const faceTrack = Array.from({ length: 41 }, (_, index) => [10 + index / 4, 0.2 + index / 70, 0.4, 0.2]);
  const track: Partial<PlanSegment> = { faceTrack, faceTrackGaps: [], faceTrackRange: [10, 20] };
  const framingsOf = (...cuts: PlanSegment[]) =>
    computeFaceFramings(cuts, { faceFollow: 'smooth', layout: 'top-gradient' }, SIZE);
  const [whole] = framingsOf(cut(10, 20, track));
  const [before, after, still] = framingsOf(cut(10, 13, track), cut(15, 20, track), cut(30, 32));
  for (const [piece, from] of [
    [before, 0],
    [after, 5],
  ] as const) {
    for (const second of [0, 1.3, 2.9]) {
      const expected = faceFramingAt(whole!, from + second)!;
      expect(faceFramingAt(piece!, second)!.alignX).toBeCloseTo(expected.alignX, 1);
    }
  }
  expect(after!.alignX).toBeGreaterThan(before!.alignX + 10);
  expect(still).not.toHaveProperty('path');
});

test('the window goes on where the user split a recording, and begins anew in another shot', () => {
  const rows = (from: number, to: number, shift = 0) =>
    Array.from({ length: (to - from) * 4 + 1 }, (_, index) => {
      const seconds = from + index / 4;
      return [seconds, 0.2 + (seconds - 10) / 20 + shift, 0.4, 0.2];
    });
  const tracked = (from: number, to: number, shift?: number) =>
    cut(from, to, { faceTrack: rows(from, to, shift), faceTrackGaps: [], faceTrackRange: [from, to] });
  const jumpAfter = (...cuts: [PlanSegment, PlanSegment]) => {
    const framings = computeFaceFramings(cuts, { faceFollow: 'smooth', layout: 'top-gradient' }, SIZE);
    return Math.abs(faceFramingAt(framings[0]!, 5)!.alignX - framings[1]!.alignX);
  };
  expect(jumpAfter(tracked(10, 15), tracked(15, 20))).toBeLessThan(0.2);
  expect(jumpAfter(tracked(10, 15), tracked(15, 20, 0.2))).toBeGreaterThan(20);
});
