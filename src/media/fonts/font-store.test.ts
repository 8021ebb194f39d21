import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { withFallbackFonts } from '#ass/font-fallback.ts';
import { createFetchAsset } from '../fetch-asset.ts';
import { setOwnFontCoverage } from '../font-coverage.ts';
import { createFontFolders } from '../font-folders.ts';
import { getTranslationFontFamily } from '../shorts-font-presets.ts';
import { addUserFont } from '../user-fonts.ts';
import { FONT_CATALOG, TRANSLATION_FONTS, withoutTranslationFonts } from './font-catalog.ts';
import { createFontStore } from './font-store.ts';
import { decodeWoff2 } from './woff2/decode.ts';

const BLACK = readFileSync('node_modules/@expo-google-fonts/gothic-a1/900Black/GothicA1_900Black.ttf');
const fetchImpl = vi.fn<typeof fetch>();
let root: string;
let dir: string;
let install: ReturnType<typeof createFontStore>['install'];
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'font-store-'));
  dir = join(root, 'fonts');
  fetchImpl.mockReset();
  const fetchAsset = createFetchAsset({ fetchImpl });
  ({ install } = createFontStore({ dir, fetchAsset, decodeWoff2: async (bytes) => decodeWoff2(bytes) }));
});
afterEach(() => {
  rmSync(root, { recursive: true });
  setOwnFontCoverage(null);
});

const notFound = async () => new Response('', { status: 404 });
const foldersOfRender = () =>
  createFontFolders({ builtInDir: () => join(root, 'none'), userDir: () => dir, tempRoot: () => root });

test('a font is downloaded once, from the second place if need be, and ffmpeg draws with it', async () => {
  expect(await install('')).toEqual({ ok: false, reason: 'unknown-font' });
  expect(await install('blackhansans')).toEqual({ ok: true, preset: 'black-han', family: 'Black Han Sans' });
  fetchImpl.mockImplementationOnce(notFound).mockImplementation(async () => new Response(BLACK));
  const [one, other] = await Promise.all([install('gothica1black'), install('gothica1black')]);
  expect(one).toMatchObject({ ok: true, family: 'Gothic A1 Black' });
  expect([other, await install('gothica1black')]).toEqual([one, one]);
  expect(fetchImpl).toHaveBeenCalledTimes(2);

  writeFileSync(join(root, 'a.srt'), '1\n00:00:00,000 --> 00:00:01,000\n글꼴\n');
  const filter = 'color,subtitles=../a.srt:fontsdir=.:force_style=Fontname=Gothic A1 Black';
  const args = ['-v', 'verbose', '-f', 'lavfi', '-i', filter, '-frames:v', '1'];
  const cwd = foldersOfRender().getRenderFontsDir()!;
  const { stderr } = spawnSync('ffmpeg', [...args, '-f', 'null', '-'], { cwd, encoding: 'utf8' });
  expect(stderr.match(/fontselect: .*/g)).toEqual([expect.stringContaining('-> GothicA1-Black,')]);
});

test.each<[reason: string, serve: typeof fetch]>([
  ['offline', () => Promise.reject(new TypeError('fetch failed'))],
  ['http-404', notFound],
  ['bad-font', async () => new Response(Buffer.concat([BLACK, Buffer.from('more')]))],
  ['too-large', async () => new Response(new ReadableStream({ pull: (body) => body.enqueue(BLACK) }))],
])('a download that ends in %s leaves nothing, and the next one works', async (reason, serve) => {
  fetchImpl.mockImplementation(serve);
  expect(await install('gothica1black')).toEqual({ ok: false, reason });
  expect(existsSync(dir)).toBe(false);
  fetchImpl.mockImplementation(async () => new Response(BLACK));
  expect(await install('gothica1black')).toMatchObject({ ok: true });
});

test("letters that a user's font lacks are given to a built-in one", async () => {
  const sourcePath =
    'node_modules/pretendard/dist/web/variable/woff2-dynamic-subset/PretendardVariable.subset.91.woff2';
  await addUserFont({ dir, sourcePath }, async (bytes) => decodeWoff2(bytes));
  const [family] = foldersOfRender().getRenderFontFamilies();
  const [event] = withFallbackFonts([`Style: s,${family},1`], ['Dialogue: 0,0,1,s,,0,0,0,,a뷁']);
  expect(event).toContain(`,a{\\fnPretendard}뷁{\\fn${family}}`);
});

test('the catalogue names each font once and has its sample; translation fonts are those that captions ask for', () => {
  const rows = [...FONT_CATALOG, ...TRANSLATION_FONTS];
  for (const field of ['id', 'family', 'label'] as const) {
    expect(new Set(rows.map((row) => row[field])).size, field).toBe(rows.length);
  }
  expect(FONT_CATALOG.filter(({ id }) => !existsSync(`src/ui/public/looks/catalog/${id}.png`))).toEqual([]);
  for (const { family, languages } of TRANSLATION_FONTS) {
    expect(getTranslationFontFamily(languages[0]!, undefined, [family])).toBe(family);
  }
  const own = ['Noto Sans JP', null, 'Gaegu'].map((family) => ({
    family,
    file: '',
    sizeBytes: 1,
    hangul: null,
  }));
  expect(withoutTranslationFonts(own)).toEqual(own.slice(1));
});
