import { mkdtempSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { NewVideoRow } from '#channel/watch/requests.ts';
import { createSermonScreen } from './sermon-screen.ts';

const DAY_MS = 24 * 60 * 60_000;
const nameOf = (videoId: string) => videoId.replace(/_+$/, '');
const rowOf = (name: string, at: number): NewVideoRow => ({
  channelId: `UC${'a'.repeat(22)}`,
  channelTitle: '교회',
  videoId: name.padEnd(11, '_'),
  title: name,
  publishedAt: new Date(1e12 - at * 1000).toISOString(),
});

/** A string instead of a record is the error for reading that video. */
function setUp(videos: Record<string, Record<string, unknown> | string>) {
  const userDataDir = mkdtempSync(join(tmpdir(), 'sermon-screen-'));
  onTestFinished(() => rm(userDataDir, { recursive: true, force: true, maxRetries: 9 }));
  const world = { now: 1e12, reads: [] as string[] };
  const readMetadata = async (link: string) => {
    const name = nameOf(link.slice(-11));
    world.reads.push(name);
    const video = videos[name] ?? {};
    if (typeof video === 'string') throw new Error(video);
    return video;
  };
  return {
    world,
    /** Checks each video after a restart. Returns the announced ones. */
    async check(...names: string[]) {
      world.reads = [];
      const screen = createSermonScreen({ userDataDir, readMetadata }, () => world.now);
      const rows = [...(await screen.sort(names.map(rowOf))), ...(await screen.recheck())];
      world.now += 1000;
      return rows.map(({ title }) => title);
    },
    held: () =>
      JSON.parse(readFileSync(join(userDataDir, 'church-sermon-held.json'), 'utf8')).held.map(
        ({ row }: { row: NewVideoRow }) => row.title,
      ),
  };
}

test('a scheduled stream waits until it can be watched, and a short video is never announced', async () => {
  const videos = {
    sunday: { live_status: 'is_upcoming' } as Record<string, unknown>,
    song: { duration: 599 },
    talk: { duration: 600 },
  };
  const { check, held, world } = setUp(videos);
  expect(await check('sunday', 'song', 'talk')).toEqual(['talk']);
  expect(world.reads).toEqual(['sunday', 'song', 'talk']);
  videos.sunday = { duration: 5400 };
  expect([await check(), await check(), held()]).toEqual([['sunday'], [], []]);
});

test("only the video's own failures count against it, and nothing waits beyond ten days", async () => {
  const { check, held, world } = setUp({
    hidden: 'ERROR: Private video',
    soon: 'ERROR: This live event will begin in 2 days',
    offline: 'ERROR: Temporary failure in name resolution',
  });
  for (let round = 0; round < 7; round += 1) await check(...(round ? [] : ['hidden', 'soon', 'offline']));
  expect(held()).toEqual(['hidden', 'soon', 'offline']);
  await check();
  expect(held()).toEqual(['soon', 'offline']);
  world.now += 10 * DAY_MS;
  await check();
  expect([held(), world.reads]).toEqual([[], []]);
});

test('a burst of new videos costs five reads and never pushes out the stream that waits', async () => {
  const { check, held, world } = setUp({});
  await check('sunday');
  await check(...'abcdefghijkl');
  expect(world.reads).toEqual([...'abcde']);
  expect(held()).toEqual(['sunday', ...'abcdefghi']);
});
