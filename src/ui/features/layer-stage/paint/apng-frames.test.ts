import { afterEach, expect, it, vi } from 'vitest';
import { createApngFrameCache } from './apng-frames.ts';

afterEach(() => vi.unstubAllGlobals());

it('decodes only the frame last asked for, and closes every frame, also one that comes too late', async () => {
  const decodes: { index: number; image: { close(): void }; finish(): void }[] = [];
  vi.stubGlobal('fetch', async () => new Response('bytes'));
  vi.stubGlobal(
    'ImageDecoder',
    class {
      tracks = {};
      close() {}
      decode = ({ frameIndex: index }: { frameIndex: number }) =>
        new Promise((done) => {
          const image = { close: vi.fn() };
          decodes.push({ index, image, finish: () => done({ image }) });
        });
    },
  );
  const frames = createApngFrameCache(() => {});
  expect(frames.frameAt('a', 0)).toBeNull();
  await expect.poll(() => decodes.length).toBe(1);
  for (const index of [1, 2, 3]) frames.frameAt('a', index);
  decodes[0]!.finish();
  await expect.poll(() => decodes.map(({ index }) => index)).toEqual([0, 3]);
  expect(frames.frameAt('a', 3)).toBe(decodes[0]!.image);

  frames.dispose();
  decodes[1]!.finish();
  await vi.waitFor(() => {
    for (const { image } of decodes) expect(image.close).toHaveBeenCalledOnce();
  });
});
