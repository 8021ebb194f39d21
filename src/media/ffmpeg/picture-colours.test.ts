import { expect, test } from 'vitest';
import { screenColour } from './hdr-cube.ts';
import { pictureColours } from './picture-colours.ts';

test('a picture that tells nothing of its colours is read as browsers read it', () => {
  const table = [
    [{ height: 1080, pix_fmt: 'yuv420p' }, 'bt709'],
    [{ height: 720, pix_fmt: 'yuv420p', color_space: 'unknown' }, 'bt709'],
    [{ height: 576, pix_fmt: 'yuv420p' }, null],
    [{ height: 1080, pix_fmt: 'yuvj420p' }, null],
    [{ height: 1080, pix_fmt: 'yuv420p', color_space: 'smpte170m' }, null],
    [{ height: 1080, pix_fmt: 'yuv420p', codec_name: 'vp9' }, null],
    [{ height: 1080, pix_fmt: 'gbrp' }, null],
  ] as const;
  for (const [stream, matrix] of table)
    expect(pictureColours(stream), JSON.stringify(stream)).toMatchObject({ matrix });
});

test('HDR is as bright as in the editor: paper is nearly white, and only shine is brighter', () => {
  const level = (transfer: 'hlg' | 'pq', signal: number) =>
    screenColour(transfer, [signal, signal, signal]).map((value) => Math.round(255 * value));
  // Expected brightness as measured in a browser.
  for (const [transfer, signal, shown] of [
    ['hlg', 0.25, 59],
    ['hlg', 0.75, 230],
    ['hlg', 1, 255],
    ['pq', 0.5, 181],
  ] as const) {
    for (const value of level(transfer, signal)) expect(Math.abs(value - shown)).toBeLessThanOrEqual(3);
  }
});
