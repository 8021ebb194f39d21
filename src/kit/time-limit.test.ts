import { afterEach, expect, test, vi } from 'vitest';
import { TimeLimitError, withTimeLimit } from './time-limit.ts';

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
  for (let piece = 0; piece < 5; piece += 1) {
    await vi.advanceTimersByTimeAsync(90);
    arrive();
  }
  expect(end).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  expect(end).toHaveBeenCalledWith(expect.any(TimeLimitError));
});
