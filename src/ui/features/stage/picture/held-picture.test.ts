import { afterEach, expect, test, vi } from 'vitest';
import type { Surface } from './draw-plan.ts';
import { createHeldPicture } from './held-picture.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function heldPicture() {
  vi.useFakeTimers();
  const back = { canvas: {} };
  vi.stubGlobal('document', { createElement: () => ({ getContext: () => back }) });
  const target = { canvas: { width: 9, height: 16 }, drawImage: vi.fn() };
  const held = createHeldPicture(target as unknown as Surface);
  /** Draws a picture whose texts take this long. Returns whether it was visible at once. */
  const draw = (textMs: number) => {
    const isVisible = (held.surface() as unknown) === target;
    held.showWith(new Promise((done) => setTimeout(done, textMs)));
    return isVisible;
  };
  return { held, draw, shown: target.drawImage };
}

test('pictures wait for slow texts, and appear at once again when the texts are quick', async () => {
  const { held, draw, shown } = heldPicture();
  expect(draw(500)).toBe(true);
  expect(held.isBehind()).toBe(false);
  await vi.advanceTimersByTimeAsync(200);
  expect(held.isBehind()).toBe(true);
  await vi.advanceTimersByTimeAsync(300);

  expect([held.isBehind(), draw(10)]).toEqual([false, false]);
  expect([held.isBehind(), shown.mock.calls.length]).toEqual([true, 0]);
  await vi.advanceTimersByTimeAsync(10);
  expect([shown.mock.calls.length, draw(10)]).toEqual([1, true]);
});

test('texts that never come stop neither the pictures nor a paused stage', async () => {
  const { held, draw } = heldPicture();
  draw(1e9);
  await vi.advanceTimersByTimeAsync(200);
  expect(held.isBehind()).toBe(true);
  held.reset();
  expect([held.isBehind(), draw(1e9)]).toEqual([false, true]);
  await vi.advanceTimersByTimeAsync(4000);
  expect(held.isBehind()).toBe(false);
});
