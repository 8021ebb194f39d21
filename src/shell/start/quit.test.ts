import { expect, test, vi } from 'vitest';
import { makeQuitWritesHandler } from './quit.ts';

const never = new Promise(() => {});

test('a quit waits once for the last saves, a failed one included, and then goes on', async () => {
  let save = () => {};
  const saved = new Promise<void>((done) => {
    save = done;
  });
  const quit = vi.fn();
  const pending = vi.fn(() => [saved, Promise.reject(new Error('disk full'))]);
  const onWillQuit = makeQuitWritesHandler({ quit, pending });
  const event = { preventDefault: vi.fn() };
  onWillQuit(event);
  expect(event.preventDefault).toHaveBeenCalledOnce();
  await new Promise((done) => setTimeout(done, 20));
  expect(quit).not.toHaveBeenCalled();
  save();
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce());
  onWillQuit(event);
  expect(event.preventDefault).toHaveBeenCalledOnce();
});

test('a quit waits neither for nothing nor for ever', async () => {
  const event = { preventDefault: vi.fn() };
  makeQuitWritesHandler({ quit() {}, pending: () => [] })(event);
  expect(event.preventDefault).not.toHaveBeenCalled();

  const quit = vi.fn();
  makeQuitWritesHandler({ quit, pending: () => [never], waitMs: 10 })(event);
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce());
});
