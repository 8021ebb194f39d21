import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import type { IntakeProgress } from '../requests.ts';
import { createChurchIntake, type IntakeServices } from './church-intake.ts';
import { planIntake, readProbe } from './intake-plan.ts';

const root = mkdtempSync(join(tmpdir(), 'church-intake-'));
afterAll(() => rmSync(root, { recursive: true, force: true }));

function made(name: string, args: string): string {
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...args.split(' '), join(root, name)]);
  return join(root, name);
}
const streamsOf = (path: string) =>
  JSON.parse(String(execFileSync('ffprobe', ['-v', 'error', '-show_streams', '-of', 'json', path]))).streams;

const mp3 = made('Sermon.MP3', '-f lavfi -i sine=d=9');
const mts = made('booth.mts', '-f lavfi -i testsrc2=s=160x90:d=1 -f lavfi -i sine=d=1 -c:v libx264 -c:a ac3');

function setUp(services: Partial<IntakeServices> = {}) {
  const dir = mkdtempSync(join(root, 'run-'));
  const work = join(dir, 'church-intake');
  mkdirSync(join(work, 'left-by-a-crash'), { recursive: true });
  const told: IntakeProgress[] = [];
  const intake = createChurchIntake({
    userDataDir: dir,
    intakeTempDir: dir,
    shippedAssetsDir: join(import.meta.dirname, '../../../../assets/church'),
    ffprobePath: () => 'ffprobe',
    runFfmpeg: (args, options) => runProcess('ffmpeg', args, options),
    keepAwake: { during: async (_reason, run) => run() },
    async persistMoved(path) {
      const filePath = join(dir, basename(path));
      renameSync(path, filePath);
      return { filePath, originalName: basename(path), reused: false };
    },
    ...services,
  });
  return {
    intake,
    told,
    prepare: (path: string) => intake.prepare(path, { send: (progress) => told.push(progress) }),
    steps: () => told.flatMap((each) => ('done' in each ? 'done' : each.ratio === null ? each.kind : [])),
    left: () => readdirSync(work),
  };
}

test.each([
  [
    { codec_name: 'h264', pix_fmt: 'yuv420p', field_order: 'progressive' },
    { mode: 'remux', audioCopy: true },
  ],
  [{ codec_name: 'hevc', pix_fmt: 'yuv420p10le' }, { mode: 'remux' }],
  [
    { codec_name: 'h264', pix_fmt: 'yuv420p10le' },
    { mode: 'transcode', deinterlace: false },
  ],
  [
    { codec_name: 'h264', pix_fmt: 'yuv420p', field_order: 'tt' },
    { mode: 'transcode', deinterlace: true },
  ],
  [
    { codec_name: 'png', disposition: { attached_pic: 1 } },
    { mode: 'refuse', reason: 'no-video' },
  ],
])('a broadcast file with %j', (video, plan) => {
  const streams = [
    { codec_type: 'video', ...video },
    { codec_type: 'audio', codec_name: 'aac' },
  ];
  expect(planIntake('broadcast', readProbe({ streams }))).toMatchObject(plan);
});

test('a recording becomes a still video that ends with its sound, and is converted only once', async () => {
  const { prepare, steps, told, left } = setUp();
  const first = await prepare(mp3);
  expect(first).toMatchObject({ name: 'Sermon.MP3', kind: 'audio', reused: false });
  const [picture, sound] = streamsOf(first.path);
  expect(picture).toMatchObject({ width: 720, height: 1280, color_space: 'bt709', color_primaries: 'bt709' });
  expect(sound.codec_name).toBe('mp3');
  expect(Number(sound.duration)).toBeGreaterThanOrEqual(9);
  expect(picture.duration - sound.duration).toSatisfy((over: number) => over >= 0 && over <= 2);
  expect(told.at(-2)).toMatchObject({ kind: 'audio', ratio: expect.any(Number) });

  expect(await prepare(mp3)).toEqual({ ...first, reused: true });
  utimesSync(mp3, 1000, 1000);
  expect((await prepare(mp3)).reused).toBe(false);
  expect(steps()).toEqual(['audio', 'done', 'done', 'audio', 'done']);
  expect(left()).toEqual([]);
});

test('a picture with an odd side is transcoded, and keeps its colour under a BT.709 tag', async () => {
  const flv = made('odd.flv', '-f lavfi -i color=0x20a040:s=100x60:d=0.4,scale=85:48');
  const { path, kind } = await setUp().prepare(flv);
  expect([kind, streamsOf(path)[0]]).toMatchObject([
    'transcode',
    { width: 84, height: 48, color_space: 'bt709' },
  ]);
  const pixel = '-frames:v 1 -vf scale=1:1 -pix_fmt rgb24 -f rawvideo -'.split(' ');
  const shown = execFileSync('ffmpeg', ['-v', 'error', '-i', path, ...pixel]);
  expect(Math.max(...[0x20, 0xa0, 0x40].map((value, at) => Math.abs(value - shown[at]!)))).toBeLessThan(6);
});

test('a remux that fails is transcoded, unless the disk is full', async () => {
  expect((await setUp().prepare(mts)).kind).toBe('remux');
  const refusing = (text: string) =>
    setUp({
      runFfmpeg: (args, options) =>
        args.includes('copy') ? Promise.reject(new Error(text)) : runProcess('ffmpeg', args, options),
    });
  const other = refusing('Could not write header');
  expect((await other.prepare(mts)).kind).toBe('transcode');
  expect(other.steps()).toEqual(['remux', 'transcode', 'done']);
  const full = refusing('No space left on device');
  await expect(full.prepare(mts)).rejects.toMatchObject({ code: 'intake-space' });
  expect([full.steps(), full.left()]).toEqual([['remux', 'done'], []]);
});

test('what can not be taken says why', async () => {
  const { prepare, steps } = setUp({ freeBytes: async () => 9 * 65_536 - 1 });
  writeFileSync(join(root, 'text.wav'), 'no sound');
  const mute = made('mute.m4a', '-f lavfi -i color=s=16x16:d=0.2 -f mp4');
  const codes = [];
  for (const path of ['bulletin.pdf', join(root, 'gone.ts'), join(root, 'text.wav'), mute, mp3])
    codes.push(await prepare(path).catch(({ code }) => code));
  expect(codes.join(' ').replaceAll('intake-', '')).toBe('unsupported unreadable unreadable no-audio space');
  expect(steps()).toEqual(['done', 'done', 'done', 'done']);
});

test('a running conversion refuses a second one, and leaves nothing when it is stopped', async () => {
  const { intake, prepare, steps, told, left } = setUp({
    // Runs at playing speed, so that the conversion is still running when it is stopped.
    runFfmpeg: (args, options) => runProcess('ffmpeg', ['-re', '-stream_loop', '-1', ...args], options),
  });
  expect(intake.cancel()).toBe(false);
  const running = prepare(mts).catch(({ code }) => code);
  await expect.poll(() => told.length, { timeout: 90_000 }).toBeGreaterThan(1);
  await expect(prepare(mp3)).rejects.toMatchObject({ code: 'intake-busy' });
  expect((await prepare('talk.MKV')).kind).toBe('as-is');
  expect([intake.cancel(), intake.cancel()]).toEqual([true, false]);
  expect([await running, steps(), left()]).toEqual(['intake-cancelled', ['remux', 'done'], []]);
});
