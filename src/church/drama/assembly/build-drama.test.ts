import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import { testFolder } from '../../../../test/fixtures/ai-client.ts';
import type { DramaItem } from '../drama-types.ts';
import { buildDrama } from './build-drama.ts';
import { dramaArgs } from './drama-args.ts';
import { keptSound, soundOf } from './episode-sound.ts';

const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', ...args], { maxBuffer: 1 << 24 });
const scene = (start: number, end: number, image: string | null, clip: string | null = null) => ({
  index: 0,
  start,
  end,
  motion: 'in',
  image,
  clip,
});

test.each([
  [5, ['trim=0:5,setpts=(PTS-STARTPTS)*1,']],
  [5.5, ['trim=0:5.04,setpts=(PTS-STARTPTS)*1.091,']],
  [7, ['*1.2,', "z='if(gte(on,181),1+0.04*(on-181)/29,1)'"]],
  [8, ['-i picture', "z='1+0.10*on/239'"]],
])('a clip in a scene of %d s', (seconds, parts) => {
  const scenes = [scene(0, seconds, 'picture', 'clip')];
  const args = dramaArgs({
    scenes,
    source: 's',
    pieces: [{ start: 0, end: 9 }],
    seconds,
    outPath: 'o',
    fontPath: null,
  });
  for (const part of parts) expect(args.join(' ')).toContain(part);
});

test('scenes, sound and mark make one film in the colours of its pictures; a failure leaves nothing', async () => {
  const dir = join(testFolder(), "목사님's 100%");
  const out = join(dir, 'out');
  mkdirSync(dir);
  const [image, clip, source, fontPath] = ['scene.png', 'clip.mp4', 'sermon.wav', 'mark.otf'].map((name) =>
    join(dir, name),
  ) as [string, string, string, string];
  copyFileSync('node_modules/pretendard/dist/public/static/Pretendard-Bold.otf', fontPath);
  // The server names its pictures .png whatever their format. This clip is shorter than its scene.
  writeFileSync(
    image,
    await sharp({ create: { width: 90, height: 160, channels: 3, background: '#20a040' } })
      .jpeg()
      .toBuffer(),
  );
  const tagged = 'color=0x20a040:s=90x160:d=0.2,format=rgb24,scale=out_color_matrix=bt709,format=yuv420p';
  ffmpeg('-f', 'lavfi', '-i', tagged, '-colorspace', 'bt709', clip);
  ffmpeg('-f', 'lavfi', '-i', "aevalsrc='gte(t,2)*sin(3000*t)':d=4", source);
  const ratios: number[] = [];
  const assembly: Parameters<typeof buildDrama>[0] = {
    scenes: [scene(0, 0.2, image), scene(0.2, 0.9, null, clip), scene(0.9, 1.6, null)],
    pieces: [
      { start: 2.5, end: 3.3 },
      { start: 0, end: 0.8 },
    ],
    source,
    seconds: 1.6,
    fontPath,
    outPath: join(out, 'drama.mp4'),
    ffmpegPath: 'ffmpeg',
    run: (args, options) => runProcess('ffmpeg', args, options),
    sourceColours: async () => ({ matrix: 'bt709', fullRange: false, hdr: null }),
    onProgress: (ratio) => ratios.push(ratio),
  };
  expect(await buildDrama({ ...assembly, source: image })).toEqual({ ok: false, reason: 'failed' });
  expect(readdirSync(out)).toEqual([]);
  expect(await buildDrama(assembly)).toEqual({ ok: true, path: assembly.outPath });
  expect(ratios.at(-1)).toBeGreaterThan(0.5);

  const probe =
    '-v error -select_streams v -show_entries stream=width,height,color_space,nb_frames -of csv=p=0';
  expect(`${execFileSync('ffprobe', [...probe.split(' '), assembly.outPath])}`.trim()).toBe(
    '1080,1920,bt709,48',
  );
  const pixels = (second: number, crop: string) => [
    ...ffmpeg(
      '-ss',
      `${second}`,
      '-i',
      assembly.outPath,
      '-vf',
      `crop=${crop}`,
      ...'-frames:v 1 -pix_fmt rgb24 -f rawvideo -'.split(' '),
    ),
  ];
  // The expected green of picture and clip, with a tenth less saturation. A wrong colour matrix would differ by about
  // twenty.
  for (const second of [0, 0.8]) {
    const off = pixels(second, '2:2')
      .slice(0, 3)
      .map((value, channel) => Math.abs(value - [40, 155, 69][channel]!));
    expect(Math.max(...off)).toBeLessThan(10);
  }
  expect(Math.max(...pixels(1.5, '2:2'))).toBeLessThan(8);
  expect(Math.max(...pixels(1.5, '200:40:840:60'))).toBeGreaterThan(150);
  const loudest = (second: number) =>
    Math.max(
      ...new Int8Array(ffmpeg('-ss', `${second}`, '-i', assembly.outPath, ...'-t 0.1 -f s8 -'.split(' '))),
    );
  expect([loudest(0.4) > 50, loudest(1.1) > 5]).toEqual([true, false]);

  // After the sermon was deleted, and then the film, another one has the same sound.
  const { pieces, seconds } = assembly;
  const run = (args: string[]) => runProcess('ffmpeg', args);
  const episode = { source, pieces, segment: { seconds }, video: assembly.outPath } as unknown as DramaItem;
  const [early, late] = [join(out, 'early'), join(out, 'late')];
  await keptSound({ source, pieces }, early, run);
  rmSync(source);
  await keptSound(episode, late, run);
  for (const kept of [early, late]) {
    rmSync(assembly.outPath);
    expect((await buildDrama({ ...assembly, ...(await soundOf(episode, kept, run)) })).ok).toBe(true);
    expect([loudest(0.4) > 50, loudest(0.7) > 50, loudest(1.1) > 5]).toEqual([true, true, false]);
  }
});
