import { mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createOwnServer } from '#server/own-server.ts';
import { cleanRanges } from './ranges.ts';
import { createSpeakerLabeler } from './speaker-precise.ts';

const MODEL = { model: 'm', version: '1' };
const TURNS = [
  { start: 1, end: 99, speaker: ' abcdefghijklmnopqrst' },
  { start: 99, end: 100, speaker: 'late' },
  { start: 0, end: 1, speaker: ' ' },
];

/** The fake server first answers its chunks with these statuses. 0 means no answer. */
function start(...statuses: number[]) {
  const tempDir = mkdtempSync(join(tmpdir(), 'speakers-'));
  onTestFinished(() => rm(tempDir, { recursive: true, force: true, maxRetries: 9 }));
  const state = { token: 'one', posts: 0, gets: 0 };
  const kept = new Map<string, unknown>();
  const { label } = createSpeakerLabeler({
    server: createOwnServer({
      baseUrl: 'https://own.test',
      getAccessToken: async () => state.token,
      async fetchImpl(_url, init) {
        const isPost = init?.method === 'POST';
        state[isPost ? 'posts' : 'gets'] += 1;
        const status = (isPost ? statuses.shift() : null) ?? 200;
        if (status === 0) throw new Error('gone');
        return Response.json({ ...MODEL, speakers: MODEL, turns: TURNS }, { status });
      },
    }),
    scopeOf: (token) => token,
    cache: { read: async (key) => kept.get(key), write: async (key, answer) => void kept.set(key, answer) },
    async ffmpeg(args) {
      expect(args.join(' ').length, 'the room in a command line of Windows').toBeLessThan(32_000);
      const sounds = args.join(' ').match(/atrim=[^,]+/g)!;
      const paths = args.filter((arg) => arg.endsWith('.ogg'));
      for (const [index, path] of paths.entries()) writeFileSync(path, sounds[index]!);
    },
    retryDelayMs: 1,
  });
  const { signal } = new AbortController();
  const ask = (...pairs: [number, number][]) => {
    const ranges = cleanRanges(pairs.map(([from, to]) => ({ from, to })));
    return label({ videoPath: 'talk.mp4', ranges, signal, tempDir, onProgress() {} });
  };
  return { ask, state };
}

test('ranges go in equal chunks with names of their own, and only once for an account', async () => {
  const { ask, state } = start();
  const labelled = () => ask([100, 130], [-5, 100], [200, 200.9]);
  expect(await labelled()).toMatchObject({
    speakers: [
      [1, 43.333, 'p0:abcdefghijklmnop'],
      [44.333, 86.666, 'p43.333:abcdefghijklmnop'],
      [87.667, 130, 'p86.667:abcdefghijklmnop'],
    ],
    ranges: [
      { from: 0, to: 130 },
      { from: 200, to: 200.9 },
    ],
  });
  expect([(await labelled()).cachedChunks, state.posts, state.gets]).toEqual([3, 3, 1]);
  state.token = 'other';
  expect([(await labelled()).cachedChunks, state.posts, state.gets]).toEqual([0, 6, 2]);
});

test('a clip of two hundred cuts is labelled, too', async () => {
  const cuts = Array.from({ length: 200 }, (_, index): [number, number] => [10 * index, 10 * index + 2]);
  expect(await start().ask(...cuts)).toMatchObject({ chunks: 200 });
});

test.each([
  [10, [429, 0], 'ok', 3],
  [10, [503, 503, 503], 'speakers-failed', 3],
  [10, [400], 'speakers-failed', 1],
  [10, [401], 'signed-out', 1],
  [0.9, [], 'too-short', 0],
  [1200.01, [], 'too-long', 0],
])('%d s answered with %j end as %s', async (seconds, statuses, end, posts) => {
  const { ask, state } = start(...statuses);
  expect(
    await ask([0, seconds]).then(
      () => 'ok',
      ({ reason }) => reason,
    ),
  ).toBe(end);
  expect(state.posts).toBe(posts);
});
