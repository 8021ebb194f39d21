import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { RegisterHandle } from '#bridge/contract.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { createAudioChunkRanges, createAudioChunks } from './audio-chunks.ts';
import { registerExtractChannels } from './extract-channels.ts';

const audio = createAudioChunks((program) => program);

let dir: string;
let source: string;
/** A test sound that is longer than the page's usual piece. */
let long: string;
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), '조각 '));
  const make = (name: string, seconds: number) => {
    const path = join(dir, name);
    const sound = ['-f', 'lavfi', '-i', `sine=duration=${seconds}`, '-c:a', 'aac'];
    execFileSync('ffmpeg', ['-v', 'error', ...sound, path]);
    return path;
  };
  source = make('소리.mp4', 7.3);
  long = make('long.mp4', 61);
});
afterAll(() => rm(dir, { recursive: true }));

const newFolder = async (name: string) => {
  const path = join(dir, name);
  await mkdir(path);
  return path;
};

test('a source is cut evenly, and a scrap at its end belongs to no piece', () => {
  const endsOf = (seconds: number) => createAudioChunkRanges(seconds, 60).map(({ endSeconds }) => endSeconds);
  expect([125, 120.2, 120.3, 0.25].map(endsOf)).toEqual([[60, 120, 125], [60, 120], [60, 120, 120.3], []]);
  expect(createAudioChunkRanges(120.3, 60)[2]?.durationSeconds).toBe(0.5);
});

test('all pieces come out of one run, and are refused when one is not as long as it should be', async () => {
  const folder = await newFolder('one-run');
  const { chunks } = await audio.extractAudioChunksSinglePass(source, folder, createAudioChunkRanges(7, 3));
  expect(chunks.map(({ startSeconds, endSeconds, codec }) => [startSeconds, endSeconds, codec])).toEqual([
    [0, 3, 'opus'],
    [3, 6, 'opus'],
    [6, 7, 'opus'],
  ]);
  expect(Buffer.from(chunks[0]!.audioBase64, 'base64').length).toBe(chunks[0]!.sizeBytes);

  const refusal = (ranges: object[]) => audio.validateAndReadAudioChunks(folder, ranges as never);
  const [first, second, third] = createAudioChunkRanges(7, 3);
  await expect(refusal([first!, second!])).rejects.toMatchObject({ reason: 'chunk-count-mismatch' });
  await expect(refusal([first!, second!, { ...third, durationSeconds: 0.9 }])).rejects.toMatchObject({
    reason: 'chunk-duration-mismatch',
  });
  await expect(refusal([first!, second!, { ...third, startSeconds: 6.1 }])).rejects.toMatchObject({
    reason: 'chunk-timeline-gap',
  });
});

test('a short end that fails the one run is still there piece by piece', async () => {
  const ranges = createAudioChunkRanges(7.3, 3.5);
  await expect(
    audio.extractAudioChunksSinglePass(source, await newFolder('short-end'), ranges),
  ).rejects.toMatchObject({ reason: 'chunk-duration-mismatch' });
  const { chunks } = await audio.extractAudioChunksSequential(source, await newFolder('pieces'), ranges);
  expect(chunks.map(({ index, endSeconds }) => [index, endSeconds])).toEqual([
    [0, 3.5],
    [1, 7],
    [2, 7.3],
  ]);
});

test('the page gets the sound of a source, whichever way it came', async () => {
  const handlers = new Map<string, (event: object, payload: unknown) => Promise<Record<string, unknown>>>();
  const env: Record<string, string> = {};
  const registerTrustedShortsHandle = ((channel, handler) =>
    handlers.set(channel, handler as never)) as RegisterHandle;
  let folders = 0;
  registerExtractChannels(
    { registerTrustedShortsHandle },
    {
      audio,
      env,
      probeMediaPath: createMediaProbe((program) => program).probeMediaPath,
      inWorkFolder: async (job) => job(await newFolder(`request-${++folders}`)),
    },
  );
  const ask = (channel: string, payload?: object) => handlers.get(`qx:shorts:${channel}`)!({}, payload);

  const whole = await ask('extract-audio', { videoPath: source });
  expect(whole).toMatchObject({ codec: 'opus', audioPath: expect.stringContaining('source-audio.ogg') });
  const cut = await ask('extract-audio-chunks', { videoPath: long, chunkSeconds: 10 });
  // The pieces last 30 seconds, the shortest length allowed.
  expect(cut).toMatchObject({ chunks: { length: 3 }, codec: 'opus', timings: { fallbackReason: null } });
  env.QX_SHORTS_FORCE_AUDIO_FALLBACK = '1';
  expect(await ask('extract-audio-chunks', { videoPath: long, chunkSeconds: 'x' })).toMatchObject({
    chunks: { length: 2 },
    timings: { strategy: 'sequential-fallback-v1', fallbackReason: 'forced-for-test' },
  });
  await expect(ask('extract-audio')).rejects.toThrow('Video path is required');
  const gone = { videoPath: join(dir, 'gone.mp4') };
  await expect(ask('extract-audio-chunks', gone)).rejects.toThrow('Could not read the source video duration');
});
