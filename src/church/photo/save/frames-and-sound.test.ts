import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';
import { photo } from '../../photo-stage/testing/plans.ts';
import { frameSizeOf } from '../frame-size.ts';
import { testFolder, tools } from '../testing/folder.ts';
import { apart, numberedClip, numbersOf, pixelOf } from '../testing/media.ts';
import { FRAME_PATTERN, frameSetFor } from './frame-sets.ts';
import { type MixInput, mixSound } from './sound-mix.ts';

const { signal } = new AbortController();
const SIZE = { width: 90, height: 160 };

test.each([
  [{ ratio: 16 / 9, to: { scale: 1.1, x: 0.5, y: 0.5 } }, 938, 528],
  [{ ratio: 0.5 }, 540, 1080],
  [{ ratio: 8 }, 1920, 240],
  [{}, 540, 480],
])('the frames of a cell with %j cover it at its largest zoom', (more, width, height) => {
  const cell = photo({ rect: { x: 0, y: 0, w: 0.5, h: 0.25 }, ...more });
  expect(frameSizeOf(cell, { width: 1080, height: 1920 })).toEqual({ width, height });
});

test.each([
  ['clip.mp4', []],
  // The timestamps in this format are whole milliseconds.
  ['clip.webm', ['-c:v', 'libvpx', '-deadline', 'realtime', '-threads', '1']],
])('a span of %s that begins between two frames has no gap and no repeat', async (name, output) => {
  const workDir = testFolder();
  const file = numberedClip(join(workDir, name), 3, '-an', ...output);
  const { dir, count } = await frameSetFor(
    { path: file, fingerprint: '', start: 0.25, seconds: 2.52, ...SIZE },
    { tools, workDir, signal },
  );
  expect(count).toBe(76);
  expect(numbersOf(join(dir.replaceAll('%', '%%'), FRAME_PATTERN))).toEqual(
    Array.from({ length: 76 }, (_, at) => 8 + at),
  );
});

test('frames keep the colours of their clip, and a span behind its end leaves nothing', async () => {
  const workDir = testFolder();
  const file = join(workDir, 'clip.mp4');
  const green = ['-f', 'lavfi', '-i', 'color=0x2e8b57:s=90x160:d=1,format=rgb24'];
  ffmpeg(...green, '-vf', 'scale=out_color_matrix=bt709,format=yuv420p', '-colorspace', 'bt709', file);
  const setAt = (start: number) =>
    frameSetFor({ path: file, fingerprint: '', start, seconds: 0.01, ...SIZE }, { tools, workDir, signal });
  await expect(setAt(5)).rejects.toThrow();
  expect(readdirSync(workDir)).toEqual(['clip.mp4']);
  const { dir } = await setAt(0);
  expect(readdirSync(dir)).toEqual(['f-0001.jpg', 'ready.json']);
  expect(apart(await pixelOf(join(dir, 'f-0001.jpg'), 40, 80), [0x2e, 0x8b, 0x57])).toBeLessThanOrEqual(3);
});

test('clip sounds lie at their moments over music that is quieter only under them, and the sound is as long as the film', async () => {
  const dir = testFolder();
  const made = (name: string, source: string) => {
    ffmpeg('-f', 'lavfi', '-i', source, join(dir, name));
    return join(dir, name);
  };
  const video = made('stage.mp4', 'color=s=16x16:r=30:d=4');
  // The voice is only in the left channel, so the right one shows how loud the music is.
  const voice = made('voice.mov', "aevalsrc='0.7*sin(2*PI*400*t)|0':d=2:s=48000");
  const music = made('music.wav', "aevalsrc='0|0.8*sin(2*PI*200*t)':d=1.5");
  async function mix(more: Pick<MixInput, 'clips' | 'music'>) {
    const out = join(dir, 'out.mp4');
    const answer = await mixSound({ video, out, musicId: 'user:music.wav', ...more }, tools, signal);
    const samples = new Float32Array(Uint8Array.from(ffmpeg('-i', out, '-f', 'f32le', '-')).buffer);
    expect(samples.length / 2 / 48_000).toBeCloseTo(4, 1);
    const peakAt = (side: number) => (second: number) =>
      Math.max(
        ...samples.subarray(96_000 * second, 96_000 * second + 2400).filter((_, at) => at % 2 === side),
      );
    return { ...answer, left: peakAt(0), right: peakAt(1) };
  }
  const clips = [
    { id: voice, at: 1, start: 1, seconds: 8 },
    { id: voice, at: 1.5, start: 0, seconds: 1 },
    { id: voice, at: 3, start: 1.97, seconds: 1 },
    { id: video, at: 3, start: 0, seconds: 1 },
  ];

  const both = await mix({ clips, music });
  expect(both.music).toBe(true);
  const near = (...levels: number[]) => levels.map((level) => expect.closeTo(level, 1));
  expect([0.875, 1.25, 1.75, 2.25, 3].map(both.left)).toEqual(near(0, 0.7, 0.95, 0.7, 0));
  expect([0, 0.8, 3.1, 3.9375].map(both.right)).toEqual(near(0, 0.95, 0.95, 0.1));
  expect(both.right(1.75)).toBeLessThan(0.1);

  const mute = await mix({ clips: clips.slice(0, 1), music: video });
  expect([mute.music, mute.left(1.25), mute.right(0.5)]).toEqual([false, ...near(0.7, 0)]);
  expect((await mix({ clips: clips.slice(2), music })).right(3)).toBeCloseTo(0.95, 1);

  const late = join(dir, 'late.mov');
  ffmpeg('-i', video, '-itsoffset', '1', '-i', voice, late);
  const placed = await mix({ clips: [{ id: late, at: 1, start: 0.5, seconds: 2 }], music: null });
  expect([1.25, 1.75].map(placed.left)).toEqual(near(0, 0.7));
  expect((await mix({ clips: [], music: null })).left(1.25)).toBe(0);
});
