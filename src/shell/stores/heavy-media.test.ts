import { expect, test } from 'vitest';
import { createHeavyLock } from '#kit/heavy-lock.ts';
import { createHeavyMedia } from './heavy-media.ts';

test('a render counts while it waits behind a still, and no more when it has failed', async () => {
  const heavy = createHeavyMedia(createHeavyLock());
  let finish = () => {};
  const drawn = new Promise<void>((done) => {
    finish = done;
  });
  const still = heavy.withHeavyMediaLock(() => drawn);
  const render = heavy.withShortRender(() => Promise.reject(new Error('no')));
  expect(heavy.shortRendersActive()).toBe(1);
  finish();
  await still;
  await expect(render).rejects.toThrow('no');
  expect(heavy.shortRendersActive()).toBe(0);
});
