/*
 * Tests the emoji store, the clean-up of its moving pictures and the drawings of the stickers. The
 * store runs the real download code against a fake server and, unless a test replaces it, a fake
 * conversion, while stickers are baked by the real ffmpeg. Tests that write files take a fresh
 * root inside one temporary folder and check what is left on the disk as well as the answer. The
 * fixtures have relative paths, so the tests must run from the project's root.
 */
import { execFileSync } from 'node:child_process';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { stickerAss } from '#layers/effects/sticker-frames.ts';
import { pathsInUse, type UsageFile } from '#projects/usage-scan.ts';
import { createFetchAsset } from '../fetch-asset.ts';
import { runToClose } from '../pictures/image-convert.ts';
import { bakeSticker } from './bake-sticker.ts';
import { sweepAnimatedCache } from './emoji-cache.ts';
import { animatedCodeFor } from './emoji-catalog.ts';
import { createEmojiStore, type EmojiStoreOptions } from './emoji-store.ts';
import { ANIMATED_STICKERS } from './own-stickers.ts';

const folder = mkdtempSync(join(tmpdir(), 'emoji-'));
afterAll(() => rmSync(folder, { recursive: true }));
/**
 * The quote, comma and brackets have a meaning in ffmpeg's filter graphs, so a bake that put this
 * path into its graph would fail.
 */
const newRoot = () => mkdtempSync(join(folder, "it's, a [root]-"));
/**
 * Folders such as 3d-512 have no dot and drop out. Leftover temporary files and work folders have
 * one and would show up.
 */
const filesIn = (root: string) => readdirSync(root, { recursive: true }).filter((name) => name.includes('.'));

const PNG = readFileSync('assets/stickers/animated/check.png');
const WEBP = readFileSync('test/fixtures/stand-in/fountain.webp');
const FOUNTAIN = '26f2';
/**
 * A buffer is sent as the body, a number is sent as the status of an empty reply, and 'dead' is a
 * failed connection.
 */
type Served = Buffer | number | 'dead';

/** The fake server gives these replies in turn. */
function setUp(replies: Served[], options: Partial<EmojiStoreOptions> = {}) {
  const rootDir = newRoot();
  const asked: string[] = [];
  const fetchImpl = async (url: unknown) => {
    asked.push(String(url));
    // A request beyond the prepared replies fails like a dead network, so an unexpected download
    // can't succeed unnoticed.
    const reply = replies.shift() ?? 'dead';
    if (reply === 'dead') throw new TypeError('fetch failed');
    return typeof reply === 'number'
      ? new Response('', { status: reply })
      : new Response(new Uint8Array(reply));
  };
  const store = createEmojiStore({
    rootDir,
    fetchAsset: createFetchAsset({ fetchImpl }),
    // The result is written beside the WebP and marked as temporary, so the store has to remove
    // both.
    async convertAnimated(webpPath) {
      const path = `${webpPath}.png`;
      writeFileSync(path, PNG);
      return {
        ok: true,
        path,
        temp: true,
        firstFrame: false,
        animated: { frames: 1, fps: 25, seconds: 0.04 },
      };
    },
    bakeSticker: (id, workDir, outPath) =>
      bakeSticker({ ffmpegPath: 'ffmpeg', run: runToClose, ass: stickerAss(id), workDir, outPath }),
    ...options,
  });
  return { store, rootDir, asked };
}

test('a still is fetched once, from the second host when the first fails, and a flag in the style that it has', async () => {
  // The first host answers 404 and the second sends the picture. Two requests run at once and a
  // third follows, yet only two addresses may be asked.
  const { store, rootDir, asked } = setUp([404, PNG]);
  const answers = await Promise.all([1, 2].map(() => store.ensure('1f1f0_1f1f7', '2d', 512)));
  const path = join(rootDir, '3d-512', 'emoji_u1f1f0_1f1f7.png');
  expect([...answers, await store.ensure('1f1f0_1f1f7', '3d', 512)]).toEqual(
    Array(3).fill({ ok: true, path, style: '3d' }),
  );
  expect(asked).toEqual(
    Array(2).fill(expect.stringMatching(/[0-9a-f]{40}\/3D\/png\/512\/emoji_u1f1f0_1f1f7\.png$/)),
  );
  // A picture whose code isn't in the catalogue must not be listed.
  writeFileSync(join(rootDir, '3d-512', 'emoji_uffff.png'), PNG);
  expect(await store.list()).toEqual([{ id: '3d-1f1f0_1f1f7', code: '1f1f0_1f1f7', style: '3d', path }]);
});

test('only codes of the catalogue become an address or a path', async () => {
  const { store, asked } = setUp([]);
  // The size 128 isn't offered. Every plain object inherits a property named 'constructor', so a
  // careless lookup in the table would find it.
  const answers = await Promise.all([
    store.ensure('../../x', '2d', 512),
    store.ensure('1f600', '2d', 128),
    ...['00a9', 'constructor', 'qx-../x'].map((code) => store.ensureAnimated(code)),
  ]);
  expect(answers).toEqual(Array(5).fill({ ok: false, reason: 'unknown-emoji' }));
  expect(asked).toEqual([]);
  // The tone minus one is the index in the list of tones. Tone 3 reads index 2, while 0, 6 and 2.5
  // read -1, 5 and 1.5, which don't exist, and fall back to the plain code.
  expect([3, 0, 6, 2.5].map((tone) => animatedCodeFor('1f44d', tone))).toEqual([
    '1f44d_1f3fd',
    '1f44d',
    '1f44d',
    '1f44d',
  ]);
});

// Cutting 12 bytes removes the closing chunk of the PNG. The large buffer is one byte above the
// limit of 2 MiB. The added zero byte leaves the head of the WebP valid but changes its digest.
test.each<[reason: string, kind: 'still' | 'moving', reply: Served]>([
  ['offline', 'still', 'dead'],
  ['http-503', 'still', 503],
  ['bad-image', 'still', PNG.subarray(0, -12)],
  ['too-large', 'still', Buffer.alloc(2 * 2 ** 20 + 1)],
  ['bad-image', 'moving', PNG],
  ['changed', 'moving', Buffer.concat([WEBP, Buffer.of(0)])],
])('%s of a %s emoji leaves nothing, and the next try works', async (reason, kind, reply) => {
  // The bad reply comes twice, so that a second host can't rescue the first request. The good one
  // is left for the retry.
  const { store, rootDir } = setUp([reply, reply, kind === 'still' ? PNG : WEBP]);
  const ask = () => (kind === 'still' ? store.ensure(FOUNTAIN, '2d', 72) : store.ensureAnimated(FOUNTAIN));
  expect(await ask()).toEqual({ ok: false, reason });
  expect(filesIn(rootDir)).toEqual([]);
  expect(await ask()).toMatchObject({ ok: true });
  expect(filesIn(rootDir)).toEqual([expect.stringMatching(/emoji_u26f2\.png$/)]);
});

test('a disk that takes nothing is not blamed on the network, and a failed bake leaves the old file', async () => {
  const { store, rootDir } = setUp([PNG, WEBP], {
    convertAnimated: async () => ({ ok: false, reason: 'unwritable' }),
    async bakeSticker(_id, workDir) {
      mkdirSync(workDir);
      throw new Error('ffmpeg failed');
    },
  });
  // A file stands where the folder should be, so the folder can't be created.
  writeFileSync(join(rootDir, '2d-512'), '');
  expect(await store.ensure(FOUNTAIN, '2d', 512)).toEqual({ ok: false, reason: 'unwritable' });
  expect(await store.ensureAnimated(FOUNTAIN)).toEqual({ ok: false, reason: 'unwritable' });
  // The folder exists by now, because the request before this one created it. The text isn't a
  // readable animation, so the store bakes again, and the failure must leave these bytes in place.
  writeFileSync(join(rootDir, 'anim-512', 'emoji_uqx-fire.png'), 'half');
  expect(await store.ensureAnimated('qx-fire')).toEqual({ ok: false, reason: 'convert-failed' });
  expect(readdirSync(join(rootDir, 'anim-512'))).toEqual(['emoji_uqx-fire.png']);
});

test('a sticker is baked once, with the true colour and alpha of what fades', async () => {
  const { store, rootDir } = setUp([]);
  // A sticker ignores the tone, so the file name below has none.
  const baked = await store.ensureAnimated('qx-sweat', 4);
  expect(baked).toMatchObject({ ok: true, animated: { frames: 25, fps: 25, seconds: 1 } });
  const path = join(rootDir, 'anim-512', 'emoji_uqx-sweat.png');
  // Returns the red, green, blue and alpha bytes of one pixel. Frames count from 0, so 23 is the
  // 24th of 25. The comma is escaped because a bare one would end the filter.
  const pixelAt = (x: number, y: number) => {
    const filter = `select=eq(n\\,23),crop=1:1:${x}:${y}`;
    return [
      ...execFileSync('ffmpeg', [
        '-v',
        'error',
        '-i',
        path,
        '-vf',
        filter,
        '-frames:v',
        '1',
        '-f',
        'rawvideo',
        '-',
      ]),
    ];
  };
  // At this frame the big drop has faded to 40 %.
  expect(pixelAt(300, 370)).toEqual([70, 180, 255, 102].map((level) => expect.closeTo(level, -0.8)));
  // This corner lies outside the drawing, so its alpha must be 0.
  expect(pixelAt(5, 5)[3]).toBe(0);

  // Baking again would put a new file at the path, so an unchanged inode shows that the old one
  // was kept. Its time was set to 1000 ms and must have risen, because the clean-up removes by
  // last use.
  const { ino } = statSync(path);
  utimesSync(path, 1, 1);
  expect(await store.ensureAnimated('qx-sweat')).toEqual(baked);
  expect(statSync(path)).toMatchObject({ ino, mtimeMs: expect.toSatisfy((ms) => ms > 1000) });
});

test('every sticker moves, on whole pixels', () => {
  for (const { id } of ANIMATED_STICKERS) {
    const drawings = stickerAss(id).match(/\{\\an7.*/g)!;
    // Dividing by the 25 frames gives the shapes in one frame. A sticker of two shapes that stood
    // still would have 50 drawings but only 2 different ones, and more than 5 are needed.
    expect(new Set(drawings).size, id).toBeGreaterThan(drawings.length / 25 + 3);
    for (const drawing of drawings)
      expect(drawing, id).toMatch(/^\{\\an7\\pos\(-?\d+,-?\d+\)[^}]*\}m[mlb\d ]+\{\\p0\}$/);
  }
  expect(stickerAss('check')).toContain(
    String.raw`{\an7\pos(86,129)\p1\1c&H7EC22E&\1a&H00&\bord10\3c&HFFFFFF&\3a&H00&\shad0}m 0 127 l 41 86 l 119 204 l 299 0 l 340 40 l 119 269{`,
  );
});

/**
 * Names picture "a" in a different folder and with escaped backslashes. It must still count as
 * used.
 */
const NAMES_A: UsageFile = {
  label: 'p',
  from: 'project',
  problem: null,
  data: {},
  raw: '"C:\\\\x\\\\emoji_ua.png"',
};
/**
 * What a corrupt project uses can't be known, so the sweep may not remove any picture.
 */
const CORRUPT: UsageFile = { label: 'q', from: 'project', problem: 'corrupt' };

// Four pictures of 10 bytes make 40, used in the order a, c, b, d. With a limit of 20, "a" is
// skipped as used, c and b go, and d stays because the total is then 20.
test.each([
  { when: 'above the limit', left: 'ad' },
  { when: 'at the limit', maxBytes: 40, left: 'abcd' },
  { when: 'a project is corrupt', files: [NAMES_A, CORRUPT], left: 'abcd', skipped: 'unsure' },
  { when: 'the library stirs meanwhile', quietFor: 2, left: 'abd', skipped: 'busy' },
  { when: 'the folder lies elsewhere', isInside: false, left: 'abcd', skipped: 'outside' },
])(
  'the sweep: $when',
  async ({ maxBytes = 20, files = [NAMES_A], quietFor = 9, isInside = true, left, skipped }) => {
    const rootDir = newRoot();
    const cache = join(rootDir, 'anim-512');
    const [oldWork, newWork] = ['emoji_ux.png.1-1.work', 'emoji_ux.png.1-2.work'];
    // The folders have content, so removing one must be recursive.
    for (const name of [oldWork, newWork]) mkdirSync(join(cache, name, 'inside'), { recursive: true });
    utimesSync(join(cache, oldWork), 1, 1);
    for (const [usedAt, code] of [...'acbd'].entries()) {
      writeFileSync(join(cache, `emoji_u${code}.png`), Buffer.alloc(10));
      utimesSync(join(cache, `emoji_u${code}.png`), usedAt, usedAt);
    }
    // The mock counts the current call too. With quietFor 2, the checks before the scan and before
    // c pass, and the third stops the sweep before b.
    const busy = vi.fn((): boolean => busy.mock.calls.length > quietFor);
    const swept = await sweepAnimatedCache({
      rootDir,
      maxBytes,
      busy,
      inUse: (paths) => pathsInUse(paths, async (visit) => void files.every(visit)),
      insideUserData: () => isInside,
    });
    expect(swept.skipped).toBe(skipped);
    const pictures = [...left].map((code) => `emoji_u${code}.png`);
    // The old work folder goes even if the sweep later stops as busy or unsure. Only a folder that
    // lies elsewhere keeps it, because that check comes before anything is removed.
    expect(readdirSync(cache)).toEqual([...pictures, ...(isInside ? [] : [oldWork]), newWork]);
  },
);
