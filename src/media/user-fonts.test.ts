import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { setOwnFontCoverage } from './font-coverage.ts';
import { hasHangulGlyph, parseFontFamily } from './font-file.ts';
import { createFontFolders } from './font-folders.ts';
import {
  addUserFont,
  type FontToAdd,
  listUserFonts,
  MAX_ADD_FONT_BYTES,
  removeUserFont,
  type Woff2Decoder,
} from './user-fonts.ts';

const google = 'node_modules/@expo-google-fonts';
const JUA = `${google}/jua/400Regular/Jua_400Regular.ttf`;
const DO_HYEON = `${google}/do-hyeon/400Regular/DoHyeon_400Regular.ttf`;
const PRETENDARD = 'node_modules/pretendard/dist/public/static/Pretendard-Bold.otf';

let root: string;
let dir: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'user-fonts-'));
  dir = join(root, 'fonts');
});
afterEach(() => {
  rmSync(root, { recursive: true });
  setOwnFontCoverage(null);
});

/** Makes a font file with only the given tables. */
function font(tables: Record<string, Buffer>): Buffer {
  const names = Object.keys(tables);
  const head = Buffer.alloc(12 + names.length * 16);
  head.writeUInt32BE(0x00010000, 0);
  head.writeUInt16BE(names.length, 4);
  let offset = head.length;
  names.forEach((name, at) => {
    head.write(name, 12 + at * 16, 'latin1');
    head.writeUInt32BE(offset, 20 + at * 16);
    head.writeUInt32BE(tables[name]!.length, 24 + at * 16);
    offset += tables[name]!.length;
  });
  return Buffer.concat([head, ...Object.values(tables)]);
}

function nameTable(...records: [platform: number, encoding: number, text: Buffer][]): Buffer {
  const head = Buffer.alloc(6 + records.length * 12);
  head.writeUInt16BE(records.length, 2);
  head.writeUInt16BE(head.length, 4);
  let offset = 0;
  records.forEach(([platform, encoding, text], at) => {
    [platform, encoding, 0, 1, text.length, offset].forEach((value, field) => {
      head.writeUInt16BE(value, 6 + at * 12 + field * 2);
    });
    offset += text.length;
  });
  return Buffer.concat([head, ...records.map(([, , text]) => text)]);
}

const utf16 = (text: string) => Buffer.from(text, 'utf16le').swap16();

const add = (font: FontToAdd, decodeWoff2: Woff2Decoder = async () => null) => addUserFont(font, decodeWoff2);

test('a font is called by its Windows name, and a damaged one by none', () => {
  const named = (...records: Parameters<typeof nameTable>) =>
    parseFontFamily(font({ name: nameTable(...records) }));
  expect(named([1, 0, Buffer.from('Mac')], [3, 1, utf16('주아체, 굵게')])).toBe('주아체 굵게');
  expect(named([3, 1, utf16(',')], [1, 0, Buffer.from('')], [1, 0, Buffer.from('Mac')])).toBe('Mac');
  expect(named([0, 3, utf16('Unicode')])).toBeNull();

  const whole = readFileSync(PRETENDARD);
  expect([parseFontFamily(whole), hasHangulGlyph(whole)]).toEqual(['Pretendard', true]);
  for (const damaged of [whole.subarray(0, 40), whole.subarray(4), Buffer.alloc(0), font({})]) {
    expect([parseFontFamily(damaged), hasHangulGlyph(damaged)]).toEqual([null, null]);
  }
  const collection = Buffer.alloc(16);
  collection.write('ttcf');
  collection.writeUInt32BE(1, 8);
  collection.writeUInt32BE(0xffffff00, 12);
  expect(parseFontFamily(collection)).toBeNull();
});

test('a font takes the place of one with its family, but only once it is written', async () => {
  const newer = join(root, 'newer.TTF');
  writeFileSync(newer, Buffer.concat([readFileSync(JUA), Buffer.from('newer')]));
  const elsewhere = await add({ dir: join(root, 'elsewhere'), sourcePath: newer });
  const { file } = elsewhere as { file: string };

  const first = await add({ dir, sourcePath: JUA });
  expect(first).toMatchObject({ ok: true, family: 'Jua', hangul: true });
  // A folder stands where the new file should go.
  mkdirSync(join(dir, file));
  await expect(add({ dir, sourcePath: newer })).rejects.toThrow();
  expect(listUserFonts({ dir })).toMatchObject([{ file: first.ok && first.file }]);

  rmdirSync(join(dir, file));
  await Promise.all([JUA, newer].map((sourcePath) => add({ dir, sourcePath })));
  const sizeBytes = readFileSync(newer).length;
  expect(listUserFonts({ dir })).toEqual([{ file, family: 'Jua', hangul: true, sizeBytes }]);
});

test('the regular font stays beside a bold one with its name, also beside the built-in one', async () => {
  const myeongjo = `${google}/nanum-myeongjo/`;
  const paths = ['400Regular/NanumMyeongjo_400Regular.ttf', '700Bold/NanumMyeongjo_700Bold.ttf'];
  for (const path of [...paths, ...paths]) await add({ dir, sourcePath: myeongjo + path });
  await add({ dir, sourcePath: PRETENDARD.replace('Bold', 'Regular') });
  const families = listUserFonts({ dir }).map(({ family }) => family);
  expect(families.sort()).toEqual(['NanumMyeongjo', 'NanumMyeongjo Bold', 'Pretendard Regular']);
});

test('what is no font, or too large, is refused', async () => {
  const text = join(root, 'text.ttf');
  writeFileSync(text, 'no font');
  expect(await add({ dir, sourcePath: text })).toEqual({ ok: false, reason: 'unreadable' });
  truncateSync(text, MAX_ADD_FONT_BYTES + 1);
  expect(await add({ dir, sourcePath: text })).toMatchObject({ reason: 'too-large' });

  const packed = join(root, 'jua.WOFF2');
  copyFileSync(JUA, packed);
  const decoded = await add({ dir, sourcePath: packed }, async (sfnt) => ({ sfnt, ext: '.otf' }));
  expect(decoded).toMatchObject({ ok: true, file: expect.stringMatching(/^Jua-[\da-f]{8}\.otf$/) });
  expect(await add({ dir, sourcePath: packed })).toMatchObject({ reason: 'unreadable' });
});

test('only fonts of the folder can be removed', async () => {
  const hidden = join(root, 'hidden.ttf');
  writeFileSync(hidden, font({ name: nameTable([3, 1, utf16('.숨은 글꼴/체')]) }));
  const added = await add({ dir, sourcePath: hidden });
  expect(listUserFonts({ dir })).toMatchObject([
    { file: expect.stringMatching(/^숨은-글꼴-체-/), hangul: null },
  ]);
  const trash = async (path: string) => rmSync(path);
  for (const file of ['../hidden.ttf', hidden, '.a.ttf', 'a.txt', 7]) {
    expect(await removeUserFont({ dir, file, trash })).toEqual({ ok: false, reason: 'not-found' });
  }
  expect(await removeUserFont({ dir, file: added.ok && added.file, trash })).toEqual({ ok: true });
  expect(listUserFonts({ dir })).toEqual([]);
});

test('the renderer gets one folder with all fonts, and old ones go', async () => {
  const builtIn = join(root, 'built-in');
  const tempRoot = join(root, 'temp');
  const folders = createFontFolders({
    builtInDir: () => builtIn,
    userDir: () => dir,
    tempRoot: () => tempRoot,
  });
  expect(folders.getRenderFontsDir()).toBeNull();
  await add({ dir: builtIn, sourcePath: JUA });
  expect(folders.getRenderFontsDir()).toBe(builtIn);
  expect(folders.getRenderFontFamilies()).toEqual(['Jua']);

  mkdirSync(dir);
  const seen = new Set<string | null>();
  for (const name of ['a', 'b', 'c', 'd']) {
    copyFileSync(DO_HYEON, join(dir, `${name}.ttf`));
    seen.add(folders.getRenderFontsDir());
  }
  const merged = folders.getRenderFontsDir()!;
  expect(seen.size).toBe(4);
  expect(seen).toContain(merged);
  expect(readdirSync(tempRoot)).toHaveLength(3);
  expect(folders.getRenderFontFamilies()).toEqual(['Jua', ...Array(4).fill('Do Hyeon')]);
});
