import { expect, test } from 'vitest';
import { angleCoversSpan, shownAngleSize } from '../cameras/angle-cover.ts';
import { buildClipSeekArgs } from './clip-seek.ts';

test('a cut is read from a sane place', () => {
  const args = (startSeconds: number, durationSeconds: number) =>
    buildClipSeekArgs('a.mp4', { startSeconds, durationSeconds }).join(' ');
  expect(args(-1, 0)).toBe('-ss 0 -i a.mp4 -t 0.05');
  // What a subtraction leaves would be written with an exponent, which ffmpeg refuses.
  expect(args(5.5e-17, 47 / 30)).toBe('-ss 0.000000000000000055 -i a.mp4 -t 1.5666666666666667');
});

test('a camera shows a cut only when it filmed all of it', () => {
  const span = { offset: 2, length: 100, startSeconds: 0, durationSeconds: 98.04 };
  expect(angleCoversSpan(span)).toBe(true);
  const not = [{ length: 0 }, { offset: -0.06 }, { durationSeconds: 98.06 }];
  expect(not.map((change) => angleCoversSpan({ ...span, ...change }))).toEqual([false, false, false]);
  expect(shownAngleSize(1920, 1080, 0.5625)).toEqual({ width: 1080, height: 1920 });
  expect(shownAngleSize(1920, 1080, 1.7778)).toEqual({ width: 1920, height: 1080 });
});
