/*
 * Tests the searches for black bars, held objects and subtitles on two levels. Requests go through
 * the registered channels to small videos that ffmpeg draws, so ffmpeg must be installed. Finer
 * cases call the deciding functions directly with invented boxes. Only the permission check, the
 * lookup of binaries and the text detector are replaced. The videos lie in a temporary folder that
 * is removed at the end.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, test } from 'vitest';
import type { Box } from '#geometry/crop-framing.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { facesAtSamples } from '../track/face-track.ts';
import { registerFinderChannels } from './finder-channels.ts';
import { productFind } from './held-object.ts';
import { type FaceRow, faceTimes } from './motion-map.ts';
import { stableCrop } from './source-bars.ts';
import { findSubtitleBand, planTextSamples } from './subtitle-band.ts';
import type { TextSample } from './text-detector.ts';

const root = mkdtempSync(join(tmpdir(), 'finders-'));
afterAll(() => rmSync(root, { recursive: true }));

function video(name: string, graph: string): string {
  const path = join(root, `${name}.mkv`);
  // FFV1 is lossless, so compression adds no noise that could pass for motion or blur the edge of
  // a bar.
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', graph, '-c:v', 'ffv1', path]);
  return path;
}

const times = <Item>(count: number, item: (index: number) => Item) =>
  Array.from({ length: count }, (_, at) => item(at));

/**
 * Registers the channels with their own caches and returns a function that sends the request.
 * Calling that function twice reaches the same cache, while a second `ask` starts with an empty
 * one.
 */
function ask(name: string, videoPath: string, payload: object, sample: TextSample | null = null) {
  const handlers = new Map<string, unknown>();
  registerFinderChannels((channel, handler) => handlers.set(channel, handler), {
    // Only files in the temporary folder are allowed, which the test of a forbidden path relies
    // on.
    isTimelineSourceAllowed: async (_id, path) => path.startsWith(root),
    decodedPicture: createMediaProbe((binary) => binary).decodedPicture,
    // Returns the bare name, so the system finds the program by its search path.
    resolveMediaBinary: (binary) => binary,
    // Gives every frame the same sample. A null sample stands for a machine that can't detect
    // text.
    newTextDetector: () => ({ detect: async (jpegs) => sample && jpegs.map(() => sample), dispose() {} }),
  });
  const handler = handlers.get(`qx:shorts:${name}`) as (event: unknown, payload: object) => Promise<object>;
  return () => handler({}, { projectId: 'one', videoPath, ...payload });
}

describe('black bars', () => {
  test.each(['yuv420p', 'yuv420p10le'])('are found in %s, and remembered', async (format) => {
    // A picture 60 high is placed at 20 in a frame 100 high, hence y = 0.2 and h = 0.6 below.
    const find = ask(
      'source:bars',
      video(format, `color=gray:s=160x60:r=4:d=2,pad=160:100:0:20,format=${format}`),
      { to: 2 },
    );
    const crop = { x: 0, y: 0.2, w: 1, h: 0.6 };
    expect(await find()).toEqual({ ok: true, crop });
    expect(await find()).toEqual({ ok: true, crop, cached: true });
  });

  const boxed = { x: 0, y: 100, w: 1000, h: 800 };
  const whole = { x: 0, y: 0, w: 1000, h: 1000 };
  // Boxes are in pixels of a picture of 1000 by 1000, results in shares of it. Null means that
  // nothing may be cropped. In the first case the left edge wanders from 50 to 58, so only the
  // steady bars above and below count.
  test.each<[string, Box[], Box | null]>([
    [
      'dark edges that flicker',
      times(9, (at) => ({ ...boxed, x: 50 + at, w: 800 })),
      { x: 0, y: 0.1, w: 1, h: 0.8 },
    ],
    ['bars that the last third lacks now and then', times(30, (at) => (at < 27 ? boxed : whole)), null],
    ['a thin border', times(9, () => ({ ...whole, y: 30, h: 940 })), null],
    ['a bright spot in a dark scene', times(9, () => ({ x: 200, y: 200, w: 500, h: 600 })), null],
    ['too few samples', times(4, () => boxed), null],
  ])('%s', (_name, boxes, crop) => {
    expect(stableCrop(boxes, { width: 1000, height: 1000 })).toEqual(crop);
  });
});

describe('a held object', () => {
  test('is what moves beside the face, though the face moves more', async () => {
    // `between` includes both ends, so a size of 23 covers 24 pixels.
    const flicker = (x: number, size: number) => `between(X,${x},${x + size})*between(Y,16,${16 + size})`;
    // Both squares are white in every second frame. The larger one is the face, with its centre at
    // 28 / 128 = 0.22 across. The object has its centre at 96 / 128 = 0.75 and stays dark from
    // second 4 to 8.
    const picture = `255*mod(N,2)*(${flicker(16, 23)}+${flicker(88, 15)}*not(between(T,4,8)))`;
    const path = video('held', `color=s=128x72:r=4:d=12,format=gray,geq='${picture}'`);
    // The row `['x']` is malformed and must be dropped without spoiling the request.
    expect(
      await ask('product:find', path, { from: 0, to: 12, faceRows: [[0, 0.22, 0.39, 0.3], ['x']] })(),
    ).toMatchObject({
      product: { cx: expect.closeTo(0.75, 1), cy: expect.closeTo(0.33, 1) },
      away: [{ from: expect.closeTo(4.75, 0), to: expect.closeTo(7.75, 0) }],
      places: [{ from: 0, to: 12 }],
    });
    // The span starts after the end of the video, which must give an answer without a product
    // rather than an error.
    expect(await ask('product:find', path, { from: 30 })()).toMatchObject({
      product: null,
      reason: 'few',
      shown: 0,
    });
  });

  // Four moments per second, from 0.25 to 30.
  const moments = times(120, (at) => (at + 1) / 4);
  // `boxAt` returns only what differs from the standard box, or null for a moment without an
  // object.
  const find = (boxAt: (t: number) => Partial<Box> | null, faces: FaceRow[] = []) => {
    const boxes = moments.map((t) => boxAt(t) && { t, x: 0.1, y: 0.2, w: 0.2, h: 0.2, ...boxAt(t) });
    return productFind(boxes, moments, faceTimes(faces), { from: 0, to: 30 });
  };

  test('has its places, and is held up and away only for long enough', () => {
    // The jump back between 20 and 21 is too short to be a place of its own. The centre is x plus
    // half the width: 0.1 + 0.1 = 0.2.
    expect(find((t) => ({ x: t < 10 || (t > 20 && t < 21) ? 0.1 : 0.6 })).places).toMatchObject([
      { from: 0, to: 10, cx: 0.2 },
      { from: 10, to: 30, cx: 0.7 },
    ]);
    const within = (t: number, ...spans: number[][]) => spans.some(([from, to]) => t >= from! && t < to!);
    // Sets a span just too short beside one just long enough: 2 and 2.25 seconds for away, 1 and
    // 1.25 seconds for held up.
    expect(
      find((t) =>
        within(t, [2, 4], [6, 8.25]) ? null : { h: within(t, [12, 13], [15, 16.25]) ? 0.35 : 0.2 },
      ),
    ).toMatchObject({
      away: [{ from: 6, to: 8.25 }],
      held: [{ from: 15, to: 16.25 }],
    });
  });

  test('is none when it is rare, goes with the face, or is everywhere', () => {
    const walk = (t: number) => 0.1 + t / 150;
    const faces = (cx: (t: number) => number) => moments.map((t): FaceRow => [t, cx(t), 0.3, 0.2]);
    // Seen in 36 of 120 moments, which is too rare.
    expect(find((t) => (t <= 9 ? {} : null)).reason).toBe('few');
    // A cut stores a steady walk as its two end points.
    const ends = [0, 30].map((t) => [t, walk(t), 0.3, 0.2]);
    // Fills in the moments between the two end points. The verdict must be the same as with a row
    // for every moment.
    const rows = facesAtSamples({ faceTrack: ends, sourceStart: 0, sourceEnd: 30 }) as unknown as FaceRow[];
    for (const known of [faces(walk), rows])
      expect(find((t) => ({ x: walk(t) }), known).reason).toBe('with-face');
    // The face moves only a tenth as far as the object, so it doesn't explain the object's path.
    expect(
      find(
        (t) => ({ x: walk(t) }),
        faces((t) => walk(t) / 10),
      ).reason,
    ).toBeNull();
    // Changes sides every 6 seconds, so no place lasts.
    expect(find((t) => ({ x: Math.floor(t / 6) % 2 ? 0.6 : 0.1 })).reason).toBe('places');
  });
});

describe('burned-in subtitles', () => {
  test('the band holds both lines, and neither a logo nor a rare sign', () => {
    const logo = { x: 0.8, y: 0.93, w: 0.1, h: 0.04 };
    // Of 24 samples, the lower line is in 18, the upper line in 6 and the sign in 4. The lower
    // line gives the frequency of 18 / 24 = 0.75.
    const samples = times(24, (at) => ({
      boxes: [
        logo,
        ...(at < 18 ? [{ x: 0.3, y: 0.8, w: 0.4, h: 0.05 }] : []),
        ...(at < 6 ? [{ x: 0.35, y: 0.73, w: 0.3, h: 0.05 }] : []),
        ...(at < 4 ? [{ x: 0.1, y: 0.2, w: 0.5, h: 0.1 }] : []),
      ],
    }));
    // The lines reach from 0.3 to 0.7 across and begin at 0.73. The band adds a margin of 0.03 at
    // each side and 0.015 above.
    expect(findSubtitleBand(samples)).toMatchObject({
      band: { x: 0.27, y: 0.715, w: 0.46, h: expect.closeTo(0.155, 1) },
      frequency: 0.75,
      statics: [logo],
    });
    // The last six samples show only the logo, which must not become a band.
    expect(findSubtitleBand(samples.slice(18)).band).toBeNull();
    const cuts = [1, 1, 98, 0].map((end) => ({ start: 0, end }));
    // Even a cut of one second gets a sample, the long one gets 24, and the empty one is left out.
    expect(planTextSamples(cuts).map(({ count }) => count)).toEqual([1, 1, 24]);
  });

  test('a source without them is told apart from a search that could not be made', async () => {
    const path = video('plain', 'color=gray:s=160x90:r=4:d=2');
    const find = (sample: TextSample | null, end = 2, source = path) =>
      ask('text:find-subtitles', source, { segments: [{ start: 0, end }] }, sample)();
    expect(await find({ boxes: [] })).toMatchObject({ ok: true, band: null });
    // Frames that couldn't be read must not pass for frames without text.
    expect(await find({ boxes: [], unread: true })).toMatchObject({ ok: false, reason: 'failed' });
    expect(await find(null)).toEqual({ ok: false, reason: 'unsupported' });
    // An empty cut yields no frames, so this reason comes before the missing detector is noticed.
    expect(await find(null, 0)).toEqual({ ok: false, reason: 'no-frames' });
    expect(await find(null, 2, '/etc/passwd')).toEqual({ ok: false, reason: 'invalid-path' });
  });
});
