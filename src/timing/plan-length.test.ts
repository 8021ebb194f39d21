import { expect, test } from 'vitest';
import { requestedOf, summarizeTrimModes } from './plan-length.ts';

const plan = (ranges: [number, number][], playbackSpeed = 1) => ({
  segments: ranges.map(([startSeconds, endSeconds]) => ({ startSeconds, endSeconds })),
  durationSeconds: ranges.reduce((sum, [start, end]) => sum + end - start, 0),
  playbackSpeed,
});

test('a level is told by its length and by the places it leaves out', () => {
  const off = plan(
    [
      [10, 20],
      [20.0000005, 30],
    ],
    1.25,
  );
  const normal = plan(
    [
      [10.5, 19.6],
      [20.4, 29.8],
    ],
    1.25,
  );
  const light = plan([[9.8, 29.951]], 1.25);
  const modes = summarizeTrimModes({ off, light, normal })?.modes;
  expect(modes?.normal).toEqual({ seconds: expect.closeTo(14.8, 6), deltaSeconds: -1.2, places: 3 });
  expect(modes?.off).toEqual({ seconds: expect.closeTo(16, 6), deltaSeconds: 0, places: 0 });
  // The level widened one cut, and the 49 ms that it removed are too short to count as a place.
  expect(modes?.light).toMatchObject({ deltaSeconds: 0.121, places: 0 });
  expect(summarizeTrimModes({ off, light })).toBe(null);
});

test('the length that was asked for counts each cut at its own rate', () => {
  const segments = [
    { sourceStartSeconds: 0, sourceEndSeconds: 3, speed: 1.5 },
    { sourceStartSeconds: 5, sourceEndSeconds: 9 },
  ];
  expect(requestedOf({ candidate: { id: 'c', segments } })).toEqual({ clipId: 'c', seconds: 6 });
  expect(requestedOf({})).toEqual({ seconds: 0 });
});
