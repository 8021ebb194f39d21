import { expect, test } from 'vitest';
import { cleanVideoPlace, normalizeSourceCrop, rotatedAlign } from './orientation.ts';

test('hand-set aligns follow the picture around and come back after four quarter turns', () => {
  expect(rotatedAlign({ alignX: 30 }, 90)).toEqual({ alignY: 30 });
  expect(rotatedAlign({ alignX: 30 }, 90, true)).toEqual({ alignY: 70 });
  expect(rotatedAlign({ alignX: 30, zoom: 2 }, -90)).toEqual(rotatedAlign({ alignX: 30, zoom: 2 }, 270));
  let part = { alignX: 30, alignY: 70 };
  for (let turn = 0; turn < 4; turn++) part = rotatedAlign(part, 90);
  expect(part).toEqual({ alignX: 30, alignY: 70 });
});

test('a source crop keeps enough of the picture and lies inside it', () => {
  const cases: [object, boolean][] = [
    [{ x: 0, y: 0, w: 0.5, h: 0.69 }, false],
    [{ x: 0, y: 0, w: 0.5, h: 0.7 }, true],
    [{ x: 0, y: 0, w: 1, h: 1 }, false],
    [{ x: 0.5, y: 0, w: 0.6, h: 1 }, false],
    [{ x: 0, y: 0, w: Number.NaN, h: 1 }, false],
  ];
  for (const [box, kept] of cases) expect(normalizeSourceCrop(box) !== null).toBe(kept);
});

test('a free place has exactly its three fields', () => {
  expect(cleanVideoPlace({ x: 0.12345, y: 1, size: 0.555 })).toEqual({ x: 0.123, y: 1, size: 0.56 });
  expect(cleanVideoPlace({ x: 0.5, y: 0.5, size: 0.1 })).toBeNull();
  expect(cleanVideoPlace({ x: 0.5, y: 0.5, size: 1, w: 1 })).toBeNull();
});
