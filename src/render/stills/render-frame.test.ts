import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { Layout } from '#shared/project/project-types.ts';
import type { RenderPayload, SegmentAngle } from '#shared/render/render-payload.ts';
import { createTempFolders } from '#shell/stores/temp-folders.ts';
import { createAssBuilder, createAssWriter } from '#subtitles/document/write-ass.ts';
import { UNMEASURED } from '#subtitles/testing/built-document.ts';
import { copyFonts } from '../../../scripts/fonts.mjs';
import type { PersonBlurOptions } from '../encode/body-encode.ts';
import { createRenderPlanner } from '../render-plan.ts';
import { PLAIN_PLAN, PLAIN_RENDER } from '../testing/plain-services.ts';
import type { FrameOptions } from './frame-scene.ts';
import { createFrameRenderer } from './render-frame.ts';
import { createThumbnails } from './thumbnail.ts';

const SIDE = 64;
let root = '';
const at = (name: string) => join(root, name);
const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-nostdin', '-v', 'error', '-y', ...args]);

beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), 'stills-'));
  // Copies the fonts, because the computer may have no Korean ones.
  await copyFonts(at('fonts'));
  // Ten pictures per second for five seconds. Each is brighter than the previous one by 4.
  const grey = `color=black:s=${SIDE}x${SIDE}:r=10:d=5,geq=lum='20+4*N':cb=128:cr=128`;
  const sound = ['-f', 'lavfi', '-i', 'sine=d=10', '-c:v', 'libx264', '-crf', '4', '-g', '40', '-c:a', 'aac'];
  ffmpeg('-f', 'lavfi', '-i', grey, ...sound, at('even.mp4'));
  // The picture doesn't change between seconds 2 and 4.
  const still = `${grey},select='not(between(n,21,39))'`;
  ffmpeg('-f', 'lavfi', '-i', still, ...sound, '-fps_mode', 'vfr', at('still.mp4'));
});
afterAll(() => rmSync(root, { recursive: true }));

function createFrames(personBlurOptions: PersonBlurOptions = PLAIN_RENDER.personBlurOptions) {
  const probe = createMediaProbe((program) => program);
  const services = {
    ...PLAIN_RENDER,
    personBlurOptions,
    ...createTempFolders(() => at('temp')),
    probe,
    resolveMediaBinary: (program: string) => program,
    rendererVersion: 'test',
    createShortsRenderPlan: createRenderPlanner({
      ...PLAIN_PLAN,
      ...probe,
      angleFile: (angle) => (angle as SegmentAngle | undefined) ?? null,
    }),
    writeAssSubtitles: createAssWriter(createAssBuilder(UNMEASURED)),
    getRenderFontsDir: () => at('fonts'),
    withHeavyMediaLock: <Result>(job: () => Promise<Result>) => job(),
  };
  return { ...services, ...createFrameRenderer(services) };
}
const frames = createFrames();

const payloadOf = (file: string, more: Partial<RenderPayload> = {}): RenderPayload => ({
  videoPath: at(file),
  layout: 'top-gradient',
  aspect: '1:1',
  candidate: { segments: [{ sourceStartSeconds: 1, sourceEndSeconds: 4.5 }] },
  ...more,
});
const still = (payload: RenderPayload, options: FrameOptions = {}) =>
  frames.renderShortPayloadToFrame(payload, { renderSize: { width: 270, height: 480 }, ...options });

/** Returns the index of the source's picture that a still shows. */
function pictureIn(path: string): number {
  const luma = ffmpeg('-i', path, '-vf', 'format=yuv420p,crop=64:64,scale=1:1', '-f', 'rawvideo', '-')[0]!;
  return (luma - 20) / 4;
}

test.each([
  ['even.mp4', 1, 10],
  ['even.mp4', 3.04, 30],
  ['even.mp4', 3.097, 30],
  ['still.mp4', 3, 20],
  ['still.mp4', 4.05, 40],
])('%s at %d s shows what is on the screen then', async (file, atSourceSecond, picture) => {
  const frame = await still(payloadOf(file), { atSourceSecond, withoutText: true });
  expect(Math.abs(pictureIn(frame.framePath) - picture)).toBeLessThanOrEqual(0.5);
  expect(frame).toMatchObject({ frameKind: 'body', sourceSecond: atSourceSecond, cacheHit: false });
});

test('behind the end of the picture its last one stays', async () => {
  const payload = payloadOf('even.mp4', {
    candidate: { segments: [{ sourceStartSeconds: 1, sourceEndSeconds: 10 }] },
  });
  for (const atSourceSecond of [4.99, 9]) {
    const { framePath } = await still(payload, { atSourceSecond, withoutText: true });
    expect(Math.abs(pictureIn(framePath) - 49)).toBeLessThanOrEqual(0.5);
  }
});

test('a still is kept until the source, the request or the way of drawing changes', async () => {
  const payload = payloadOf('even.mp4', { videoTone: 'soft' });
  const first = await still(payload);
  expect(await still(payload)).toEqual({ ...first, cacheHit: true });
  expect(await still({ ...payload, bypassFrameCache: true })).toEqual(first);
  const jpeg = await still(payload, { format: 'jpg' });
  expect(readFileSync(jpeg.framePath).subarray(0, 2)).toEqual(Buffer.from([0xff, 0xd8]));

  writeFileSync(first.framePath, '');
  expect(await still(payload)).toEqual(first);
  utimesSync(at('even.mp4'), 1, 1);
  expect((await still(payload)).framePath).not.toBe(first.framePath);
  await expect(still({ ...payload, videoPath: '' })).rejects.toThrow('실제 프레임을 만들 수 있는');
});

test('other programs show a still of an HD video no lighter than it is', async () => {
  const tags = 'h264_metadata=colour_primaries=1:transfer_characteristics=1:matrix_coefficients=1';
  ffmpeg('-i', at('even.mp4'), '-c', 'copy', '-bsf:v', tags, at('hd.mp4'));
  const { framePath } = await still(payloadOf('hd.mp4'));
  expect(readFileSync(framePath).includes('gAMA')).toBe(false);
});

test('texts stand on the still as they do in the film, late captions too', async () => {
  const lines = [{ startSeconds: 1, endSeconds: 4, text: '가나다라' }];
  const segments = [{ sourceStartSeconds: 0, sourceEndSeconds: 5, captions: lines }];
  const payload = payloadOf('even.mp4', { candidate: { segments }, captionOffsetSeconds: 0.8 });
  const ink = async (options: FrameOptions) => {
    const { framePath } = await still(payload, options);
    const grey = ffmpeg('-i', framePath, '-vf', 'format=gray', '-f', 'rawvideo', '-');
    return grey.filter((value) => value > 235).length;
  };
  expect(await ink({})).toBeGreaterThan(20);
  expect(await ink({ withoutText: true })).toBe(0);
  expect(await ink({ atSourceSecond: 1.7, frameCaption: true })).toBe(0);
  expect(await ink({ atSourceSecond: 1.9, frameCaption: true })).toBeGreaterThan(20);
});

test('a logo stays beside its name in a cut with a layout of its own', async () => {
  const markPath = at('logo.png');
  ffmpeg('-f', 'lavfi', '-i', 'color=magenta:s=40x40', '-frames:v', '1', markPath);
  /** The first pixel of the logo, since nothing else is red. */
  const placeIn = async (layout?: Layout) => {
    const segments = [{ sourceStartSeconds: 1, sourceEndSeconds: 4.5, layout }];
    const payload = { layout: 'original-fit', candidate: { segments }, brandOverlay: { markPath } } as const;
    const { framePath } = await still(payloadOf('even.mp4', payload), { withoutText: true });
    const pixels = ffmpeg('-i', framePath, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-');
    return pixels.findIndex((value, index) => index % 3 === 0 && value > pixels[index + 1]! + 90) / 3;
  };
  const place = await placeIn();
  expect(place).toBeGreaterThan(0);
  expect(await placeIn('top-gradient')).toBe(place);
});

test('people are hidden as in the film where a second camera has no picture', async () => {
  const asked: unknown[] = [];
  const { renderShortPayloadToFrame } = createFrames(async (_payload, _cut, { angle }) => {
    asked.push(angle);
    return {};
  });
  const path = at('still.mp4');
  for (const offset of [0, 9]) {
    const segments = [{ sourceStartSeconds: 1, sourceEndSeconds: 4.5, angle: { path, offset } }];
    await renderShortPayloadToFrame(payloadOf('even.mp4', { candidate: { segments } }), {
      withoutText: true,
    });
  }
  expect(asked).toEqual([path, null]);
});

test('a thumbnail is the own picture, the picked scene, or what the clip begins with', async () => {
  mkdirSync(at('library'));
  const thumbnailImage = at('library/own.png');
  ffmpeg('-f', 'lavfi', '-i', 'color=white:s=40x20', '-frames:v', '1', thumbnailImage);
  const saved: string[] = [];
  const thumbnails = createThumbnails({
    ...frames,
    isLibraryFile: (path) => path.startsWith(at('library')),
    askPicturePath: async (name) => (name === '끝 썸네일.png' ? null : at(name)),
    rememberMade: async (path) => saved.push(path),
  });
  const drawn = async (more: Partial<RenderPayload>) => {
    const frame = await thumbnails.renderShortsThumbnailFrame(payloadOf('even.mp4', more));
    return [frame.frameKind, 'sourceSecond' in frame ? frame.sourceSecond : null];
  };
  expect(await drawn({ thumbnailImage, thumbnailAt: 4 })).toEqual(['image', null]);
  expect(await drawn({ thumbnailImage: at('even.mp4'), thumbnailAt: 4 })).toEqual(['body', 4]);
  expect(await drawn({ thumbnailAt: -1 })).toEqual(['body', 1]);
  expect(await drawn({ title: { mode: 'fixed', line1: '말' } })).toEqual(['cover', 1.8]);

  const payload = payloadOf('even.mp4', { title: { mode: 'fixed', line1: '끝' } });
  expect(await thumbnails.exportShortsThumbnail(payload)).toEqual({ ok: false, canceled: true });
  expect(saved).toEqual([]);
  const trustedOutputPath = at('new/말.jpg');
  const answer = await thumbnails.exportShortsThumbnail(payload, trustedOutputPath);
  expect(answer).toMatchObject({ ok: true, outputPath: `${trustedOutputPath}.png`, frameKind: 'cover' });
  expect(saved).toEqual([`${trustedOutputPath}.png`]);
});
