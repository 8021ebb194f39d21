import { expect, onTestFinished, test, vi } from 'vitest';
import { countDown } from './count-down.ts';

test('a sleeping computer doesn’t use up the time, a slowed one still ends, and the signal isn’t its end', async () => {
  let now = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => clock.mockRestore());
  const stop = new AbortController();
  const happenings = [() => (now += 8 * 60 * 60_000), () => {}, () => stop.abort()];
  const left: number[] = [];
  const onTick = (leftMs: number) => {
    left.push(leftMs);
    happenings.shift()?.();
  };
  expect(await countDown(5, { onTick })).toBe(true);
  expect(left).toEqual([5, 5]);
  expect(await countDown(5, { signal: stop.signal, onTick })).toBe(false);
  const slowed = countDown(5, { onTick: () => (now += 10_000) });
  expect(await slowed).toBe(true);
});
