import { expect, test } from 'vitest';
import { divideBody, encodersAtOnce } from './stretches.ts';

const GB = 2 ** 30;

test('a smaller machine encodes fewer stretches at once', () => {
  const table: [cores: number, gigabytes: number, places: number][] = [
    [8, 24, 4],
    [32, 64, 4],
    [4, 8, 2],
    [8, 4, 2],
    [2, 2, 1],
    [1, 1, 1],
  ];
  for (const [cores, gigabytes, places] of table)
    expect(encodersAtOnce({ cores, memory: gigabytes * GB }), `${cores} ${gigabytes}`).toBe(places);
});

test('long cuts are shared by the encoders, and the stretches have each picture of the film once', () => {
  const seconds = (...cuts: number[]) => cuts.map((length) => length * 30);
  const partsFor = (cuts: number[], speed: number) => {
    const stretches = divideBody(cuts, { speed, frameRate: 30, places: 4 });
    let next = 0;
    for (const { played } of stretches) {
      expect(played.at).toBe(next);
      next += played.frames;
    }
    expect(next).toBe(Math.round(cuts.reduce((sum, frames) => sum + frames, 0) / speed));
    return cuts.map((_frames, cut) => stretches.filter((stretch) => stretch.cut === cut).length);
  };
  expect(partsFor(seconds(60), 1)).toEqual([4]);
  expect(partsFor(seconds(6, 14, 8, 12, 9, 11), 1)).toEqual([1, 1, 1, 1, 1, 1]);
  expect(partsFor(seconds(40, 20), 1)).toEqual([3, 1]);
  expect(partsFor(seconds(2, 3, 2, 3), 1.25)).toEqual([1, 1, 1, 1]);
  expect(partsFor([1, 1, 1, 700], 2)).toEqual([1, 0, 1, 4]);
});
