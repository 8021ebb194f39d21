import { expect, test } from 'vitest';
import { shownAspect, shownSize } from './shown-picture.ts';

const stream = { width: 1440, height: 1080, sample_aspect_ratio: '4:3' };

test.each([
  ['a camcorder stores narrow pixels', stream, { width: 1920, height: 1080 }],
  [
    'a phone stores its upright videos lying',
    { ...stream, side_data_list: [{}, { rotation: -90 }] },
    { width: 1080, height: 1920 },
  ],
  ['a video can stand on its head', { ...stream, tags: { rotate: '180' } }, { width: 1920, height: 1080 }],
])('%s', (_name, told, size) => {
  expect(shownSize(told)).toEqual(size);
  expect(shownAspect(told)).toBeCloseTo(size.width / size.height);
});

test('a sound has no size', () => {
  expect([shownSize({ height: 1080 }), shownAspect(undefined)]).toEqual([null, null]);
});
