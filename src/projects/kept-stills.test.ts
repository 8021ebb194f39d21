import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createKeptStills } from './kept-stills.ts';

test('a picture is taken once, and anew when another video lies in its place', async () => {
  const dir = await mkdtemp(join(tmpdir(), 'stills-'));
  const [video, kept] = [join(dir, 'video.mp4'), join(dir, 'kept')];
  await writeFile(video, 'one');
  const take = vi.fn(async (side: number) => Buffer.from(`picture ${take.mock.calls.length} of ${side}`));
  /** Opens another store on the same folder, as the next start of the application would. */
  const look = async (at: number, pixels: number) =>
    String(await createKeptStills(kept).stillOf(video, at, pixels, take));

  expect(await look(2, 500)).toBe('picture 1 of 640');
  // The picture is written in the background, so the test waits for it.
  await vi.waitFor(async () => expect(await readdir(kept)).toEqual([expect.not.stringContaining('tmp')]));
  expect(await look(2, 600)).toBe('picture 1 of 640');

  await writeFile(video, 'another');
  expect(await look(2, 500)).toBe('picture 2 of 640');
  take.mockResolvedValueOnce(Buffer.alloc(0));
  expect(await look(3, 500)).toBe('');
  expect(await look(3, 500)).not.toBe('');
  await rm(dir, { recursive: true, maxRetries: 5 });
});
