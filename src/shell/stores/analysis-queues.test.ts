import { expect, test, vi } from 'vitest';
import { createAnalysisQueues } from './analysis-queues.ts';

test('the segmenter window lives from the first mask to the last', async () => {
  const log: string[] = [];
  const queues = createAnalysisQueues(() => {
    log.push('open');
    return { dispose: () => void log.push('close') };
  });
  const make = (name: string) =>
    queues.personMaskQueue.run(() =>
      queues.heavyFinderTurn.run(() => {
        queues.sharedPersonSegmenter();
        log.push(name);
      }),
    );
  await Promise.all([make('a'), make('b')]);
  await expect.poll(() => queues.personMaskQueue.idle()).toBe(true);
  await make('c');
  const hand = new AbortController();
  queues.personMaskControllers.set('p', hand);
  queues.stopPersonMasks();
  expect(hand.signal.aborted).toBe(true);
  expect(log).toEqual(['open', 'a', 'b', 'close', 'open', 'c', 'close']);
});

test('a kept segmenter serves the next picture, and closes when none comes', async () => {
  vi.useFakeTimers();
  const dispose = vi.fn();
  const open = vi.fn(() => ({ dispose }));
  const queues = createAnalysisQueues(open);
  for (let picture = 0; picture < 3; picture += 1) {
    await queues.personMaskQueue.run(async () => {
      queues.sharedPersonSegmenter();
      queues.keepPersonSegmenter(1000);
    });
    await vi.advanceTimersByTimeAsync(900);
  }
  expect([open.mock.calls.length, dispose.mock.calls.length]).toEqual([1, 0]);
  await vi.advanceTimersByTimeAsync(200);
  expect(dispose).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
