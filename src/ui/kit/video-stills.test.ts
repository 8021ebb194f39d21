import { expect, test, vi } from 'vitest';
import { createStillQueue } from './video-stills.ts';

function setUp() {
  const log: string[] = [];
  const gone = new Set<string>();
  const broken = new Set<string>();
  let source = { url: '', duration: 10, currentTime: 0, readyState: 0 };
  const release = vi.fn();
  const queue = createStillQueue({
    open: (url: string) => {
      if (source.url !== url) source = { url, duration: 10, currentTime: 0, readyState: 0 };
      return source;
    },
    waitFor: async (of, event) => {
      if (broken.has(of.url)) return false;
      if (event === 'seeked') log.push('seek');
      of.readyState = 2;
      return true;
    },
    paint: (of, target: string) => {
      log.push(`${target} ${of.url} ${of.currentTime}`);
      return true;
    },
    isShown: (target) => !gone.has(target),
    release,
    idleMs: 0,
  });
  return { queue, log, gone, broken, release };
}

test('frames are painted one after the other, and never sought twice', async () => {
  const { queue, log, release } = setUp();
  const painted = await Promise.all([
    queue.draw('a', 4, 'one'),
    queue.draw('a', 4.03, 'two'),
    queue.draw('a', 12, 'three'),
  ]);
  expect(painted).toEqual([true, true, true]);
  expect(log).toEqual(['seek', 'one a 4', 'two a 4', 'seek', 'three a 9.9']);
  await vi.waitFor(() => expect(release).toHaveBeenCalledTimes(1));
});

test('what is gone, broken or wants another frame holds nobody up', async () => {
  const { queue, log, gone, broken } = setUp();
  gone.add('left');
  broken.add('bad');
  const painted = await Promise.all([
    queue.draw('bad', 1, 'one'),
    queue.draw('a', 1, 'left'),
    queue.draw('a', 2, 'moved'),
    queue.draw('a', 3, 'moved'),
  ]);
  expect(painted).toEqual([false, false, false, true]);
  expect(log).toEqual(['seek', 'moved a 3']);
});
