import sharp from 'sharp';
import { afterEach, expect, test, vi } from 'vitest';
import { ZERO_HASH } from '../../photo-stage/plan/photo-look.ts';
import {
  dhashOf,
  facesOf,
  lumaOf,
  motionSeries,
  personOf,
  sceneCuts,
  sharpnessOf,
  toneOf,
} from './measures.ts';
import { takenAtOfCreation, takenOf } from './taken.ts';

afterEach(() => vi.unstubAllEnvs());

const logOf = (...values: string[]) =>
  values.map((each) => `[Parsed_metadata_9 @ 0x55] lavfi.signalstats.${each}\n`).join('');
const grey = (width: number, height: number, at: (x: number, y: number) => number) =>
  Uint8Array.from({ length: width * height }, (_, index) => at(index % width, Math.floor(index / width)));

test('statistics become shares, and missing ones move nothing', () => {
  const log = logOf('YAVG=51', 'UAVG=0', 'VAVG=127.9', 'SATAVG=200');
  expect([lumaOf(log), toneOf(log)]).toEqual([0.2, { u: -0.5, v: 0, sat: 1 }]);
  expect([lumaOf(''), toneOf(logOf('UAVG=9', 'VAVG=9'))]).toEqual([0.5, { u: 0, v: 0, sat: 0.3 }]);
  expect(motionSeries(logOf('YDIF=0', 'YDIF=7.8e-05', 'YDIF=16', 'YDIF=80'))).toEqual([0, 0, 0.25, 1]);
});

test('a scene changes where the motion leaps, not where it trembles or stays high', () => {
  const around = (value: number, peak: number) =>
    Array.from({ length: 12 }, (_, at) => (at === 5 ? peak : value));
  const series = [around(0.02, 0.5), around(0, 0.09), around(0.3, 0.9), [0.9]];
  expect(series.map((each) => sceneCuts(each, 4))).toEqual([[1.25], [], [], []]);
});

test('sharpness and fingerprint', () => {
  const pictures = [
    grey(64, 64, (x) => 3 * x),
    grey(64, 64, (x) => 10 * (x % 2)),
    grey(64, 63, (x) => 99 * (x % 2)),
  ];
  expect(pictures.map(sharpnessOf)).toEqual([0, 0.2667, 0]);
  expect(dhashOf(grey(9, 8, (x, y) => Number(x === y)))).toBe('8040201008040201');
  expect(dhashOf(grey(9, 7, (x) => 9 - x))).toBe(ZERO_HASH);
});

test('faces are cut to the picture, and a speck is no person', () => {
  const box = { x: 0.9, y: -0.1, w: 0.3, h: 0.3 };
  expect(facesOf({ faces: [box, { ...box, x: 1.2 }, { ...box, h: Number.NaN }] })).toEqual([
    { x: 0.9, y: 0, w: 0.1, h: 0.2 },
  ]);
  expect(
    personOf(
      grey(20, 10, (x) => (x < 10 ? 255 : 127)),
      20,
      10,
    ),
  ).toEqual({ x: 0.25, y: 0.5 });
  expect(
    personOf(
      grey(20, 10, (x, y) => (x + y === 0 ? 255 : 0)),
      20,
      10,
    ),
  ).toBeNull();
});

test.each([
  ['2023:05:07 09:10:59', '2023-05-07', '2023-05-07T09:10:59'],
  ['2023:05:07 24:10:00', '2023-05-07', null],
  ['0000:00:00 00:00:00', null, null],
  ['2023:13:07 09:10:59', null, null],
])('a photo of %s', async (DateTimeOriginal, taken, takenAt) => {
  const create = { width: 8, height: 8, channels: 3, background: 'red' } as const;
  const jpeg = await sharp({ create }).withExif({ IFD2: { DateTimeOriginal } }).jpeg().toBuffer();
  expect(takenOf(jpeg)).toEqual({ taken, takenAt });
  expect(takenOf(jpeg.subarray(0, 60))).toEqual({ taken: null, takenAt: null });
});

test("a clip's time is local, and an unset clock tells none", () => {
  vi.stubEnv('TZ', 'Asia/Seoul');
  const told = ['2024-03-01T16:20:30.000000Z', '1970-01-01T00:00:00Z', 'soon', undefined];
  expect(told.map(takenAtOfCreation)).toEqual(['2024-03-02T01:20', null, null, null]);
});
