/*
 * Runs the real ffmpeg on two generated tones of twelve seconds, one of them with a jump in its
 * timestamps, and checks the written chunks, their measured lengths and the level curve. The tones
 * are made once in a temporary folder. Several tests write to the same chunk paths in it, so they
 * must run one after another.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { stopAllChildren } from '../whisper/child-run.ts';
import {
  chunkJobArgs,
  chunkJobLimit,
  chunkJobs,
  chunkRanges,
  scribeRedoArgs,
  writeChunks,
} from './chunk-audio.ts';
import { readLevelFile, readLevels } from './level-curve.ts';
import { opusChunkSeconds } from './opus-chunk.ts';

let dir: string;
let even: string;
let broken: string;
/**
 * Six spans reach to 13.5 s, past the end of the 12 s tone, so the last one, from 11.25 s, holds
 * only 0.75 s of sound.
 */
const SPANS = [0, 1, 2, 3, 4, 5].map((index) => ({ start: index * 2.25, duration: 2.25 }));
const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]);

beforeAll(() => {
  dir = mkdtempSync(join(tmpdir(), '조각 '));
  // Spaces, Korean letters and quotes are no problem for ffmpeg here, because execFileSync passes
  // each argument on without a shell.
  even = join(dir, "한글 '소리'.m4a");
  // The timestamps leave out 43 ms in the middle of the third chunk, as some recorders do.
  broken = join(dir, 'gap.mkv');
  const sound = ['-f', 'lavfi', '-i', 'sine=f=300:d=12,aformat=sample_rates=48000'];
  ffmpeg(...sound, '-c:a', 'aac', even);
  ffmpeg(...sound, '-af', "asetpts='if(gt(T,5.5),PTS+0.043/TB,PTS)'", '-c:a', 'aac', broken);
});
afterAll(() => rmSync(dir, { recursive: true }));

const work = (videoPath: string, signal = new AbortController().signal) => ({
  ffmpegPath: 'ffmpeg',
  videoPath,
  signal,
  ranges: chunkRanges(SPANS, dir),
});

test('a chunk has the same bytes alone and among others', async () => {
  const { ranges } = work(even);
  const sound = { videoPath: even, fillGaps: false };
  const bytes = () => ranges.map(({ path }) => readFileSync(path));
  ffmpeg(...chunkJobArgs(sound, ranges));
  const together = bytes();
  // Overwrites the same six files, one run of ffmpeg each, which is why the bytes of the joint run
  // were read before. Answers are stored under a hash of these bytes, so a difference would miss
  // the cache.
  for (const range of ranges) ffmpeg(...chunkJobArgs(sound, [range]));
  expect(bytes()).toEqual(together);

  const lengths = together.map((chunk) => opusChunkSeconds(chunk).audioSeconds.toFixed(1));
  expect(lengths).toEqual(['2.3', '2.3', '2.3', '2.3', '2.3', '0.8']);

  // For a time past the end, ffmpeg writes a file without sound.
  const past = { start: 20, duration: 5, path: join(dir, 'past.ogg') };
  ffmpeg(...chunkJobArgs(sound, [past]));
  expect(opusChunkSeconds(readFileSync(past.path))).toEqual({ audioSeconds: 0, timeMismatch: false });

  // The redo also writes over the chunk's own path. Its fixed bit rate must not change the length.
  ffmpeg(...scribeRedoArgs(sound, ranges[0]!));
  expect(opusChunkSeconds(readFileSync(ranges[0]!.path)).audioSeconds).toBeCloseTo(2.25, 3);
});

test("from the first gap in the source's times on, chunks are written anew with the gaps filled", async () => {
  const plain = writeChunks(work(even));
  expect((await Promise.all(plain.ready)).some(({ fillGaps }) => fillGaps)).toBe(false);
  const chunks = writeChunks(work(broken));
  const written = await Promise.all(chunks.ready);
  // The jump at 5.5 s lies in the chunk from 4.5 to 6.75 s, which has index 2. The two before it
  // keep their first version.
  expect(written.map(({ fillGaps }) => fillGaps)).toEqual([false, false, true, true, true, true]);
  expect(written.every(({ measure }) => measure.audioSeconds > 0.5 && !measure.timeMismatch)).toBe(true);
});

test('the first failure ends all, and no program goes on writing', async () => {
  const failed = writeChunks(work(join(dir, 'missing.mp4')));
  // Each chunk waits for the one before it, so the first rejection passes down to the last.
  for (const chunk of failed.ready) await expect(chunk).rejects.toThrow('No such file');
  await failed.stop();
  const hand = new AbortController();
  const stopped = writeChunks(work(even, hand.signal));
  // Aborts while the jobs are still starting. The reason given here is what the waiting chunks
  // reject with.
  hand.abort(new Error('enough'));
  await expect(stopped.ready[3]).rejects.toThrow('enough');
  await stopped.stop();
  expect(stopAllChildren()).toBe(0);
});

test('jobs grow with the way to their chunks', () => {
  // With several lanes a job holds 1 + floor(from / 8) chunks, so single chunks end with index 7,
  // and the job from 8 takes two.
  expect(chunkJobs(10, 4).slice(-2)).toEqual([
    [7, 8],
    [8, 10],
  ]);
  // With one lane each job ends at twice its start plus one: 1, 3, 7, 15, 31, 63, 127 and then
  // 180, which makes 8 jobs.
  expect([chunkJobs(41, 4), chunkJobs(180, 4), chunkJobs(180, 1)].map(({ length }) => length)).toEqual([
    19, 31, 8,
  ]);
  expect([1, 3, 4, 6, 8, 16].map(chunkJobLimit)).toEqual([1, 1, 2, 3, 4, 4]);
});

test('what is no whole Ogg file counts as sound, so that the server can tell', () => {
  const range = { start: 0, duration: 1, path: join(dir, 'one.ogg') };
  ffmpeg(...chunkJobArgs({ videoPath: even, fillGaps: false }, [range]));
  const bytes = readFileSync(range.path);
  // Searching from 4 skips the mark that opens the first page.
  const secondPage = bytes.indexOf('OggS', 4);
  const changed = (at: number, value: number) => Buffer.from(bytes).fill(value, at, at + 1);
  // In order: empty, cut short, followed by a torn page, two files in a row, then a changed stream
  // serial number, page sequence number and channel count.
  for (const wrong of [
    Buffer.alloc(0),
    bytes.subarray(0, -1),
    Buffer.concat([bytes, bytes.subarray(0, 5)]),
    Buffer.concat([bytes, bytes]),
    changed(secondPage + 14, 1),
    changed(secondPage + 18, 7),
    changed(bytes.indexOf('OpusHead') + 9, 2),
  ]) {
    expect(opusChunkSeconds(wrong)).toEqual({ audioSeconds: Number.POSITIVE_INFINITY, timeMismatch: false });
  }
});

test('a level curve has a value for each 20 ms, and leaves no file behind', async () => {
  const signal = new AbortController().signal;
  const { db } = await readLevels({ ffmpegPath: 'ffmpeg', videoPath: even, tempDir: dir, signal });
  // 12 s at 20 ms are 600 values. The precision of -1 allows a difference of less than 5.
  expect(db.length).toBeCloseTo(600, -1);
  // Expected level of a sine wave with an eighth of the full amplitude.
  expect(db[300]).toBeCloseTo(-21.07, 0);
  expect(() => readFileSync(join(dir, 'levels.pcm'))).toThrow('ENOENT');

  const path = join(dir, 'odd.pcm');
  // The 640 zero bytes are 320 samples, one full window of silence. The ten samples at half of
  // full scale form a short second window, whose level is taken over those ten alone: 20 ·
  // log10(0.5) is about -6 dB. The odd last byte is no whole sample and must not count.
  writeFileSync(
    path,
    Buffer.concat([Buffer.alloc(640), Buffer.from(new Int16Array(10).fill(16384).buffer), Buffer.alloc(1)]),
  );
  expect([...(await readLevelFile(path)).db].map(Math.round)).toEqual([-100, -6]);
});
