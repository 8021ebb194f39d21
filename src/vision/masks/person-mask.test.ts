/*
 * Tests how a mask is chosen for a cut, how a time leads to a frame, and how a series of PNGs is
 * split. Two small descriptions serve for the times: `plain` has an even rate, and `timed` adds
 * uneven frame times.
 */
import { expect, test } from 'vitest';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';
import {
  coverFor,
  MASK_VERSION,
  type PersonMaskMeta,
  personMaskFrameAt,
  pngFrameOffsets,
  startFrameFor,
} from './person-mask.ts';

const plain = {
  version: MASK_VERSION,
  fingerprint: 'f',
  start: 10,
  end: 11,
  fps: 4,
  frames: 4,
} as PersonMaskMeta;
/**
 * Its frames begin at 10, 10.1, 10.7 and 10.8 seconds.
 */
const timed = { ...plain, tb: '1/1000', t0: 10, ticks: [0, 100, 700, 800] };

test('the shortest mask of this source and recipe covers a cut', () => {
  const long = { ...plain, end: 20 };
  const metas = [long, { ...plain, version: 'old' }, { ...plain, fingerprint: 'g' }, plain];
  // Half a microsecond beyond the end is tolerated, a millisecond is not.
  expect(coverFor(metas, 'f', 10, 11.0000005)).toBe(plain);
  expect(coverFor(metas, 'f', 10, 11.001)).toBe(long);
  expect(coverFor(metas, 'f', 9, 11)).toBeNull();
});

test('a seek starts with the next frame, while the screen still shows the one before', () => {
  expect([9, 10.1004, 10.2, 12].map((second) => startFrameFor(timed, second))).toEqual([0, 1, 2, 3]);
  expect([9, 10.69, 10.7, 11].map((second) => personMaskFrameAt(timed, second))).toEqual([null, 1, 2, 3]);
  // Without ticks a frame lasts a quarter of a second, and the end gives the last frame.
  expect([10.24, 10.25, 11].map((second) => personMaskFrameAt(plain, second))).toEqual([0, 1, 3]);
});

test('a stream is taken apart into its pictures, and a damaged one is refused', () => {
  const pngs = ffmpeg(
    '-f',
    'lavfi',
    '-i',
    'color=s=8x8',
    '-frames:v',
    '2',
    '-c:v',
    'png',
    '-f',
    'image2pipe',
    '-',
  );
  const half = pngs.length / 2;
  expect(pngFrameOffsets(pngs)).toEqual([
    [0, half],
    [half, half],
  ]);
  // Cut within the last picture, cut near the start, and followed by a stray byte.
  for (const damaged of [pngs.subarray(0, -3), pngs.subarray(0, 30), Buffer.concat([pngs, Buffer.from('x')])])
    expect(pngFrameOffsets(damaged)).toBeNull();
});
