/*
 * Writes small hand-made MP4 files into one shared temporary folder and checks what the box
 * readers report about them. The builders put a size and a type in front of zero bytes, and the
 * size may be untrue, which is how damaged files are made. One test covers the order and end of
 * the top-level boxes, the other the limits on the search for a stream's description.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { h264HeadOf, isFastStartMp4, mp4BoxesCompleteOf } from './mp4-boxes.ts';

let dir: string;
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'boxes-'));
});
afterAll(() => rm(dir, { recursive: true }));

/**
 * `declared` is only written into the header and doesn't change the real length: `box('mdat', 10,
 * 118)` has 18 bytes but claims 118, so 100 are missing.
 */
function box(type: string, payload = 0, declared = 8 + payload): Buffer {
  const bytes = Buffer.alloc(8 + payload);
  bytes.writeUInt32BE(declared, 0);
  bytes.write(type, 4, 'latin1');
  return bytes;
}

/** Makes a box whose real size is stored in the eight bytes after the header. */
function longBox(type: string, payload: number): Buffer {
  // A declared size of 1 sends the reader to the next eight bytes, so `longBox('mdat', 30)` is 46
  // bytes long.
  const bytes = box(type, 8 + payload, 1);
  bytes.writeBigUInt64BE(BigInt(bytes.length), 8);
  return bytes;
}

test('the order and the end of the top boxes tell whether a copy is good', async () => {
  // In the '64-bit size' case the index comes last, yet `fastStart` is true: the list of boxes
  // ends at the mdat, so the moov isn't seen.
  const cases: [name: string, boxes: Buffer[], fastStart: boolean, complete: boolean][] = [
    ['index first', [box('ftyp', 4), box('moov', 20), box('mdat', 50)], true, true],
    ['index last', [box('ftyp', 4), box('mdat', 50), box('moov', 20)], false, true],
    ['cut short', [box('ftyp'), box('moov'), box('mdat', 10, 118)], true, false],
    ['bytes behind the last box', [box('ftyp'), Buffer.alloc(5)], true, false],
    ['last box runs to the end', [box('moov'), box('mdat', 30, 0)], true, true],
    ['64-bit size', [longBox('mdat', 30), box('moov')], true, true],
    ['64-bit size cut off', [box('mdat', 4, 1)], true, false],
    ['empty', [], true, true],
  ];
  for (const [name, boxes, fastStart, complete] of cases) {
    const path = join(dir, `${name}.mp4`);
    await writeFile(path, Buffer.concat(boxes));
    expect([await isFastStartMp4(path), await mp4BoxesCompleteOf(path)], name).toEqual([fastStart, complete]);
  }
  expect(await isFastStartMp4(join(dir, 'missing'))).toBe(true);
  expect(await mp4BoxesCompleteOf(join(dir, 'missing'))).toBe(false);
});

test('a damaged file is given up instead of being searched for minutes', async () => {
  // Wraps from the inside out, so the last type becomes the outermost box.
  const within = (content: Buffer, ...types: string[]) =>
    types.reduce((inner, type) => Buffer.concat([box(type, 0, 8 + inner.length), inner]), content);
  // `found` is the length without the 8-byte header. 5000 boxes exceed the limit of 4096 visited
  // boxes, whether they are in a row or nested.
  const cases: [name: string, bytes: Buffer, found: number | undefined][] = [
    ['whole', Buffer.concat([box('free'), within(box('avcC', 30), 'trak', 'moov')]), 30],
    ['endless row', Buffer.concat([...Array<Buffer>(5000).fill(box('free')), box('avcC', 30)]), undefined],
    ['endless depth', within(box('avcC', 30), ...Array<string>(5000).fill('moov')), undefined],
    ['huge description', box('avcC', 100_000), undefined],
  ];
  for (const [name, bytes, found] of cases) {
    const path = join(dir, `${name}.mp4`);
    await writeFile(path, bytes);
    expect((await h264HeadOf(path))?.bytes.length, name).toBe(found);
  }
});
