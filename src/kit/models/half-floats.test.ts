import { expect, test } from 'vitest';
import { f16ToF32, f32ToF16 } from './half-floats.ts';

test('floats lose what half precision has no room for, and nothing else', () => {
  const halves = f32ToF16(Float32Array.of(1, 1.0007, -2.5, 65_536, 2 ** -24, 2 ** -25));
  expect([...halves]).toEqual([0x3c00, 0x3c00, 0xc100, 0x7c00, 1, 0]);
  expect([...f16ToF32(halves.subarray(1))]).toEqual([1, -2.5, Number.POSITIVE_INFINITY, 2 ** -24, 0]);
});
