import { execFileSync } from 'node:child_process';
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import { captureProcessOutput } from '#kit/process/run-process.ts';
import { bitmapOf } from '#media/pictures/upright.ts';
import type { LinkMaterial, ScratchReadAnswers } from '#shared/scratch/read-types.ts';
import { scratchFileIn } from './flow-files.ts';
import { createScratchIntake } from './intake.ts';
import { pickedPhoto } from './picked-paths.ts';
import type { ReadServices } from './read-input.ts';

const root = realpathSync(mkdtempSync(join(tmpdir(), 'intake-')));
afterAll(() => rmSync(root, { recursive: true }));
const at = (name: string) => join(root, name);

const plain = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 4, background } });

async function photo(name: string, width: number, height: number, background = 'white') {
  await plain(width, height, background).toFile(at(name));
  return at(name);
}

const video = at('video.mp4');
execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=64x64:d=1', video]);
const product = await photo('product.jpg', 600, 400);
writeFileSync(at('broken.jpg'), '사진이 아니에요');
symlinkSync(root, at('linked'));
symlinkSync(product, at('link.jpg'));
symlinkSync(video, at('link.mp4'));

/** A fake text detector that reports text when the middle is black, and only in a picture that is wide enough. */
async function detectBlack(jpeg: Uint8Array) {
  const { bitmap, width, height } = (await bitmapOf(Buffer.from(jpeg)))!;
  const hasText = width > 300 && bitmap[4 * ((height >> 1) * width + (width >> 1))]! < 50;
  return { boxes: hasText ? [0.1, 0.6].map((y) => ({ x: 0, y, w: 1, h: 0.2 })) : [] };
}

function rig(services: Partial<ReadServices> = {}) {
  const lines: string[] = [];
  const dispose = vi.fn();
  const intake = createScratchIntake({
    isChurch: false,
    heldDir: () => at('held'),
    links: () => Promise.reject(new Error('no link is expected')),
    runMedia: captureProcessOutput,
    newTextDetector: () => ({ detect: (jpegs) => Promise.all(jpegs.map(detectBlack)), dispose }),
    newFaceDetector: () => ({ detect: async () => null, available: async () => false, dispose }),
    log: (line) => lines.push(line),
    ...services,
  });
  let handler: (event: unknown, request: unknown) => unknown;
  intake.register((_channel, registered) => {
    handler = registered as typeof handler;
  });
  const read = async <Kind extends keyof ScratchReadAnswers>(kind: Kind, fields: object) =>
    (await handler({}, { kind, ...fields })) as ScratchReadAnswers[Kind];
  const cut = (path: string) =>
    intake.scratchCutClip({ clip: { path, start: 0, end: 1 }, index: 0, dir: at('flow') });
  return { ...intake, read, cut, lines, dispose };
}

test('a photo or video that the user moves after choosing it is still there for the film', async () => {
  const { read, cut, scratchPickedPhotos } = rig();
  const given = await photo('moved.jpg', 600, 400);
  const [first] = (await read('photos', { paths: [given] })).photos;
  const [again] = (await read('photos', { paths: [given] })).photos;
  rmSync(given);
  expect(await pickedPhoto(scratchPickedPhotos, first!.path)).toMatch(/moved\.jpg$/);
  expect(again!.path).toBe(first!.path);
  const [other] = (await read('photos', { paths: [await photo('moved.jpg', 400, 600)] })).photos;
  expect(other!.path).not.toBe(first!.path);

  const film = at('moved.mp4');
  copyFileSync(video, film);
  const paths = [film];
  const chosen = await read('videos', { paths });
  if (!chosen.ok) throw new Error(chosen.reason);
  const { path } = chosen.videos[0]!;
  expect(await read('videos', { paths })).toMatchObject({ videos: [{ path }] });
  rmSync(film);
  expect(await cut(path)).toMatchObject({ ok: true });
});

test('photos are sorted, and only those that were read may be named later', async () => {
  const { read, lines, scratchPickedPhotos, dispose } = rig();
  const banner = await photo('banner.png', 800, 400, 'black');
  const screen = await photo('screen.webp', 540, 1170, 'black');
  const paths = [5, at('linked/product.jpg'), at('link.jpg'), banner, at('broken.jpg'), screen];
  const answer = await read('photos', { paths: [...paths, ...Array(20).fill('relative.jpg')] });

  expect(answer.photos).toMatchObject([
    { index: 0, kind: 'product', pick: true, width: 512, height: 341 },
    { index: 2, kind: 'banner', pick: false },
    { index: 4, kind: 'screen', pick: true },
  ]);
  expect(lines).toEqual(['photos 3 failed 7 dropped 10']);
  expect(dispose).toHaveBeenCalledOnce();
  const named = [at('linked/product.jpg'), at('broken.jpg'), at('gone.jpg'), 'product.jpg', [product]];
  const allowed = await Promise.all(named.map((path) => pickedPhoto(scratchPickedPhotos, path)));
  expect(allowed).toEqual([product, null, null, null, null]);
});

test('a detail picture offers its windows without text, upright and on white', async () => {
  const text = { input: await plain(90, 160, 'black').png().toBuffer(), left: 0, top: 160 };
  const clear = await plain(90, 640, '#00000000').composite([text]).png().toBuffer();
  writeFileSync(at('100%d.png'), clear);
  await sharp(clear)
    .flatten({ background: 'white' })
    .rotate(270)
    .withMetadata({ orientation: 6 })
    .toFile(at('turned.jpg'));
  const { read, scratchPickedPhotos } = rig();
  const { photos } = await read('photos', { paths: [at('100%d.png'), at('turned.jpg')] });

  const slices = [0, 0.5, 0.75].map((top) => ({ top, width: 288, height: 512 }));
  const detail = { kind: 'detail', pick: false, slices };
  expect(photos).toMatchObject([detail, detail]);
  const { path } = photos[1]!.slices![1]!;
  expect(await pickedPhoto(scratchPickedPhotos, path)).toMatch(/held.slice-\w{8}-1-2\.jpg$/);

  const blind = await rig({ newTextDetector: () => undefined }).read('photos', { paths: [at('100%d.png')] });
  expect([blind.photos[0]!.kind, blind.photos[0]!.slices]).toEqual(['detail', undefined]);
});

test('a video is cut only after it was read, or when a stored flow names it', async () => {
  const { read, cut, lines, dispose } = rig();
  expect(await cut(video)).toEqual({ ok: false, reason: 'invalid' });
  expect(await read('videos', { paths: ['video.mp4', at('gone.mp4'), at('link.mp4')] })).toMatchObject({
    videos: [{ index: 1, path: expect.stringMatching(/held.own-\w+.video\.mp4$/) }],
    failed: [{ index: 0, reason: 'unreadable' }],
  });
  expect(lines).toEqual(['videos 1 failed 1']);
  expect(dispose).toHaveBeenCalledOnce();
  expect(await cut(at('link.mp4'))).toMatchObject({ ok: true });

  const restarted = rig();
  restarted.acceptStoredClips([{}, { clip: { path: at('link.mp4') } }]);
  expect(await restarted.cut(at('link.mp4'))).toEqual({ ok: false, reason: 'invalid' });
  restarted.acceptStoredClips([{ clip: { path: video } }]);
  expect(await restarted.cut(video)).toMatchObject({ ok: true });
});

const PAGE = { ok: true as const, url: 'https://shop.example/1', title: '컵', text: '본문' };

test.each([
  ['a shop', { facts: { price: 9900 } }, [1, 2, 4]],
  ['an app store', { app: true as const }, [0, 1, 2]],
  ['any other page', {}, []],
])('of the media of %s, ten photos and the real videos are kept', async (_name, page, sold) => {
  const screen = await photo('app.png', 100, 200, 'black');
  const images = [screen, product, product, at('broken.jpg'), ...Array(26).fill(product)].map((path, n) => ({
    path,
    w: 600,
    h: 400,
    space: n === 2 ? (true as const) : undefined,
  }));
  const videos = [{ path: at('broken.jpg') }, { path: video }];
  const readWithMedia = async () => ({ ...PAGE, facts: {}, via: 'fetch' as const, images, videos, ...page });
  const { read, lines, scratchPickedVideos } = rig({
    links: async () => ({ readWithMedia, readText: vi.fn() }),
  });
  const answer = (await read('link', { url: PAGE.url })) as LinkMaterial;

  expect(answer.photos.filter(({ product }) => product).map(({ index }) => index)).toEqual(sold);
  expect(answer.photos.filter(({ space }) => space)).toMatchObject([{ index: 2, path: product }]);
  expect(answer.videos).toMatchObject([{ index: 0, path: video }]);
  expect([...scratchPickedVideos]).toEqual([video]);
  expect(lines).toEqual(['link ok 2 fetch photos 9 videos 1']);
});

test('a link’s failure is passed on, and the church edition asks only for its text', async () => {
  const blocked = { ok: false, reason: 'blocked', shop: true } as const;
  const links = async () => ({ readWithMedia: async () => blocked, readText: async () => PAGE });
  const [usual, church] = [rig({ links }), rig({ links, isChurch: true })];
  expect([await usual.read('link', {}), await church.read('link', {})]).toEqual([blocked, PAGE]);
  expect([...usual.lines, ...church.lines]).toEqual(['link blocked shop', 'link ok 2']);
});

test('the log hears of a document only how long it is', async () => {
  const { read, lines } = rig();
  writeFileSync(at('비밀.txt'), '비밀 글');
  expect(await read('doc', { path: at('비밀.txt') })).toMatchObject({ text: '비밀 글' });
  await read('doc', { path: 7 });
  expect(await read('pages', { paths: [product] })).toEqual({ ok: false, reason: 'failed' });
  expect(lines).toEqual(['doc ok text 4', 'doc type']);
});

test('the church edition reads four bulletin pages large, sorts no photos and takes no videos', async () => {
  const { read, cut, lines, acceptStoredClips } = rig({ isChurch: true });
  await plain(3000, 2000, 'white').withMetadata({ orientation: 6 }).toFile(at('bulletin.jpg'));
  expect(
    await read('pages', { paths: [5, at('bulletin.jpg'), root, product, product, product] }),
  ).toMatchObject({
    photos: [{ index: 0, width: 1333, height: 2000 }, { index: 2, width: 600 }, { index: 3 }],
    failed: [{ index: 1, reason: 'failed' }],
  });
  expect((await read('photos', { paths: [product] })).photos[0]).not.toHaveProperty('kind');
  expect(await read('videos', { paths: [video] })).toEqual({ ok: false, reason: 'failed' });
  acceptStoredClips([{ clip: { path: video } }]);
  expect(await cut(video)).toEqual({ ok: false, reason: 'invalid' });
  expect(lines).toEqual(['pages 3 failed 1 dropped 0', 'photos 1 failed 0 dropped 0']);
});

test('of a flow’s folder only plain files with content are opened', async () => {
  writeFileSync(at('empty.jpg'), '');
  writeFileSync(at('.half.part'), 'x');
  mkdirSync(at('folder'));
  const names = [
    'product.jpg',
    'empty.jpg',
    '.half.part',
    'link.jpg',
    'folder',
    'folder/../product.jpg',
    null,
  ];
  const [first, ...others] = await Promise.all(names.map((name) => scratchFileIn(root, name)));
  expect([first, others.filter(Boolean)]).toEqual([product, []]);
});
