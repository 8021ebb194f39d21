/*
 * Checks which files each path rule of the library accepts, and how the orientation of a photo is
 * read. Both tests use real files in one temporary folder, which is removed at the end. The photo
 * is made by running ffmpeg, so that program must be on the PATH.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { readImageOrientation } from './image-orientation.ts';
import { createLibraryPaths } from './library-paths.ts';

const root = mkdtempSync(join(tmpdir(), 'clip-files-'));
const at = (...path: string[]) => join(root, ...path);
const put = (...path: string[]) => {
  mkdirSync(at(...path.slice(0, -1)), { recursive: true });
  writeFileSync(at(...path), '');
  return at(...path);
};
afterAll(() => rmSync(root, { recursive: true }));

test('a clip may name files of the library and built-in backgrounds, and marks only as marks', () => {
  const [picture, mark, shipped] = [
    put('assets', 'layers', 'a.png'),
    put('assets', 'brand-mark', 'm.png'),
    put('backgrounds', 'b.png'),
  ];
  const secret = put('secret.png');
  // The link lies in the library but leads out of it, so a check of the path's text alone would
  // accept it.
  symlinkSync(secret, at('assets', 'link.png'));
  const paths = createLibraryPaths({
    getAssetsRootDir: () => at('assets'),
    getBackgroundsDir: () => at('backgrounds'),
    getStickersDir: () => at('stickers'),
    getEmojiDir: () => at('emoji'),
  });
  // The expected lists below follow this order. The last file is never created, which shows that a
  // path in the right folder isn't enough.
  const files = [picture, mark, shipped, secret, at('assets', 'link.png'), at('assets', 'gone.png')];
  expect(files.map(paths.isLibraryFile)).toEqual([true, true, false, false, false, false]);
  expect(files.map(paths.isAllowedBackgroundPath)).toEqual([true, true, true, false, false, false]);
  expect(files.map(paths.isBrandMarkPathAllowed)).toEqual([false, true, false, false, false, false]);
  expect(files.map(paths.isAllowedLayerPath)).toEqual([true, true, false, false, false, false]);
  const others = [
    put('stickers', 'animated', 's.png'),
    put('emoji', 'anim-512', 'e.png'),
    put('emoji', '2d-72', 'e.png'),
  ];
  expect(others.map(paths.isAllowedLayerPath)).toEqual([true, true, false]);
});

test('a photo tells how it was held', () => {
  const photo = at('photo.jpg');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=s=16x16', '-frames:v', '1', photo]);
  expect(readImageOrientation(photo)).toBe(1);
  const plain = readFileSync(photo);
  // The orientation is padded to two hex digits, so 6 becomes 06. A single digit would shift
  // everything after it.
  const exif = (orientation: number) =>
    Buffer.from(
      `ffe10022457869660000` +
        `4d4d002a00000008` +
        `0001011200030000000100${orientation.toString(16).padStart(2, '0')}0000` +
        '00000000',
      'hex',
    );
  // The block goes in after the first two bytes, because a JPEG must begin with its start marker.
  writeFileSync(photo, Buffer.concat([plain.subarray(0, 2), exif(6), plain.subarray(2)]));
  expect(readImageOrientation(photo)).toBe(6);
  expect(readImageOrientation(at('gone.jpg'))).toBe(1);
});
