/*
 * Checks the order in which work enters the limited places, how a failure reaches the other jobs,
 * and that waiting outside `inTurn` holds no place. The jobs log what they do, so the tests
 * compare both the results and the order of events.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { type InTurn, sideBySide } from './side-by-side.ts';

test('the heaviest work enters first, and no more than there are places', async () => {
  const order: number[] = [];
  let running = 0;
  let most = 0;
  const job = (weight: number) => (inTurn: InTurn) =>
    inTurn(async () => {
      order.push(weight);
      running += 1;
      most = Math.max(most, running);
      await pause(5);
      running -= 1;
      return weight;
    }, weight);
  expect(await sideBySide(2, [1, 5, 3, 4].map(job))).toEqual([1, 5, 3, 4]);
  expect(order).toEqual([5, 4, 3, 1]);
  expect(most).toBe(2);
});

test('the first failure in order is the one that is told, and what stands behind it is stopped', async () => {
  const log: string[] = [];
  const jobs = [
    (inTurn: InTurn) => inTurn(() => pause(30).then(() => log.push('first ended'))),
    (inTurn: InTurn) => inTurn(() => pause(20).then(() => Promise.reject(new Error('second')))),
    (inTurn: InTurn) => inTurn(() => pause(5).then(() => Promise.reject(new Error('third')))),
    (inTurn: InTurn) =>
      inTurn((signal) => pause(10_000, 0, { signal }).catch(() => log.push('fourth stopped'))),
    (inTurn: InTurn) => inTurn(async () => log.push('fifth began')),
  ];
  // The third job fails after 5 ms and stops the fourth and fifth, but not the second, which fails
  // at 20 ms and stands earlier in order.
  await expect(sideBySide(4, jobs)).rejects.toThrow('second');
  expect(log).toEqual(['fourth stopped', 'first ended']);
});

test('a job that waits for another takes no place from it', async () => {
  let first: Promise<number> = Promise.resolve(0);
  const jobs = [
    (inTurn: InTurn) => {
      first = inTurn(async () => 1);
      return first;
    },
    async (inTurn: InTurn) => {
      // Jobs are called in order, so `first` is already the first job's promise. Awaited inside
      // `inTurn`, it would hold the only place forever.
      const before = await first;
      return inTurn(async () => before + 1, 9);
    },
  ];
  expect(await sideBySide(1, jobs)).toEqual([1, 2]);
});
