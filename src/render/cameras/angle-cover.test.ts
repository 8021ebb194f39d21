import { expect, test } from 'vitest';
import { angleCoversSpan, shownAngleSize } from './angle-cover.ts';

test('a camera shows a cut only when it filmed all of it', () => {
  const span = { offset: 2, length: 100, startSeconds: 0, durationSeconds: 98.04 };
  expect(angleCoversSpan(span)).toBe(true);
  const not = [{ length: 0 }, { offset: -0.06 }, { durationSeconds: 98.06 }];
  expect(not.map((change) => angleCoversSpan({ ...span, ...change }))).toEqual([false, false, false]);
  expect(shownAngleSize(1920, 1080, 0.5625)).toEqual({ width: 1080, height: 1920 });
  expect(shownAngleSize(1920, 1080, 1.7778)).toEqual({ width: 1920, height: 1080 });
});
