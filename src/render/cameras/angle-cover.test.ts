/*
 * Checks the camera coverage rule just inside and just outside its tolerance.
 */
import { expect, test } from 'vitest';
import { angleCoversSpan } from './angle-cover.ts';

// Offset 2 plus 98.04 ends at 100.04, within 100.05; 98.06 ends at 100.06, too late.
test('a camera shows a cut only when it filmed all of it', () => {
  const span = { offset: 2, length: 100, startSeconds: 0, durationSeconds: 98.04 };
  expect(angleCoversSpan(span)).toBe(true);
  const not = [{ length: 0 }, { offset: -0.06 }, { durationSeconds: 98.06 }];
  expect(not.map((change) => angleCoversSpan({ ...span, ...change }))).toEqual([false, false, false]);
});
