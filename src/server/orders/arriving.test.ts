import { expect, test } from 'vitest';
import { createArriving } from './arriving.ts';

test('a failure is tried again, what is ordered during the last round gets another one, and quitting ends all', async () => {
  const rounds = [
    () => Promise.reject(new Error('ENOSPC')),
    async () => false,
    async () => {
      // Somebody orders after this round has looked for orders.
      arriving.fetchLater();
      return true;
    },
    async () => true,
    async () => {
      arriving.stopAll();
      return false;
    },
  ];
  const arriving = createArriving(() => rounds.shift()!(), { firstMs: 1, longestMs: 1 });
  arriving.fetchLater();
  await arriving.idle();
  expect(rounds).toHaveLength(1);
  arriving.fetchLater();
  await arriving.idle();
  arriving.fetchLater();
  await arriving.idle();
  expect(rounds).toEqual([]);
});
