/*
 * Checks the WOFF2 decoder from three sides: a real web font is compared with the output of
 * external tools, small files built by hand reach rare branches and refusals, and the worker
 * thread must give the same bytes as a direct call. The hand-built files come from `woff2`, which
 * packs table descriptions into a header, a directory and one Brotli block. Files for the tools
 * and the threads share a temporary folder that is removed at the end.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { afterAll, expect, test } from 'vitest';
import { nodeProgram } from '../../../../test/node-program.ts';
import { posixTest } from '../../../../test/posix.ts';
import { fontTable } from '../../font-file.ts';
import { decodeWoff2, MAX_OUTPUT } from './decode.ts';
import { decodeWoff2Off } from './decode-off.ts';
import { int16s, uint16s } from './reader.ts';

const WEB_FONT = readFileSync(
  'node_modules/pretendard/dist/web/variable/woff2-dynamic-subset/PretendardVariable.subset.91.woff2',
);
const folder = mkdtempSync(join(tmpdir(), 'woff2-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Wraps the table's bytes as a Buffer without copying them, so that they can be compared with
 * other Buffers.
 */
function tableOf(font: Uint8Array, tag: string): Buffer {
  const { buffer, byteOffset, byteLength } = fontTable(font, tag)!;
  return Buffer.from(buffer, byteOffset, byteLength);
}

posixTest(
  'the sanitiser of browsers accepts a decoded font, and the reference decoder finds the same glyphs',
  () => {
    const { sfnt, ext } = decodeWoff2(WEB_FONT)!;
    const run = (program: string, file: string) =>
      execFileSync(program, [file], { cwd: folder, stdio: 'pipe' });
    writeFileSync(join(folder, `ours${ext}`), sfnt);
    writeFileSync(join(folder, 'theirs.woff2'), WEB_FONT);
    // The name is fixed, so this relies on the decoder having answered `.ttf`. A non-zero exit
    // code makes `execFileSync` throw, which fails the test.
    run('ots-sanitize', 'ours.ttf');
    // The reference tool writes the same points with other flags, so our output is also passed through it before
    // comparing.
    run('woff2_compress', 'ours.ttf');
    const [ours, theirs] = ['ours', 'theirs'].map((name) => {
      run('woff2_decompress', `${name}.woff2`);
      return readFileSync(join(folder, `${name}.ttf`));
    });
    for (const tag of ['glyf', 'hmtx', 'cmap'])
      expect(tableOf(ours!, tag).equals(tableOf(theirs!, tag)), tag).toBe(true);

    // `swap32` works in place, so it gets a copy. `Uint8Array.from` copies again into a buffer
    // that starts at offset 0, because a Buffer may be a slice of a larger pool. The swap turns
    // big-endian words into the order of a little-endian machine.
    const words = new Uint32Array(Uint8Array.from(Buffer.from(sfnt).swap32()).buffer);
    expect(words.reduce((sum, word) => (sum + word) >>> 0)).toBe(0xb1b0afba);
  },
);

/** `stated` is the length written in the directory when it differs from the data's real length. */
type Table = { tag: string; data: Buffer; version?: number; stated?: number; origLength?: number };

/**
 * Writes seven bits per byte, highest first, with the top bit set on all but the last byte: 300
 * becomes 0x82, 0x2c.
 */
function base128(value: number): number[] {
  const digits = [value & 127];
  for (let rest = value >>> 7; rest > 0; rest >>>= 7) digits.unshift(128 | (rest & 127));
  return digits;
}

/**
 * Index 63 makes the decoder read the tag as text. `origLength` must be given exactly for tables
 * that the decoder takes as transformed, since only those have two lengths in the directory.
 */
function woff2(tables: Table[], flavor = '\0\x01\0\0'): Buffer {
  const directory = tables.flatMap(({ tag, data, version = 0, stated = data.length, origLength }) => [
    63 | (version << 6),
    ...Buffer.from(tag),
    ...(origLength === undefined ? [] : base128(origLength)),
    ...base128(stated),
  ]);
  const block = brotliCompressSync(Buffer.concat(tables.map(({ data }) => data)));
  const header = Buffer.alloc(48);
  header.write(`wOF2${flavor}`, 'latin1');
  header.writeUInt16BE(tables.length, 12);
  header.writeUInt32BE(block.length, 20);
  return Buffer.concat([header, Buffer.from(directory), block]);
}

/**
 * The box is left, bottom, right, top. The first component's flags 0x20 announce another one, and
 * the second's 0x100 announce instructions.
 */
const [BOX, COMPONENTS] = [int16s([-7, 0, 9, 9]), uint16s([0x20, 0, 0x0102, 0x100, 0, 0x0304])];

/**
 * The tables hold the first two points of a triangle with the overlap mark, an empty glyph, and a composite glyph with
 * instructions.
 */
function glyphTables({ contours = [1, 0, -1], boxed = 0b001 } = {}): Table[] {
  // Flag 11 with byte 5 moves the first point by +5 in x. Flag 2 with byte 44 moves the second by
  // -(256 + 44) = -300 in y, and its top bit marks it as off the curve. The last two glyph bytes
  // are the instruction lengths, 0 and 1.
  const streams = [
    int16s(contours),
    Buffer.from([2]),
    Buffer.from([11, 0x80 | 2]),
    Buffer.from([5, 44, 0, 1]),
    COMPONENTS,
    Buffer.concat([Buffer.from([boxed << 5, 0, 0, 0]), BOX]),
    Buffer.from([0xb0]),
  ];
  // Option 1 announces the overlap bitmap at the end, 3 is the number of glyphs, and each pair
  // `[0, length]` forms a 32-bit stream size.
  const head = uint16s([0, 1, 3, 0, ...streams.flatMap(({ length }) => [0, length])]);
  return [
    { tag: 'glyf', origLength: 60, data: Buffer.concat([head, ...streams, Buffer.from([0x80])]) },
    { tag: 'loca', origLength: 8, data: Buffer.alloc(0) },
  ];
}
/**
 * One glyph has its own width, 256, with the side bearing 3. Bit 0b10 says that the bearings of
 * the other glyphs are left out, so they become the left edges 0 and -7.
 */
const METRICS: Table[] = [
  { tag: 'hhea', data: Buffer.concat([Buffer.alloc(34), uint16s([1])]) },
  { tag: 'hmtx', version: 1, origLength: 8, data: Buffer.from([0b10, 1, 0, 0, 3]) },
];

test('what common encoders never write is rebuilt too: overlap marks and left-out side bearings', () => {
  const { sfnt } = decodeWoff2(woff2([...glyphTables(), ...METRICS]))!;
  // The first glyph takes 19 bytes and one of padding, the composite 25 and three. Flag 0x73
  // combines on curve, short positive x, unchanged y and overlap.
  expect(tableOf(sfnt, 'glyf')).toEqual(
    Buffer.concat([
      int16s([1, 5, -300, 5, 0, 1, 0]),
      Buffer.from([0x73, 0x10, 5, 0xfe, 0xd4, 0]),
      ...[int16s([-1]), BOX, COMPONENTS, Buffer.from([0, 1, 0xb0, 0, 0, 0])],
    ]),
  );
  // Short offsets are stored halved: 0, 20, 20 and 48. The empty glyph starts and ends at the same
  // place.
  expect(tableOf(sfnt, 'loca')).toEqual(uint16s([0, 10, 10, 24]));
  expect(tableOf(sfnt, 'hmtx')).toEqual(int16s([256, 3, 0, -7]));
  expect(decodeWoff2(woff2([{ tag: 'CFF ', data: BOX }], 'OTTO'))).toMatchObject({ ext: '.otf' });
});

const plain: Table = { tag: 'name', data: Buffer.alloc(100) };
// The `glyf` entry of the too large case claims exactly `MAX_OUTPUT`, so the 8 bytes claimed by
// `loca` push the sum over the limit.
test.each<[string, Buffer]>([
  ['a file that was cut off', WEB_FONT.subarray(0, 9000)],
  ['a collection', woff2([plain], 'ttcf')],
  ['a block that unpacks to more than was told', woff2([{ ...plain, stated: 99 }])],
  ['a block that unpacks to less', woff2([{ ...plain, stated: 101 }])],
  ['tables that are too large', woff2([{ ...glyphTables()[0]!, origLength: MAX_OUTPUT }, glyphTables()[1]!])],
  ['a table that is there twice', woff2([...glyphTables(), glyphTables()[0]!])],
  ['glyphs without their index', woff2([glyphTables()[0]!, { tag: 'loca', version: 3, data: BOX }])],
  ['transformed widths without glyphs', woff2(METRICS, 'OTTO')],
  ['a composite without a box', woff2(glyphTables({ boxed: 0 }))],
  ['an empty glyph with a box', woff2(glyphTables({ boxed: 0b011 }))],
  ['a glyph that reads past its stream', woff2(glyphTables({ contours: [1, 1, -1] }))],
])('%s is refused', (_name, file) => {
  expect(decodeWoff2(file)).toBeNull();
});

test('the thread answers the same font, and nothing when it hangs or is missing', async () => {
  const [workerPath, hanging] = [join(folder, 'worker.mjs'), join(folder, 'hanging.mjs')];
  writeFileSync(workerPath, await nodeProgram(`import './woff2-worker.ts';`, import.meta.dirname));
  // This thread never posts or exits, so only the timeout can end the wait.
  writeFileSync(hanging, 'for (;;);');
  const decoded = await decodeWoff2Off(WEB_FONT, { workerPath });
  expect(Buffer.compare(decoded!.sfnt, decodeWoff2(WEB_FONT)!.sfnt)).toBe(0);
  expect(await decodeWoff2Off(WEB_FONT, { workerPath: hanging, timeoutMs: 100 })).toBeNull();
  expect(await decodeWoff2Off(WEB_FONT, { workerPath: join(folder, 'none.mjs') })).toBeNull();
});
