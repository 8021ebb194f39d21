import { execFileSync } from 'node:child_process';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test, vi } from 'vitest';
import { buildWorker } from '#kit/models/testing/build-worker.ts';
import { onnxGraph } from '#kit/models/testing/onnx-graph.ts';
import { lacksRealFaces, makeWalk, REAL_MODEL } from '../testing/real-faces.ts';
import { faceAt, samplesOf } from '../testing/samples.ts';
import { checkFaces } from './check-faces.ts';
import { mergeFaces } from './face-boxes.ts';
import { createFaceDetectors, type DetectorServices } from './face-detectors.ts';
import { unrotatedSamples } from './face-frames.ts';
import type { FaceDetector, FaceSample } from './face-sample.ts';
import { createFrameGrabber } from './frame-grabber.ts';
import { createModelDetector } from './model-detector.ts';
import { runUpright } from './upright-probe.ts';
import { uprightVerdict } from './upright-verdict.ts';

const folder = await mkdtemp(join(tmpdir(), 'face-detectors-'));
const workerPath = await buildWorker(join(import.meta.dirname, 'face-worker.ts'), folder);
const grabber = createFrameGrabber(() => 'ffmpeg');
const opened: FaceDetector[] = [];
const detectorOf = (path: string) => opened[opened.push(createModelDetector(workerPath, path)) - 1]!;
afterAll(async () => {
  for (const detector of opened) detector.dispose();
  await rm(folder, { recursive: true });
});

/** A red square of 32 pixels on black. Its lower half may be darker. */
function redSquare(lower = 255) {
  const half = (r: number, top: number) => ({
    input: { create: { width: 32, height: 16, channels: 3 as const, background: { r, g: 0, b: 0 } } },
    left: 160,
    top,
  });
  return sharp({ create: { width: 640, height: 360, channels: 3, background: 'black' } })
    .composite([half(255, 64), half(lower, 80)])
    .jpeg({ quality: 100, chromaSubsampling: '4:4:4' })
    .toBuffer();
}

test('the worker feeds a model, reads its grid and measures mouths; a broken model finds nothing', async () => {
  const path = join(folder, 'red.onnx');
  const cells = 20 * 12;
  // This fake model reports a face for every red cell of 32 pixels.
  const graph = onnxGraph({
    inputs: { input: [1, 3, 384, 640] },
    outputs: { cls_32: [1, 1, 12, 20], obj_32: [1, 1, 12, 20], bbox_32: [4 * cells] },
    constants: {
      red: { floats: [0, 0, 1 / 255], dims: [1, 3, 1, 1] },
      boxes: { floats: Array(cells).fill([0.5, 0.5, 0, 0]).flat() },
    },
    nodes: [
      ['AveragePool', ['input'], ['means'], { kernel_shape: [32, 32], strides: [32, 32] }],
      ['Conv', ['means', 'red'], ['cls_32']],
      ['Identity', ['cls_32'], ['obj_32']],
      ['Identity', ['boxes'], ['bbox_32']],
    ],
  });
  await writeFile(path, graph);
  const frame = await redSquare();
  const face = { x: 0.25, y: 0.1778, w: 0.05, h: 0.0889 };
  expect(
    await detectorOf(path).detect([frame, Buffer.from('no picture'), frame], { pairs: [await redSquare(0)] }),
  ).toMatchObject([
    { width: 640, height: 360, faces: [{ ...face, mouth: expect.closeTo(0.3, 1), head: 0 }] },
    { faces: [] },
    { faces: [{ ...face, mouth: null }] },
  ]);
  const broken = detectorOf(workerPath);
  expect([await broken.available(), await broken.detect([frame])]).toEqual([false, null]);
});

test.skipIf(lacksRealFaces)(
  'a real face is found where it is in a lying source, and tells which way is up',
  async () => {
    const videoPath = makeWalk(join(folder, 'lying.mp4'), { seconds: 2, finish: 'transpose=1' });
    const detector = detectorOf(REAL_MODEL);
    const grab = async (start: number, rotate: number) =>
      (await grabber.frames({ videoPath, start, end: start + 0.5, fps: 2, rotate }))[0];
    const probe = await runUpright({ duration: 2, grab, detector });
    expect(probe.ok && uprightVerdict(probe.counts, probe.total)).toBe(270);
    const [sample] = unrotatedSamples((await detector.detect([(await grab(0, 270))!]))!, 270);
    const [{ x, y, w, h }] = sample!.faces as [FaceSample['faces'][0]];
    expect([sample!.height, x + w / 2, y + h / 2]).toEqual([
      480,
      expect.closeTo(0.63, 1),
      expect.closeTo(0.22, 1),
    ]);
  },
);

test('one run gives the frames and scene changes that single grabs give', async () => {
  const videoPath = join(folder, 'scenes.mp4');
  const picture = "testsrc2=s=80x90:r=30:d=6,setsar=2,negate=enable='between(t,2.79,4.79)'";
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', picture, '-preset', 'ultrafast', videoPath]);
  const source = { videoPath, width: 64, fps: 4 };
  const pieces = [
    { sourceStart: 2, sourceEnd: 3 },
    { sourceStart: 3.5, sourceEnd: 5 },
  ];
  const run = await grabber.run({ ...source, pieces, scenes: true });
  expect(run?.pieces.map((frames) => frames.length)).toEqual([4, 6]);
  expect(await sharp(run!.pieces[0]![0]).metadata()).toMatchObject({ width: 64, height: 36 });
  expect(run?.pieces[1]).toEqual(await grabber.frames({ ...source, start: 3.5, end: 5 }));
  expect([run?.scenes, await grabber.scenes({ ...source, start: 2, end: 5 })]).toEqual(
    Array(2).fill([2.8, 4.8]),
  );
});

const fake = (works: boolean, samples: FaceSample[] = []) => ({
  available: async () => works,
  detect: async () => samples,
  dispose: vi.fn(),
});

function detectorsOn(platform: NodeJS.Platform, pageWorks: boolean, more: Partial<DetectorServices>) {
  const [page, model] = [fake(pageWorks, [{ width: 1, faces: [] }]), fake(true, [{ width: 2, faces: [] }])];
  const fetchImpl = vi.fn(async () => new Response(Buffer.alloc(229_738)));
  const modelsDir = join(folder, 'models');
  const services = {
    platform,
    modelsDir,
    shippedDirs: [],
    fetchImpl,
    newPageDetector: () => page,
    newModelDetector: () => model,
  };
  return { page, fetchImpl, modelsDir, newFaceDetector: createFaceDetectors({ ...services, ...more }) };
}

test.each([
  ['darwin', true, 'track', 'page'],
  ['darwin', true, 'crowd', 'model'],
  ['darwin', false, undefined, 'model'],
  ['win32', true, 'track', 'model'],
] as const)(
  'on %s, with a working page engine: %s, a job "%s" gets the %s',
  async (platform, pageWorks, kind, chosen) => {
    const { newFaceDetector, page } = detectorsOn(platform, pageWorks, { ownModelPath: workerPath });
    expect((await newFaceDetector(kind).detect([]))?.[0]?.width).toBe(chosen === 'page' ? 1 : 2);
    expect(page.dispose).toHaveBeenCalledTimes(pageWorks ? 0 : 1);
  },
);

test('a missing model is fetched for a request and not for the probe; a wrong file is never kept', async () => {
  const { newFaceDetector, fetchImpl, modelsDir } = detectorsOn('linux', false, {});
  await expect(newFaceDetector('probe').available()).rejects.toThrow('no-model');
  expect(fetchImpl).not.toHaveBeenCalled();
  await expect(newFaceDetector('track').available()).rejects.toThrow('no-model');
  expect([fetchImpl.mock.calls.length, await readdir(modelsDir)]).toEqual([1, []]);
  const full = detectorsOn('linux', false, { measureFreeBytes: async () => 0 });
  await expect(full.newFaceDetector().available()).rejects.toThrow('insufficient-disk');
});

test('without a model the outline of a person is enough to keep texts off faces, but not to follow them', async () => {
  const outline = fake(
    true,
    samplesOf(1, () => [faceAt(0.5)]),
  );
  const { newFaceDetector } = detectorsOn('linux', false, { newOutlineDetector: () => outline });
  for (const kind of ['look', 'picture'] as const)
    expect((await newFaceDetector(kind).detect([]))?.[0]?.faces).toHaveLength(1);
  for (const kind of ['track', 'probe', 'crowd'] as const)
    await expect(newFaceDetector(kind).available()).rejects.toThrow('no-model');
});

test('a check says "no face" only of frames that were read, and nothing when its time is over', async () => {
  const check = async (samples: FaceSample[], grab = async () => Uint8Array.of(1), timeoutMs?: number) => {
    const detector = fake(true, samples);
    const verdict = await checkFaces({ times: [0, 1], grab, makeDetector: () => detector, timeoutMs });
    return [verdict, detector.dispose.mock.calls.length];
  };
  const [empty, face] = samplesOf(2, (index) => (index ? [faceAt(0.5)] : [])) as [FaceSample, FaceSample];
  expect(
    await Promise.all(
      [
        [empty, face],
        [empty, empty],
        [{ faces: [] }, empty],
      ].map((samples) => check(samples)),
    ),
  ).toEqual([
    [true, 1],
    [false, 1],
    [null, 1],
  ]);
  expect(await check([], () => new Promise(() => {}), 1)).toEqual([null, 0]);
});

test('a face that two tiles found is kept once', () => {
  const [whole, half, other] = [faceAt(0.5), faceAt(0.5, 0.1), faceAt(0.58)];
  expect(mergeFaces([half, whole, other])).toEqual([whole, other]);
});

test.each([
  [[0, 5, 2, 0], 6, 90],
  [[0, 5, 3, 0], 6, 0],
  [[1, 0, 0, 6], 6, 270],
  [[2, 6, 0, 0], 6, 0],
  [[0, 2, 0, 0], 3, 0],
  [[0, 7, 0, 0], 6, 0],
])('faces in %j of %i moments suggest a turn of %i', ([straight, right, over, left], total, turn) => {
  expect(uprightVerdict({ 0: straight, 90: right, 180: over, 270: left }, total)).toBe(turn);
});
