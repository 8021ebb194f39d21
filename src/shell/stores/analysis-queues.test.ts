import { expect, test } from 'vitest';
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
