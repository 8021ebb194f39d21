import { expect, test } from 'vitest';
import type { RequestEvent, RequestHandler, Win } from '#platform/types.ts';
import { createPersonSegmenter } from './person-segmenter.ts';
import { CHANNELS } from './segmenter-page.ts';

type Conduct = 'works' | 'hangs' | 'crashes' | 'cannot';
const frames = Array.from({ length: 17 }, (_, index) => Uint8Array.of(index, 0, 0, 0));

/**
 * Each fake window behaves as the next entry of `conducts` says. A working one returns the red channel of a frame as
 * its mask.
 */
function setUp(...conducts: Conduct[]) {
  const handlers = new Map<string, RequestHandler>();
  const open = new Set<Win['page']>();
  const batches: number[] = [];
  const ask = (sender: unknown, channel: string, ...args: unknown[]) =>
    handlers.get(channel)!({ sender } as RequestEvent, ...args);

  function createWindow(): Win {
    const conduct = conducts.shift();
    let onGone = () => {};
    const page = {
      on(_name: string, listener: () => void) {
        onGone = listener;
      },
      loadFile: async () => {},
      async run(script: string) {
        const id = /^__personSeg\("(.+)"\)$/.exec(script)?.[1];
        if (!id) return true;
        if (conduct === 'cannot') return -1;
        if (conduct === 'crashes') queueMicrotask(onGone);
        if (conduct !== 'works') return new Promise(() => {});
        const masks = (ask(page, CHANNELS.take, id) as { frames: Uint8Array[] }).frames.map((frame) =>
          frame.slice(0, 1),
        );
        expect(() => ask(page, CHANNELS.give, id, masks.slice(1))).toThrow('bad masks');
        batches.push(masks.length);
        return ask(page, CHANNELS.give, id, masks);
      },
    } as unknown as Win['page'];
    open.add(page);
    return { page, on() {}, destroy: () => open.delete(page) } as unknown as Win;
  }

  const requests = { handle: handlers.set.bind(handlers), remove: handlers.delete.bind(handlers) };
  const segmenter = createPersonSegmenter({
    createWindow,
    requests,
    pageFile: '',
    assetDir: '',
    timeoutMs: 50,
  });
  return { ...segmenter, ask, open, handlers, batches };
}

test('frames go in batches, past a window that hangs once; only that window is answered', async () => {
  const { segment, dispose, ask, open, handlers, batches } = setUp('hangs', 'works');
  expect((await segment(frames, 1, 1))?.map(([level]) => level)).toEqual([...frames.keys()]);
  expect(batches).toEqual([8, 8, 1]);
  const [page, ...others] = open;
  expect(others).toEqual([]);
  expect(() => ask({}, CHANNELS.asset, 'model')).toThrow('not from the segment window');
  expect(() => ask(page, CHANNELS.asset, 'constructor')).toThrow('unknown asset');
  expect(() => ask(page, CHANNELS.take, 'older')).toThrow('unknown job');
  dispose();
  expect([open.size, handlers.size]).toEqual([0, 0]);
});

test.each<[string, Conduct[]]>([
  ['timeout', ['hangs', 'hangs']],
  ['window-gone', ['crashes']],
  ['aborted', ['hangs']],
])('after "%s" the window is closed, and the next call gets a new one', async (code, conducts) => {
  const { segment, open } = setUp(...conducts, 'cannot');
  const hand = new AbortController();
  const running = segment(frames, 1, 1, hand.signal);
  if (code === 'aborted') hand.abort();
  await expect(running).rejects.toThrow(code);
  expect(open.size).toBe(0);
  expect(await segment(frames, 1, 1)).toBeNull();
});
