import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp, { type Sharp } from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { nodeProgram } from '../../../test/node-program.ts';
import { runToClose } from '../pictures/image-convert.ts';
import { keySticker } from './key-sticker.ts';
import { stickerFromFile } from './sticker-file.ts';

const SIDE = 200;
const disc = (radius: number, fill: string, x = 100) =>
  `<circle cx="${x}" cy="100" r="${radius}" fill="${fill}"/>`;
const painted = (ground: string, shapes: string) =>
  sharp(
    Buffer.from(
      `<svg width="${SIDE}" height="${SIDE}"><rect width="100%" height="100%" fill="${ground}"/>${shapes}</svg>`,
    ),
  );
const keyed = async (ground: string, shapes: string) =>
  keySticker({ rgba: await painted(ground, shapes).raw().toBuffer(), width: SIDE, height: SIDE });

test.each([
  ['#00d900', 'green', [224, 64, 48]],
  ['#f0f', 'magenta', [240, 200, 160]],
  ['#0f0', 'green', [255, 255, 255]],
])('on %s a soft edge keeps its cover and gets no fringe of the key', async (ground, key, colour) => {
  const sticker = await keyed(ground, disc(60, `rgb(${colour})`));
  if (!sticker.ok) throw new Error(sticker.reason);
  expect(sticker).toMatchObject({ key, width: 128, height: 128 });
  let [area, fringe] = [0, 0];
  for (let at = 0; at < sticker.rgba.length; at += 4) {
    const cover = sticker.rgba[at + 3]! / 255;
    area += cover;
    fringe = Math.max(
      fringe,
      ...colour.map((value, channel) => cover * Math.abs(value - sticker.rgba[at + channel]!)),
    );
  }
  expect(Math.abs(area - Math.PI * 60 ** 2)).toBeLessThan(60);
  expect(fringe).toBeLessThan(30);
});

test("a large gap in the subject is cleared; a speck of the key and the subject's own green stay", async () => {
  const sticker = await keyed('#0f0', disc(60, '#228b22') + disc(10, '#0f0') + disc(2, '#0f0', 130));
  if (!sticker.ok) throw new Error(sticker.reason);
  const pixelAt = (x: number) => [...sticker.rgba.subarray(4 * (64 * 128 + x - 36)).slice(0, 4)];
  expect([pixelAt(100)[3], pixelAt(130), pixelAt(60)]).toEqual([0, [0, 255, 0, 255], [34, 139, 34, 255]]);
});

test.each([
  ['no-key', '#fff', disc(60, 'red')],
  ['no-key', '#0f0', disc(105, 'red')],
  ['empty', '#0f0', disc(20, 'red')],
  ['soft', '#0f0', disc(60, '#00b000')],
])('answers %s', async (reason, ground, shapes) => {
  expect(await keyed(ground, shapes)).toEqual({ ok: false, reason });
});

test('a file is keyed in a worker, and only a success leaves anything behind', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'sticker-%d-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const workerPath = join(dir, 'worker.mjs');
  writeFileSync(workerPath, await nodeProgram(`import './sticker-worker.ts';`, import.meta.dirname));
  const key = async (name: string, picture: Sharp) => {
    await picture.toFile(join(dir, name));
    const files = { inPath: join(dir, name), outPath: join(dir, `${name}.keyed.png`) };
    return stickerFromFile(files, { run: runToClose, ffmpegPath: 'ffmpeg', workerPath });
  };
  expect(await key('a.webp', painted('#0f0', disc(60, 'red')))).toMatchObject({ ok: true, key: 'green' });
  expect((await sharp(join(dir, 'a.webp.keyed.png')).stats()).isOpaque).toBe(false);
  expect(await key('b.jpg', painted('#888', ''))).toEqual({ ok: false, reason: 'no-key' });
  expect(await key('c.gif', painted('#0f0', ''))).toEqual({ ok: false, reason: 'unreadable' });
  expect(readdirSync(dir)).toEqual(['a.webp', 'a.webp.keyed.png', 'b.jpg', 'c.gif', 'worker.mjs']);
});
