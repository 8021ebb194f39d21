import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { resampleTicks } from './apng-pack.ts';
import { cropStrip } from './crop-strip.ts';
import { type ConvertOptions, prepareImageFile, runToClose, sweepConvertLeftovers } from './image-convert.ts';
import { readImageHeadDimensions } from './picture-heads.ts';

// ffmpeg would read this folder name as a pattern unless told otherwise.
const dir = mkdtempSync(join(tmpdir(), 'convert-%d-'));
afterAll(() => rmSync(dir, { recursive: true }));

const optionsWith = (more: Partial<ConvertOptions> = {}): ConvertOptions => ({
  ffmpegPath: 'ffmpeg',
  run: runToClose,
  tmpDir: mkdtempSync(join(dir, 'tmp-')),
  platform: 'linux',
  decodeFrames: async () => null,
  ...more,
});
function saved(name: string, bytes: Buffer): string {
  writeFileSync(join(dir, name), bytes);
  return join(dir, name);
}
const plain = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 4, background } });
const frames = await Promise.all(
  ['red', 'lime', 'blue'].map((colour) => plain(16, 8, colour).png().toBuffer()),
);
const moving = () => sharp(frames, { join: { animated: true } });
const gif = saved(
  'moving.GIF',
  await moving()
    .gif({ delay: [0, 40, 200] })
    .toBuffer(),
);
const webp = saved('moving.webp', await moving().webp({ delay: 100 }).toBuffer());

/** Returns the strongest colour channel of each frame. */
function coloursOf(apng: string): string {
  const args = [
    '-v',
    'error',
    '-f',
    'apng',
    '-i',
    apng,
    '-s',
    '1x1',
    '-pix_fmt',
    'rgb24',
    '-f',
    'rawvideo',
    '-',
  ];
  return [...execFileSync('ffmpeg', args)].map((value, at) => (value > 200 ? 'rgb'[at % 3] : '')).join('');
}

test.each([
  [[100, 100, 100], '00111222'],
  [[0, 10, Number.NaN], '00111222'],
  [[20, 20, 20, 20], '13'],
  [[30, 30, 30, 30, 30], '0234'],
  [[60_000, 40], '0'.repeat(250)],
])('delays of %j show the frames %s', (delays, ticks) => {
  expect(resampleTicks(delays).join('')).toBe(ticks);
});

test('a GIF keeps its timing as a steady APNG, which is not packed again; an unsteady one is', async () => {
  const options = optionsWith();
  const packed = await prepareImageFile(gif, options);
  if (!packed.ok) throw new Error(packed.reason);
  expect(packed).toMatchObject({ temp: true, firstFrame: false, animated: { frames: 9, seconds: 0.36 } });
  expect(coloursOf(packed.path)).toBe('rrgbbbbbb');
  expect(readdirSync(options.tmpDir)).toHaveLength(1);
  expect(await prepareImageFile(packed.path, options)).toEqual({ ...packed, temp: false });

  const source = ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=800x80:r=10:d=0.4'];
  execFileSync('ffmpeg', [...source, '-f', 'apng', join(dir, 'slow.png')]);
  const slow = await prepareImageFile(join(dir, 'slow.png'), options);
  expect(slow).toMatchObject({ temp: true, animated: { frames: 10 } });
  expect(slow.ok && readImageHeadDimensions(slow.path)).toEqual({ width: 720, height: 72 });
});

test('a moving WebP is packed from the frames that the page decodes', async () => {
  const decodeFrames = async () => ({ frames, durationsMs: [40, 80, 40], truncated: true });
  const packed = await prepareImageFile(webp, optionsWith({ decodeFrames }));
  expect(packed).toMatchObject({ trimmed: true });
  expect(packed.ok && coloursOf(packed.path)).toBe('rggb');
});

test('a pack that takes too long is stopped, and the first frame is kept', async () => {
  const run: ConvertOptions['run'] = (command, args, options) =>
    options?.signal ? runToClose('sleep', ['600'], options) : runToClose(command, args);
  const options = optionsWith({ run, packTimeoutMs: 20 });
  expect(await prepareImageFile(gif, options)).toMatchObject({ ok: true, firstFrame: true });
  expect(readdirSync(options.tmpDir)).toHaveLength(1);
});

test.each([
  ['wide%03d.webp', () => plain(8000, 20, 'red').removeAlpha().webp(), '.jpg', 4096],
  ['print.jpg', () => plain(8000, 20, 'red').withIccProfile('p3').jpeg(), '.jpg', 4096],
  ['clear.webp', () => plain(300, 20, '#f008').webp(), '.png', 300],
  ['still.gif', () => plain(30, 20, 'red').gif(), '.png', 30],
])('%s becomes a still', async (name, picture, extension, width) => {
  const still = await prepareImageFile(saved(name, await picture().toBuffer()), optionsWith());
  expect(still.ok && [extname(still.path), readImageHeadDimensions(still.path)?.width]).toEqual([
    extension,
    width,
  ]);
});

test.each(['p3', 'cmyk'])(
  'a picture with the profile %s keeps its colours in programs that ignore profiles',
  async (profile) => {
    const background = { r: 200, g: 60, b: 40 };
    const picture = sharp({ create: { width: 32, height: 32, channels: 3, background } });
    const photo = await picture.withIccProfile(profile).jpeg().toBuffer();
    const options = optionsWith();
    const prepared = await prepareImageFile(saved(`${profile}.jpg`, photo), options);
    if (!prepared.ok) throw new Error(prepared.reason);
    const args = [
      '-v',
      'error',
      '-f',
      'jpeg_pipe',
      '-i',
      prepared.path,
      '-f',
      'rawvideo',
      '-pix_fmt',
      'rgb24',
      '-',
    ];
    const [red, green, blue] = execFileSync('ffmpeg', args);
    expect(Math.hypot(red! - 200, green! - 60, blue! - 40)).toBeLessThan(12);
    expect(await prepareImageFile(prepared.path, options)).toEqual({ ...prepared, temp: false });
  },
);

const huge = Buffer.from(frames[0]!);
huge.writeUInt32BE(7072, 16);
huge.writeUInt32BE(7072, 20);
const heic = saved('photo.heic', Buffer.from('\0\0\0\x18ftypmif1'));

test.each<[string, string, Partial<ConvertOptions>?]>([
  ['too-many-pixels', saved('huge.png', huge)],
  ['unreadable', saved('cut.gif', readFileSync(gif).subarray(0, 14))],
  ['unreadable', webp],
  ['needs-mac', heic],
  ['too-large', gif, { maxBytes: 10 }],
  ['too-large-converted', gif, { maxBytes: readFileSync(gif).length }],
  [
    'too-many-pixels',
    heic,
    { platform: 'darwin', run: async () => ({ stdout: 'pixelWidth: 9000\npixelHeight: 9000' }) },
  ],
])('refuses as %s and leaves nothing', async (reason, path, more) => {
  const options = optionsWith(more);
  expect(await prepareImageFile(path, options)).toEqual({ ok: false, reason });
  expect(readdirSync(options.tmpDir)).toEqual([]);
});

test('a strip is turned upright before its middle is cut out', async () => {
  const middle = { input: await plain(44, 20, 'lime').png().toBuffer() };
  const lying = plain(100, 20, 'red').composite([middle]).withMetadata({ orientation: 6 });
  const source = saved('strip.jpg', await lying.jpeg().toBuffer());
  expect(readImageHeadDimensions(source)).toEqual({ width: 20, height: 100 });
  const cut = await cropStrip(source, { width: 9, height: 16 }, optionsWith());
  if (!cut.ok) throw new Error(cut.reason);
  expect(readImageHeadDimensions(cut.path)).toEqual({ width: 20, height: 36 });
  expect((await sharp(cut.path).stats()).channels[0]!.max).toBeLessThan(60);
  expect(await cropStrip(source, { width: 1, height: 5 }, optionsWith())).toEqual({
    ok: false,
    reason: 'invalid',
  });
});

test('the sweep takes only its own old leftovers', async () => {
  const { tmpDir } = optionsWith();
  for (const name of ['0123456789ab.png', 'ba9876543210-frames', 'mine.png'])
    writeFileSync(join(tmpDir, name), '');
  mkdirSync(join(tmpDir, '0123456789ab-frames', 'raw'), { recursive: true });
  expect(await sweepConvertLeftovers(tmpDir, Date.now() + 60_000)).toEqual([]);
  await sweepConvertLeftovers(tmpDir, Date.now() + 11 * 60_000);
  expect(readdirSync(tmpDir)).toEqual(['ba9876543210-frames', 'mine.png']);
});
