/*
 * Checks both kinds of time limit with fake timers. A mocked `performance.now` that jumps ahead of
 * them stands for a computer that slept.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startLimit, TimeLimitError, withTimeLimit } from './time-limit.ts';

afterEach(() => void vi.useRealTimers());

test('a transfer ends when nothing arrives any more, however long it has taken', async () => {
  vi.useFakeTimers();
  let arrive = () => {};
  const transfer = withTimeLimit(100, undefined, (signal, restart) => {
    arrive = restart;
    return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
  });
  const end = vi.fn();
  transfer.catch(end);
  // Five pieces take 450 ms, far beyond the limit of 100, but each gap is only 90.
  for (let piece = 0; piece < 5; piece += 1) {
    await vi.advanceTimersByTimeAsync(90);
    arrive();
  }
  expect(end).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  expect(end).toHaveBeenCalledWith(expect.any(TimeLimitError));
});

test('an answer that arrived while the computer slept is still read', async () => {
  vi.useFakeTimers();
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  const answer = withTimeLimit(100, undefined, async (signal) => {
    await new Promise((read) => setTimeout(read, 101));
    return signal.aborted ? 'lost' : 'read';
  });
  // The limit's timer fires at 100, one millisecond before the answer. Because of the jump it
  // grants another moment instead of aborting.
  clock.mockReturnValue(80_000);
  await vi.advanceTimersByTimeAsync(101);
  expect(await answer).toBe('read');
  clock.mockRestore();
});

test('a program gets its whole time again after the computer slept', () => {
  vi.useFakeTimers();
  const end = vi.fn();
  startLimit(100, end);
  // The jump comes after the start, so the expiry at 100 restarts the timer, and the one at 200
  // calls `end`.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(80_000);
  vi.advanceTimersByTime(199);
  expect(end).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(end).toHaveBeenCalledOnce();
  clock.mockRestore();
});
