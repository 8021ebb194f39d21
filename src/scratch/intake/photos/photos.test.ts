/*
 * Checks the sorting, measuring and preparing of photos, often exactly at the limits where an
 * answer changes. The first two groups pass boxes and computed RGBA bitmaps to synchronous
 * functions, so the expected numbers can be worked out by hand. The last group writes real image
 * files with sharp into a temporary folder. Its tests overwrite one shared path, so they must run
 * one after another.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, describe, expect, test } from 'vitest';
import { uprightSize } from '#media/pictures/upright.ts';
import { classifyPhoto, detailSpans, sliceDetail, spreadPick, textShareOf } from './photo-kind.ts';
import { blendsIn, calmSpotOf, edgeColorOf, edgeVarianceOf } from './photo-measures.ts';
import { usablePhoto } from './usable-photo.ts';

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index);
/** Lines of text that cover this share of a picture. */
const covering = (share: number) =>
  upTo(4).map((line) => ({ x: 0, y: (line * share) / 4, w: 1, h: share / 4 }));

function drawn(width: number, height: number, colourAt: (x: number, y: number) => number[]) {
  return Uint8Array.from(
    upTo(width * height).flatMap((at) => [...colourAt(at % width, Math.floor(at / width)), 255]),
  );
}

describe('kinds', () => {
  // Several rows sit on a limit to pin its comparison: a text share of 0.02 is not yet a screen,
  // 0.15 not yet a banner, a ratio of 3 not yet long, and an edge variance of 0.02 no longer
  // plain.
  test.each([
    [1.9, 0.03, 1, 'screen', true],
    [2.4, 0.5, 1, 'screen', true],
    [2.17, 0.02, 0, 'product', true],
    [2.5, 0.2, 0, 'detail', false],
    [3, 0, 1, 'lifestyle', true],
    [3.2, 0, 0, 'detail', false],
    [1, 0.15, 0.02, 'lifestyle', true],
    [1, 0.16, 0, 'banner', false],
  ])('%f times as high, %f text, edge variance %f: %s', (tall, share, edgeVariance, kind, pick) => {
    // The text comes as four lines because one box could be dropped as an object. At 100 by 240
    // with share 0.5, a single box would be 120 high and 100 wide, above the thickness limit of
    // 60, while each line is only 30 high.
    const photo = { width: 100, height: Math.round(100 * tall), boxes: covering(share), edgeVariance };
    expect(classifyPhoto(photo)).toEqual({ kind, textShare: share, pick });
  });

  // The cup is 420 pixels wide, above a quarter of 1600. The grass is wider than high, so only its
  // thickness gives it away: about 150 pixels against a limit of 128.
  test.each([
    ['a cup that was taken for a letter', 1200, 1600, { x: 0.3, y: 0.2, w: 0.35, h: 0.65 }],
    ['grass that was taken for a line', 512, 319, { x: 0.09, y: 0.13, w: 0.76, h: 0.47 }],
  ])('%s makes no banner', (_name, width, height, box) => {
    expect(classifyPhoto({ width, height, boxes: [box] }).kind).toBe('lifestyle');
  });

  test('text counts once, and only inside the picture', () => {
    // Clamping leaves 50 by 50 of the 100 by 100 cells. The box without width would still mark a
    // column, because 10.5 rounds down to 10 and up to 11, so it has to be skipped.
    const quarter = { x: 0.5, y: -0.5, w: 2, h: 1 };
    expect(textShareOf([quarter, quarter, { x: 0.105, y: 0.6, w: 0, h: 0.3 }])).toBe(0.25);
  });

  test('a long picture is looked at in twelve windows, and offers six with little text', () => {
    // Dividing a span's top by its height gives back its slot. There are 28 slots here, and twelve
    // are taken at steps of 27/11.
    const slots = detailSpans(100, 5000).map(({ top, bottom }) => Math.round(top / (bottom - top)));
    expect(slots).toEqual([0, 2, 5, 7, 10, 12, 15, 17, 20, 22, 25, 27]);
    // A height of 1440 holds nine spans of 160. The share of 0.08 is not below the limit, null was
    // not examined, and the last span fits but comes seventh.
    const boxesPerSlice = [0.01, 0.08, null, 0.05, 0, 0.06, 0.02, 0, 0].map((share) =>
      share === null ? null : covering(share),
    );
    const kept = sliceDetail({ width: 90, height: 1440, boxesPerSlice });
    expect(kept.map(({ position }) => position)).toEqual([0, 3, 4, 5, 6, 7]);
  });

  test('of many photos the first and a sample of the rest are taken', () => {
    expect(spreadPick(upTo(30))).toEqual([0, 1, 2, 3, 4, 7, 12, 17, 22, 27]);
    // With six left for five places, the positions 0.6, 1.8, 3, 4.2 and 5.4 are rounded down, so
    // only 7 is left out.
    expect(spreadPick(upTo(11))).toEqual([0, 1, 2, 3, 4, 5, 6, 8, 9, 10]);
    expect([spreadPick(upTo(3)), spreadPick(upTo(3), 0)]).toEqual([[0, 1, 2], []]);
  });
});

describe('measures', () => {
  test.each([
    ['a red cup on white', [200, 20, 20], false],
    ['a white cup with a red handle on white', [250, 250, 250], true],
  ] as const)('%s vanishes with its ground: %s', (_, cup, blends) => {
    const isIn = (at: number, from: number, to: number) => at >= from && at < to;
    const photo = drawn(50, 50, (x, y) => {
      // The red rim is two pixels wide and keeps the flood from the border out of the cup. The 400
      // white pixels inside then count as lost, far more than a tenth of the 576 shown.
      if (isIn(x, 12, 36) && isIn(y, 12, 36))
        return isIn(x, 14, 34) && isIn(y, 14, 34) ? [...cup] : [200, 20, 20];
      return [255, 255, 255];
    });
    expect(blendsIn(photo, 50, 50, '#ffffff')).toBe(blends);
  });

  test('a close photo has no ground that could be taken away: a cat would lose its fur', () => {
    // Fur fills only 75 of the 196 outermost pixels, well below the 95 percent that a plain
    // background needs.
    const cat = drawn(50, 50, (x, y) => (x < 35 && y > 8 ? [150, 115, 100] : [250, 240, 235]));
    expect(blendsIn(cat, 50, 50, '#967364')).toBe(true);
  });

  test('the edge band knows nothing of the middle', () => {
    // The band is 8 percent of 50, so 4 pixels on each side.
    const isMiddle = (at: number) => at >= 4 && at < 46;
    const framed = drawn(50, 50, (x, y) => (isMiddle(x) && isMiddle(y) ? [0, 255, 255] : [200, 10, 0]));
    expect([edgeColorOf(framed, 50, 50), edgeVarianceOf(framed, 50, 50)]).toEqual(['#c80a00', 0]);
    const halves = drawn(50, 50, (x) => (x < 25 ? [0, 0, 0] : [255, 255, 255]));
    expect(edgeVarianceOf(halves, 50, 50)).toBe(0.25);
  });

  /** Makes stripes whose strength depends on the height in the picture. */
  const striped = (strengthAt: (down: number) => number) =>
    drawn(27, 48, (x, y) => upTo(3).map(() => (x % 2) * strengthAt((y + 0.5) / 48)));
  const logo = (y: number) => [{ x: 0.45, y, w: 0.1, h: 0.01 }];

  test.each([
    ['stays on a blank picture', () => 0, [], 0.4],
    ['leaves a busy place', (down: number) => (down < 0.52 ? 200 : 0), [], 0.6],
    ['stays where others are hardly calmer', (down: number) => (down < 0.52 ? 100 : 90), [], 0.4],
    [
      'leaves a logo, even for a busier place',
      (down: number) => (down > 0.3 && down < 0.5 ? 0 : 99),
      logo(0.44),
      0.3,
    ],
    ['stays when text is everywhere', () => 50, covering(1), 0.4],
    ['passes over text beside it', () => 0, [{ x: 0, y: 0.4, w: 0.1, h: 0.1 }], 0.4],
  ])('the price card %s', (_name, strengthAt, textBoxes, y) => {
    expect(calmSpotOf(striped(strengthAt), 27, 48, { textBoxes }).y).toBe(y);
  });

  test('the price card rather covers text than a face, though the face is calmer', () => {
    // Cards at the first four heights all overlap the face, which ends at 0.55. Only 0.68 is free
    // of it, though its stripes are twenty times as strong.
    const face = [{ x: 0.3, y: 0.2, w: 0.4, h: 0.35 }];
    const ground = striped((down) => (down < 0.55 ? 10 : 200));
    expect(calmSpotOf(ground, 27, 48, { textBoxes: covering(1), faces: face }).y).toBe(0.68);
  });

  test.each([
    [{ fit: 'cover' }, []],
    [{ fit: 'contain' }, [0.3]],
    [{ fit: 'contain', alignY: 1 }, [0.5]],
    [{ fit: 'screen' }, [0.3]],
  ] as const)('text near the top of a square picture, placed by %o, blocks %j', (placed, blocked) => {
    const { scores } = calmSpotOf(
      drawn(9, 9, () => [0, 0, 0]),
      9,
      9,
      { ...placed, textBoxes: logo(0.1) },
    );
    // The flags are compared, not the chosen height, because a black picture has the same score
    // everywhere.
    expect(scores.filter(({ text }) => text).map(({ y }) => y)).toEqual(blocked);
  });
});

describe('a photo that was accepted can be used', () => {
  const root = mkdtempSync(join(tmpdir(), 'usable-photo-'));
  afterAll(() => rmSync(root, { recursive: true }));
  const path = join(root, 'photo.jfif');
  const plain = (width: number, height: number) =>
    sharp({ create: { width, height, channels: 3, background: 'teal' } });

  test('as it is, where it will do', async () => {
    await plain(40, 30).png().toFile(path);
    expect(await usablePhoto(path)).toEqual({ bytes: readFileSync(path), extension: '.png' });
  });

  test('without the place where it was taken, upright, when it is sent away', async () => {
    const place = { GPSLatitudeRef: 'N', GPSLatitude: '37/1 33/1 5940/100' };
    await plain(40, 30)
      .withExif({ IFD0: { Model: 'Phone 15' }, IFD3: place })
      .withMetadata({ orientation: 6 })
      .jpeg()
      .toFile(path);
    // Without its EXIF data the file can't say how to turn it, so the pixels themselves must be
    // rotated from 40 by 30 to 30 by 40.
    const { bytes } = (await usablePhoto(path, { isSent: true }))!;
    const { exif, width, height } = await sharp(bytes).metadata();
    expect([exif, width, height]).toEqual([undefined, 30, 40]);
  });

  test.each([
    ['a GIF', () => plain(40, 30).gif(), { width: 40, height: 30 }],
    [
      '48 megapixels, held upright',
      () => plain(8000, 6000).withMetadata({ orientation: 6 }).jpeg({ optimiseCoding: false }),
      { width: 3072, height: 4096 },
    ],
    [
      'a file above the cap',
      () => sharp(randomBytes(3 * 600 * 600), { raw: { width: 600, height: 600, channels: 3 } }).png(),
      { width: 600, height: 600 },
    ],
  ])('as a JPEG: %s', async (_name, make, size) => {
    await make().toFile(path);
    const { bytes, extension } = (await usablePhoto(path, { bytesMax: 1_000_000 }))!;
    expect([extension, uprightSize(bytes), bytes.length <= 1_000_000]).toEqual(['.jpg', size, true]);
  });
});
