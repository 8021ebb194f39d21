import { expect, test, vi } from 'vitest';
import { registerFeatures } from './register.ts';
import { runStartUp } from './start-up.ts';

test('the page is drawn when all is known that decides where things stand, and waits for nothing else', async () => {
  vi.stubGlobal('qxDesktop', undefined);
  const order: string[] = [];
  const answer = () => new Promise((told) => setTimeout(told));
  registerFeatures([
    {
      startUp: [
        { id: 'endless', order: 1, run: () => new Promise(() => {}) },
        { id: 'broken', order: 2, holdsPicture: true, run: () => Promise.reject(new Error('no answer')) },
        { id: 'places', order: 3, holdsPicture: true, run: () => answer().then(() => order.push('known')) },
      ],
    },
  ]);
  await runStartUp().then(() => order.push('drawn'));
  expect(order).toEqual(['known', 'drawn']);
});
