import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { heldUpright } from '../testing/held-upright.ts';
import { buildAssFilter, escapeConcatPath } from './ffmpeg-paths.ts';
import { createMediaProbe, readVideoAssetMeta } from './media-probe.ts';

let dir: string;
const at = (name: string) => join(dir, name);
const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-nostdin', '-v', 'error', '-y', ...args], { cwd: dir });
const COLOUR = ['-f', 'lavfi', '-i', 'color=blue:s=64x36:d=0.4:r=10'];

beforeAll(async () => {
  // The path contains every character with a special meaning in filter graphs or file lists.
  dir = join(await mkdtemp(join(tmpdir(), 'probe-')), "O'Brien, [x]; 1:2 = 한 글");
  await mkdir(dir);
  ffmpeg(...COLOUR, '-f', 'lavfi', '-i', 'sine=d=0.4', 'lying.mp4');
  ffmpeg('-i', 'lying.mp4', '-map', '0:v', '-c', 'copy', 'phone.mp4');
  heldUpright(at('phone.mp4'));
  ffmpeg('-i', 'lying.mp4', '-map', '0:a', '-c', 'copy', 'sound.m4a');
});
afterAll(() => rm(join(dir, '..'), { recursive: true }));

const SUBTITLES = `[Script Info]
ScriptType: v4.00+
[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour
Style: Default,Sans,200,&H00FFFFFF
[Events]
Format: Start, End, Style, Text
Dialogue: 0:00:00.00,0:00:09.00,Default,가`;

test('paths with odd signs reach ffmpeg whole, in filters and in lists', async () => {
  await writeFile(at('a.ass'), SUBTITLES);
  const draw = (filter: string) =>
    ffmpeg(...COLOUR, '-filter_complex', `${filter}[v]`, '-map', '[v]', '-frames:v', '1', 'still.bmp');
  draw(`[0:v]${buildAssFilter(at('a.ass'), dir)}`);
  await writeFile(at('list.txt'), `file '${escapeConcatPath(at('lying.mp4'))}'\n`.repeat(2));
  ffmpeg('-f', 'concat', '-safe', '0', '-i', 'list.txt', '-c', 'copy', 'joined.mp4');
  expect(buildAssFilter()).toBe('');
  expect(buildAssFilter('C:\\a\\b.ass')).toBe("ass='C\\:/a/b.ass'");
});

test('tells the stored size, and the aspect as players show it', async () => {
  const probe = createMediaProbe((program) => program);
  const [phone, sound] = await Promise.all(
    ['phone.mp4', 'sound.m4a'].map((name) => probe.probeMediaPath(at(name))),
  );
  expect(phone).toMatchObject({ width: 36, height: 64, codec: 'h264', hasAudio: false });
  expect(phone?.durationSeconds).toBeCloseTo(0.4);
  expect(sound).toMatchObject({ width: null, height: null, codec: null, hasAudio: true });
  expect(await probe.placeSourceAspect(at('phone.mp4'))).toBeCloseTo(9 / 16);
  expect(await probe.waveSourceInfo(at('phone.mp4'))).toEqual({ hasAudio: false, aspect: 36 / 64 });
  await expect(probe.probeMediaPath(at('a.ass.txt'))).rejects.toThrow();
});

test('the head of a recording tells neither that its sound begins late nor that its pictures are uneven', async () => {
  const picture = ['-f', 'lavfi', '-i', 'color=s=64x36:r=10:d=7'];
  const sound = ['-itsoffset', '6', '-f', 'lavfi', '-i', 'sine=d=1'];
  ffmpeg(...picture, ...sound, '-vf', "select='lt(t,1)+gt(t,5)'", '-fps_mode', 'vfr', 'screen.mkv');
  const probe = createMediaProbe((program) => program);
  expect(await probe.soundStart(at('screen.mkv'))).toBeCloseTo(6, 1);
  expect(await probe.frameSeconds(at('screen.mkv'))).toBeNull();
  expect(await probe.soundStart(at('phone.mp4'))).toBe(0);
});

test('a video is as long as what it holds, whether it claims to last weeks or is only half there', async () => {
  const probe = createMediaProbe((program) => program);
  ffmpeg('-i', 'lying.mp4', '-c', 'copy', 'lying.mkv');
  const [mkv, mp4] = await Promise.all(['lying.mkv', 'lying.mp4'].map((name) => readFile(at(name))));
  mkv!.writeDoubleBE(21 * 86_400_000, mkv!.indexOf('448988', 0, 'hex') + 3);
  // This stands for an unknown length, but ffprobe takes it for seven weeks.
  mp4!.writeUInt32BE(0xffffffff, mp4!.indexOf('mvhd') + 20);
  ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=640x360:r=10:d=1.1', '-c:v', 'ffv1', 'whole.mkv');
  const whole = await readFile(at('whole.mkv'));
  for (const [name, bytes] of [
    ['weeks.mkv', mkv!],
    ['weeks.mp4', mp4!],
    ['half.mkv', whole.subarray(0, whole.length / 2)],
  ] as const) {
    await writeFile(at(name), bytes);
    const info = await probe.probeMediaPath(at(name));
    expect(info.durationSeconds, name).toBeGreaterThan(0.3);
    expect(info.durationSeconds, name).toBeLessThan(0.6);
  }
  // That ffmpeg doesn't start says nothing about the length.
  const alone = createMediaProbe((program) => (program === 'ffmpeg' ? at('no-such-program') : program));
  await expect(alone.probeMediaPath(at('weeks.mkv'))).rejects.toThrow('no-such-program');
});

test('sound that begins with damaged packets can be decoded; what no decoder reads can’t', async () => {
  const probe = createMediaProbe((program) => program);
  const packets = execFileSync(
    'ffprobe',
    ['-v', 'error', '-show_entries', 'packet=pos,size', '-of', 'csv=p=0', 'sound.m4a'],
    { cwd: dir, encoding: 'utf8' },
  )
    .trim()
    .split(/\s+/)
    .map((row) => row.split(',').map(Number) as [number, number]);
  const bytes = await readFile(at('sound.m4a'));
  const damage = async (name: string, count: number) => {
    for (const [size, from] of packets.slice(0, count)) bytes.fill(0xff, from, from + size);
    await writeFile(at(name), bytes);
    return probe.decodesSound(at(name));
  };
  expect([await damage('begins.m4a', 5), await damage('whole.m4a', packets.length)]).toEqual([true, false]);
});

test('reads a source once, again after a failure, and anew when the file changed', async () => {
  let starts = 0;
  const probe = createMediaProbe(() => (starts++ === 0 ? at('no-such-program') : 'ffprobe'));
  const path = at('changing.mp4');
  ffmpeg('-i', 'phone.mp4', '-c', 'copy', path);
  expect(await probe.sourceMediaInfo(path)).toBe(null);
  const [info, wave] = await Promise.all([probe.sourceMediaInfo(path), probe.waveSourceInfo(path)]);
  expect([info?.hasAudio, wave.hasAudio, starts]).toEqual([false, false, 2]);
  ffmpeg('-i', 'lying.mp4', '-c', 'copy', path);
  expect(await probe.waveSourceInfo(path)).toMatchObject({ hasAudio: true });
});

test("a library video's record answers only what it knows", async () => {
  await writeFile(at('known.mp4.json'), '{"durationSeconds":3.2,"width":0,"height":"x"}');
  expect(await readVideoAssetMeta(at('known.mp4'))).toEqual({ durationSeconds: 3.2 });
  await writeFile(at('broken.mp4.json'), '{');
  expect(await readVideoAssetMeta(at('broken.mp4'))).toEqual({});
});
