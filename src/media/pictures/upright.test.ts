import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { exifOrientation } from '../image-orientation.ts';
import { type Bitmap, bitmapOf, shrinkPicture, uprightSize, withRoomAbove } from './upright.ts';

const LIMITS = { edge: 512, qualities: [70], bytesMax: 2 ** 16 };

const plain = (width: number, height: number, background = 'red') =>
  sharp({ create: { width, height, channels: 4, background } });

/** Returns the colour in each corner: red, green, blue or white. */
function cornersOf({ bitmap, width, height }: Bitmap): string[] {
  return [0, width - 1, (height - 1) * width, height * width - 1].map((pixel) =>
    [0, 1, 2].map((channel) => Math.round(bitmap[4 * pixel + channel]! / 255)).join(''),
  );
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'a photo with orientation %i stands as ffmpeg shows it',
  async (orientation) => {
    const quarters = Buffer.from([255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255]);
    const photo = await sharp(quarters, { raw: { width: 2, height: 2, channels: 3 } })
      .resize(96, 64, { fit: 'fill', kernel: 'nearest' })
      .withMetadata({ orientation })
      .jpeg()
      .toBuffer();
    const args = '-v error -f jpeg_pipe -i - -f rawvideo -pix_fmt rgba -'.split(' ');
    const size = orientation >= 5 ? { width: 64, height: 96 } : { width: 96, height: 64 };
    const shown = cornersOf({ bitmap: execFileSync('ffmpeg', args, { input: photo }), ...size });

    expect([exifOrientation(photo), uprightSize(photo)]).toEqual([orientation, size]);
    const shrunk = await shrinkPicture(photo, { ...LIMITS, edge: 48 });
    if (typeof shrunk === 'string') throw new Error(shrunk);
    expect(shrunk).toMatchObject({ width: size.width / 2, height: size.height / 2 });
    // The copy has no orientation mark, which would turn it a second time.
    expect(cornersOf((await bitmapOf(shrunk.jpeg))!)).toEqual(shown);
  },
);

test.each([
  ['continues a backdrop', [150, 100, 100], [100, 100, 150], ['100', '001']],
  ['has one colour above things that end at the edge', [255, 0, 0], [255, 0, 200], ['100', '100']],
])('room above a picture %s', async (_name, left, right, above) => {
  const photo = await sharp(Buffer.from([...left, ...right]), { raw: { width: 2, height: 1, channels: 3 } })
    .resize(200, 100, { fit: 'fill', kernel: 'nearest' })
    .png()
    .toBuffer();
  const raised = (await bitmapOf((await withRoomAbove(photo, 60, 95))!))!;
  const corners = cornersOf(raised);
  expect([raised.width, raised.height, ...corners.slice(0, 2)]).toEqual([200, 160, ...above]);
  expect(corners.slice(2)).toEqual(cornersOf((await bitmapOf(photo))!).slice(2));
});

test('the orientation is found behind other segments, and in neither a cut nor a foreign head', () => {
  const head = (value: string) =>
    Buffer.from(
      `ffd8 ffe10008687474703a2f ffe1001e457869660000 4d4d002a00000008 0001 0112000300000001${value}0000`.replaceAll(
        ' ',
        '',
      ),
      'hex',
    );
  const heads = [head('0006'), head('0009'), head('0006').subarray(0, 30), Buffer.from('GIF89a')];
  expect(heads.map(exifOrientation)).toEqual([6, 1, 1, 1]);
});

test.each([
  ['a clear PNG lies on white', () => plain(8, 8, '#00000000').png(), '111'],
  ['a clear GIF lies on white', () => plain(8, 8, '#00000000').gif(), '111'],
  ['a WebP', () => plain(8, 8, 'blue').webp(), '001'],
  ['a grey JPEG', () => plain(8, 8, 'black').toColourspace('b-w').jpeg(), '000'],
  ['a printer’s JPEG', () => plain(8, 8).removeAlpha().toColourspace('cmyk').jpeg(), '100'],
  ['a PNG of 16 bits', () => plain(8, 8, 'lime').toColourspace('rgb16').png(), '010'],
])('%s', async (_name, make, colour) => {
  const pixels = (await bitmapOf(await make().toBuffer(), 4))!;
  expect([pixels.bitmap.length, ...cornersOf(pixels)]).toEqual([64, colour, colour, colour, colour]);
});

test('quality steps down until the picture fits, and a small one is not enlarged', async () => {
  const noise = await sharp(randomBytes(300 * 200 * 3), { raw: { width: 300, height: 200, channels: 3 } })
    .png()
    .toBuffer();
  const within = (bytesMax: number) => shrinkPicture(noise, { edge: 512, qualities: [90, 20], bytesMax });
  expect(await within(20_000)).toMatchObject({ width: 300, height: 200 });
  expect(await within(2000)).toBe('size');
});

test('what is broken, huge or no photo is refused', async () => {
  const jpeg = await sharp(randomBytes(120_000), { raw: { width: 200, height: 200, channels: 3 } })
    .jpeg()
    .toBuffer();
  const huge = await plain(8, 8).png().toBuffer();
  huge.writeUInt32BE(8000, 16);
  huge.writeUInt32BE(7000, 20);
  const svg = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>');
  const files = [
    huge,
    jpeg.subarray(0, jpeg.length / 2),
    jpeg.subarray(0, 5),
    svg,
    Buffer.from('GIF89a\0\0\0\0'),
  ];
  const answers = await Promise.all(files.map((bytes) => shrinkPicture(bytes, LIMITS)));
  expect(answers).toEqual(['size', 'failed', 'failed', 'failed', 'failed']);
});
