import { expect, onTestFinished, test, vi } from 'vitest';
import { countDown } from './count-down.ts';

test('neither a sleeping computer nor a closed window uses up the time, and the end of the signal isn’t its end', async () => {
  let now = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => clock.mockRestore());
  const stop = new AbortController();
  const happenings = [
    () => (now += 8 * 60 * 60_000),
    () => (isOpen = false),
    () => (isOpen = true),
    () => stop.abort(),
  ];
  let isOpen = true;
  const left: number[] = [];
  const onTick = (leftMs: number) => {
    left.push(leftMs);
    happenings.shift()?.();
  };
  expect(await countDown(5, { isSeen: () => isOpen, onTick })).toBe(true);
  expect(left).toEqual([5, 5, 5]);
  expect(await countDown(5, { signal: stop.signal, onTick })).toBe(false);
});
