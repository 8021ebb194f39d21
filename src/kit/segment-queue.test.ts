/*
 * Takes one queue through a running, a cancelled, a failing and a finished job, and checks its
 * size and idle callback on the way.
 */
import { expect, test, vi } from 'vitest';
import { createSegmentQueue } from './segment-queue.ts';

test('a waiting job leaves at once and never starts; the others keep their order', async () => {
  const onIdle = vi.fn();
  const queue = createSegmentQueue({ onIdle });
  const seen: string[] = [];
  let finish = () => {};
  const job = (name: string) => () => void seen.push(name);
  const first = queue.run(() => new Promise<void>((done) => (finish = done)));
  const stop = new AbortController();
  const leaving = queue.run(job('leaving'), stop.signal);
  const failing = queue.run(() => {
    throw new Error('no');
  });
  const last = queue.run(job('last'), AbortSignal.timeout(60_000));
  expect(queue.size()).toBe(4);
  stop.abort();
  await expect(leaving).rejects.toMatchObject({ code: 'aborted', message: 'aborted' });
  expect(queue.size()).toBe(3);
  expect(onIdle).not.toHaveBeenCalled();
  // The awaits above let the first job start and replace the empty `finish`.
  finish();
  await first;
  await expect(failing).rejects.toThrow('no');
  await last;
  // `last` settles a few microtasks before the queue clears its running state, so the idle state
  // is polled.
  await expect.poll(() => queue.idle()).toBe(true);
  expect(onIdle).toHaveBeenCalledTimes(1);
  await expect(queue.run(job('late'), AbortSignal.abort())).rejects.toMatchObject({ code: 'aborted' });
  expect(seen).toEqual(['last']);
});
