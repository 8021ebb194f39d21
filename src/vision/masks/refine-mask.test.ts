import { expect, test } from 'vitest';
import { refinePipeline } from './refine-mask.ts';

const [WIDTH, HEIGHT] = [40, 20];
const pictureOf = (level: (x: number, y: number) => number) =>
  Uint8Array.from({ length: WIDTH * HEIGHT }, (_, at) => level(at % WIDTH, Math.floor(at / WIDTH)));
const rgbaOf = (grey: Uint8Array) =>
  Uint8Array.from([...grey].flatMap((level) => [level, level, level, 255]));
const noise = (seed: number) => pictureOf((x, y) => (x * x * seed + y * 37 + x * y * 11) % 256);

function refineAll(rgba: Uint8Array, raws: Uint8Array[]) {
  const pipeline = refinePipeline(WIDTH, HEIGHT);
  return [...raws.map((raw) => pipeline.push(rgba, raw)), pipeline.finish()].filter((mask) => mask !== null);
}

test.each([
  { raw: [], refined: [] },
  { raw: [38], refined: [0] },
  { raw: [127], refined: [128] },
  { raw: [217], refined: [255] },
  { raw: [0, 255, 0], refined: [88, 128, 88] },
  { raw: [255, 0], refined: [168, 88] },
])('even masks of $raw become $refined, whatever the picture', ({ raw, refined }) => {
  const masks = refineAll(
    rgbaOf(noise(3)),
    raw.map((level) => pictureOf(() => level)),
  );
  expect(masks.map((mask) => [...new Set(mask)])).toEqual(refined.map((level) => [level]));
});

test('a mask of a busy picture is the guided filter, pixel by pixel', () => {
  const [grey, raw] = [noise(3), pictureOf((x, y) => Math.min(255, x * 6 + y))];
  const meanOf = (value: (at: number) => number) =>
    Array.from(grey, (_, centre) => {
      const isNear = (at: number) =>
        Math.abs((at % WIDTH) - (centre % WIDTH)) <= 6 &&
        Math.abs(Math.floor(at / WIDTH) - Math.floor(centre / WIDTH)) <= 6;
      const box = [...grey.keys()].filter(isNear);
      return box.reduce((sum, at) => sum + value(at), 0) / box.length;
    });
  const [I, p] = [(at: number) => Math.fround(grey[at]! / 255), (at: number) => raw[at]! / 255];
  const [meanI, meanP, meanII, meanIP] = [
    I,
    p,
    (at: number) => I(at) ** 2,
    (at: number) => I(at) * p(at),
  ].map(meanOf);
  const a = (at: number) =>
    (meanIP![at]! - meanI![at]! * meanP![at]!) / (meanII![at]! - meanI![at]! ** 2 + 0.001);
  const [meanA, meanB] = [meanOf(a), meanOf((at) => meanP![at]! - a(at) * meanI![at]!)];
  const expected = grey.map((_, at) => {
    const level = Math.round((meanA[at]! * I(at) + meanB[at]!) * 255);
    const clamped = Math.max(0, Math.round(((level - 38) * 255) / 179));
    return Math.min(255, Math.round(clamped / 8) * 8);
  });
  expect(refineAll(rgbaOf(grey), [raw])).toEqual([expected]);
});
