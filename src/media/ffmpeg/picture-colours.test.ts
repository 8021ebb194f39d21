import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { screenColour } from './hdr-cube.ts';
import { pictureColours, toDrawingColours } from './picture-colours.ts';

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

test('skin in an HDR10 film has the colour that it has in the editor', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'colours-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const colours = pictureColours({ color_space: 'bt2020nc', color_transfer: 'smpte2084' });
  const toScreen = await toDrawingColours(Promise.resolve(colours), join(folder, 'pq.cube'));
  const stored = 'format=yuv444p10,geq=lum=504:cb=493:cr=531';
  const args = ['-v', 'error', '-f', 'lavfi', '-i', 'nullsrc=s=16x16', '-frames:v', '1'];
  const filters = ['-vf', `${stored},${toScreen}`, '-pix_fmt', 'rgb24', '-f', 'rawvideo', '-'];
  const shown = [...execFileSync('ffmpeg', [...args, ...filters]).subarray(0, 3)];
  // As measured on the stage.
  for (const [index, level] of [220, 174, 142].entries())
    expect(Math.abs(shown[index]! - level), `${shown}`).toBeLessThanOrEqual(6);
});
