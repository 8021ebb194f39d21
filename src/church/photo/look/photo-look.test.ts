import { existsSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { heldUpright } from '#media/testing/held-upright.ts';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';
import { testFolder, tools } from '../testing/folder.ts';
import { apart, numberedClip, pixelOf } from '../testing/media.ts';
import { type LookInput, lookPhotos } from './photo-look.ts';

const FACE = { x: 0.1, y: 0.2, w: 0.3, h: 0.4 };
const drawn = (width: number, height: number, shapes: string) =>
  sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${shapes}</svg>`,
    ),
  );

function setUp() {
  const [dir, workDir] = [testFolder(), testFolder()];
  const put = (name: string, bytes: Uint8Array | string) => {
    writeFileSync(join(dir, name), bytes);
    return join(dir, name);
  };
  const look = (files: string[], more: Partial<LookInput> = {}) =>
    lookPhotos({
      files,
      tools: { ...tools, convertHeic: undefined },
      workDir,
      firstNumber: 8,
      signal: new AbortController().signal,
      onProgress() {},
      findFaces: async (jpegs) => jpegs.map(() => ({ faces: [FACE] })),
      findPerson: async (_, width, height) => new Uint8Array(width * height).fill(255),
      ...more,
    });
  return { dir, workDir, put, look };
}

const turned = () =>
  drawn(
    2400,
    1200,
    '<rect width="2400" height="1200" fill="blue"/><rect width="1200" height="1200" fill="red"/>',
  )
    .withMetadata({ orientation: 6 })
    .withExif({ IFD2: { DateTimeOriginal: '2024:08:10 09:30:05' } })
    .jpeg()
    .toBuffer();

test('photos come in upright and on white, and what is refused takes no number and leaves no file', async () => {
  const { workDir, put, look } = setUp();
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const;
  const grainy = await sharp({ create: { width: 300, height: 200, channels: 3, background: 'grey', noise } })
    .jpeg()
    .toBuffer();
  // This file only has a header that claims 12,000 × 10,001 pixels.
  const huge = Buffer.concat([grainy], 500_000);
  huge.writeUInt32BE(10_001 * 2 ** 16 + 12_000, huge.indexOf('ffc00011', 0, 'hex') + 5);
  const { photos, refused } = await look([
    put('cut.jpg', grainy.subarray(0, grainy.length / 2)),
    put('turned.JPG', await turned()),
    put('words.png', 'no picture'),
    put('moving.gif', await drawn(8, 8, '').gif().toBuffer()),
    put('phone.heic', grainy),
    put('huge.jpg', huge),
    put('clear.png', await drawn(101, 61, '<rect width="40" height="61"/>').png().toBuffer()),
    // The picture is intact, but ffmpeg reports a missing end when it first reads it.
    put(
      'flat.jpg',
      await sharp({ create: { width: 300, height: 400, channels: 3, background: '#c03020' } })
        .jpeg()
        .toBuffer(),
    ),
  ]);
  expect(refused.map(({ file, reason }) => `${basename(file)} ${reason}`)).toEqual([
    'cut.jpg unreadable',
    'words.png unreadable',
    'moving.gif kind',
    'phone.heic heic',
    'huge.jpg too-big',
  ]);
  expect(photos).toMatchObject([
    {
      id: 'p08',
      width: 1080,
      height: 2160,
      takenAt: '2024-08-10T09:30:05',
      faces: [FACE],
      person: { x: 0.5, y: 0.5 },
    },
    { id: 'p09', width: 101, height: 61, taken: null },
    { id: 'p10', sharp: 0 },
  ]);
  const [upright, clear] = photos;
  expect(await sharp(upright!.thumbPath).metadata()).toMatchObject({ width: 240, height: 480 });
  expect(apart(await pixelOf(upright!.normPath, 900, 100), [255, 0, 0])).toBeLessThan(5);
  expect(await pixelOf(clear!.normPath, 90, 30)).toEqual([255, 255, 255]);
  expect(clear!.luma).toBeCloseTo(0.6, 1);
  expect(readdirSync(workDir)).toEqual(
    ['norm', 'thumb'].flatMap((name) => ['08', '09', '10'].map((n) => `${name}-${n}.jpg`)),
  );
});

test('a converted photo keeps its own path, and finders that fail refuse nothing', async () => {
  const { workDir, put, look } = setUp();
  const [file, jpeg] = [put('phone.heic', 'heic'), put('converted', await turned())];
  const fail = () => Promise.reject(new Error('no model'));
  const converting = { ...tools, convertHeic: (_: string, to: string) => copyFile(jpeg, to) };
  const { photos } = await look([file], { tools: converting, findFaces: fail, findPerson: fail });
  expect(photos).toMatchObject([{ file, taken: '2024-08-10', width: 1080, faces: [], person: null }]);
  expect(readdirSync(workDir)).toHaveLength(2);
});

test.runIf(existsSync('/dev/full'))('a full disk ends the look and blames no photo', async () => {
  const { workDir, put, look } = setUp();
  symlinkSync('/dev/full', join(workDir, 'norm-08.jpg'));
  await expect(look([put('a.jpg', await turned())])).rejects.toThrow('No space left');
});

test('a clip is seen as it is shown, and in its own colours', async () => {
  const { dir, workDir, put, look } = setUp();
  const [lying, upright, voice] = ['lying.mp4', 'upright.mov', 'voice.mp4'].map((name) =>
    join(dir, name),
  ) as [string, string, string];
  const scenes = 'color=0x2e8b57:s=320x180:d=3,format=rgb24,drawbox=c=white:t=fill:enable=gte(t\\,2.4)';
  ffmpeg(
    '-f',
    'lavfi',
    '-i',
    scenes,
    '-vf',
    'scale=out_color_matrix=bt709,format=yuv420p',
    '-colorspace',
    'bt709',
    lying,
  );
  ffmpeg('-i', lying, '-c', 'copy', '-metadata', 'creation_time=2024-03-01T12:00:00', upright);
  heldUpright(upright);
  numberedClip(voice, 1, '-map', '1');

  const { photos, refused } = await look([voice, put('broken.mov', 'no clip'), upright]);
  expect(refused.map(({ reason }) => reason)).toEqual(['kind', 'unreadable']);
  const shown = { width: 180, height: 320, faces: [FACE] };
  const video = { ...shown, duration: 3, hasAudio: false, cuts: [2.5], motion: { length: 12 } };
  expect(photos).toMatchObject([{ ...shown, id: 'p08', kind: 'video', taken: '2024-03-01', video }]);
  expect(apart(await pixelOf(photos[0]!.normPath, 90, 160), [0x2e, 0x8b, 0x57])).toBeLessThanOrEqual(3);
  expect(readdirSync(workDir)).toEqual(['clip-08.mp4', 'norm-08.jpg', 'thumb-08.jpg']);
});
