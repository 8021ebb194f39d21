import { expect, test, vi } from 'vitest';
import { createSegmentQueue } from '#kit/segment-queue.ts';
import { NoFaceModel } from '../detect/face-detectors.ts';
import type { FrameRange, RunFrames, RunRequest } from '../detect/face-frames.ts';
import type { DetectOptions, FaceSample } from '../detect/face-sample.ts';
import type { ShotPeople, TrackedFaces } from '../requests.ts';
import { faceAt, samplesOf, sway } from '../testing/samples.ts';
import type { FaceServices } from './face-requests.ts';
import { createLookRequests } from './look-requests.ts';
import { createTrackRequest } from './track-request.ts';

/** A fake frame that holds the start of its piece and its width. */
type Frame = { start: number; width: number };
type See = (frame: Frame, options: DetectOptions) => boolean | 'unread' | Promise<never>;

const framesOf = (start: number, end: number, width = 480) =>
  Array(Math.ceil(4 * (end - start))).fill({ start, width });
const never = () => new Promise<never>(() => {});
const cutsAt = (...edges: number[]) =>
  edges.slice(1).map((end, index) => ({ id: `c${index}`, start: edges[index], end }));

function setUp(see: See = () => true, available = async () => true) {
  const detector = {
    available,
    dispose: vi.fn(),
    async detect(frames: Frame[], options: DetectOptions): Promise<FaceSample[]> {
      const seen = await see(frames[0]!, options);
      if (seen === 'unread') return frames.map(() => ({ faces: [] }));
      return samplesOf(frames.length, (index) => (seen ? [faceAt(0.3 + sway(index))] : []));
    },
  };
  const grabber = {
    frames: vi.fn(async ({ start, end, width }: FrameRange) => framesOf(start, end, width)),
    scenes: vi.fn(async (): Promise<number[]> => []),
    run: vi.fn(
      async ({ pieces, width }: RunRequest): Promise<RunFrames | null> => ({
        pieces: pieces.map((piece) => framesOf(piece.sourceStart, piece.sourceEnd, width)),
        scenes: [4],
      }),
    ),
  };
  const services = {
    isTimelineSourceAllowed: async (_: string, path: string) => path === import.meta.filename,
    newFaceDetector: () => detector,
    grabber,
    heavyFinderTurn: createSegmentQueue(),
    analyzingFaceIds: new Set(),
    faceTrackControllers: new Map(),
  } as unknown as FaceServices;
  const pushes: unknown[] = [];
  const event = {
    sender: { isDestroyed: () => false, send: (_: string, value: unknown) => pushes.push(value) },
  };
  const handlers = { ...createLookRequests(services), track: createTrackRequest(services) };
  const ask = async (name: keyof typeof handlers, payload: object) =>
    (await handlers[name](event as never, {
      projectId: 'p',
      videoPath: import.meta.filename,
      ...payload,
    })) as unknown as TrackedFaces & { shots: Record<string, ShotPeople[]> };
  return {
    ask,
    detector,
    grabber,
    pushes,
    services,
    stop: () => services.faceTrackControllers.get('p')!.abort(),
  };
}

test('more care is taken only while faces are rare, and what is complete is not searched again', async () => {
  const { ask, grabber, pushes } = setUp(
    ({ start, width }, { fastMode }) => [true, !fastMode, width > 640, false][Math.floor(start / 40)]!,
  );
  await ask('track', { segments: cutsAt(0, 40) });
  grabber.frames.mockClear();
  pushes.length = 0;
  const { tracks, faces, partial } = await ask('track', { segments: cutsAt(0, 40, 80, 120, 121) });
  expect(Object.values(tracks).map(({ pass, passWidth }) => [pass, passWidth])).toEqual([
    [1, 640],
    [2, 640],
    [2, 1280],
    [1, 640],
  ]);
  expect([faces.c3, tracks.c3!.faceTrackGaps, partial]).toEqual([null, [[120, 121]], false]);
  expect(pushes[0]).toEqual({ projectId: 'p', index: 1, count: 4, pass: 1, ratio: 0.25 });
  expect(grabber.frames.mock.calls.every(([{ start, end }]) => start >= 40 && end - start <= 15)).toBe(true);
});

test('a stop keeps the finished cuts, also while the detector is silent, and the next try goes on', async () => {
  let hangs = true;
  const { ask, stop, detector } = setUp(({ start }) => {
    if (start === 0 || !hangs) return true;
    hangs = false;
    stop();
    return never();
  });
  const stopped = await ask('track', { segments: cutsAt(0, 5, 9, 12) });
  expect([Object.keys(stopped.tracks), stopped.cancelled, stopped.partial]).toEqual([['c0'], true, false]);
  expect(detector.dispose).toHaveBeenCalled();
  expect(Object.keys((await ask('track', { segments: cutsAt(0, 5, 9, 12) })).tracks)).toHaveLength(3);
});

test('a detector that hangs costs its cut; the second time it ends the run', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { ask } = setUp(({ start }) => {
    if (start !== 1 && start !== 3) return true;
    setImmediate(() => vi.advanceTimersByTime(20_000));
    return never();
  });
  const { tracks, partial } = await ask('track', { segments: cutsAt(0, 1, 2, 3, 4, 5) }).finally(
    vi.useRealTimers,
  );
  expect([Object.keys(tracks), partial]).toEqual([['c0', 'c2'], true]);
});

test('a cut is decoded once for faces and scenes, and no border between its pieces goes unseen', async () => {
  const { ask, grabber } = setUp();
  const { tracks } = await ask('track', { segments: cutsAt(0, 20) });
  expect(grabber.run.mock.calls.flatMap(([{ pieces }]) => pieces.map(Object.values))).toEqual([
    [0, 15.25],
    [15, 20],
  ]);
  expect([tracks.c0!.shots, grabber.frames.mock.calls, grabber.scenes.mock.calls]).toEqual([[4], [], []]);
});

test('a frame that shows the next shot early belongs to it, so the crop waits for the change', async () => {
  const { ask, grabber, detector } = setUp();
  grabber.run.mockImplementation(async ({ pieces }) => ({
    pieces: pieces.map((piece) => framesOf(piece.sourceStart, piece.sourceEnd)),
    scenes: [4.1],
  }));
  // The frame of 4 s shows what comes after 4.1 s.
  let at = 0;
  detector.detect = async (frames) =>
    samplesOf(frames.length, () => {
      at += 1;
      return [faceAt((at <= 16 ? 0.2 : 0.8) + sway(at))];
    });
  const { tracks } = await ask('track', { segments: cutsAt(0, 8) });
  const side = (from: number, to: number) =>
    tracks.c0!.faceTrack!.filter(([time]) => time! >= from && time! < to).map(([, cx]) => Math.round(cx!));
  expect([new Set(side(0, 4.1)), new Set(side(4.1, 8))]).toEqual([new Set([0]), new Set([1])]);
});

test('a machine that takes a second a frame finishes the cut it began, and the next try goes on', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const { ask, detector } = setUp();
  const { detect } = detector;
  detector.detect = (frames, options) => {
    vi.advanceTimersByTime(1000 * frames.length);
    return detect(frames, options);
  };
  const request = { segments: cutsAt(0, 60, 120) };
  const answers = [await ask('track', request), await ask('track', request).finally(vi.useRealTimers)];
  expect(answers).toMatchObject([{ partial: true, tracks: { c0: { complete: true } } }, { partial: false }]);
});

test('a look tells who is in each shot, and searches no shots where the camera stays', async () => {
  const { ask, grabber } = setUp(({ start }) => start < 4 || start >= 6);
  const request = { segments: [{ id: 'cut', start: 0, end: 8, cutEnd: 9 }] };
  expect((await ask('analyze', request)).shots).toEqual({ cut: [] });
  grabber.scenes.mockResolvedValue([4]);
  grabber.run.mockImplementation(async ({ pieces }) => {
    const { sourceStart, sourceEnd } = pieces[0]!;
    const frames = Array.from({ length: 4 * (sourceEnd - sourceStart) }, (_, at) => ({
      start: sourceStart + at / 4,
      width: 480,
    }));
    return { pieces: [frames] as unknown as Buffer[][], scenes: [4, 6, 8.9] };
  });
  expect((await ask('analyze', request)).shots!.cut).toMatchObject([
    { start: 0, face: { cx: expect.closeTo(0.3, 1) } },
    { start: 4, face: null },
    { start: 6, face: { cx: expect.closeTo(0.3, 1) } },
    { start: 8.9, face: { cx: expect.closeTo(0.3, 1) } },
  ]);
});

test('a speaker who holds still in a short cut is no photo', async () => {
  const { ask, detector } = setUp();
  detector.detect = async (frames) => samplesOf(frames.length, () => [faceAt(0.3)]);
  const { faces } = await ask('analyze', { segments: cutsAt(0, 0.7, 5) });
  expect(faces).toMatchObject({ c0: { cx: 0.3 }, c1: null });
});

test('the upright probe gives way to a search', async () => {
  const { ask, grabber } = setUp();
  grabber.frames.mockImplementationOnce(never);
  const probing = ask('upright', { durationSeconds: 60 });
  await vi.waitFor(() => expect(grabber.frames).toHaveBeenCalled());
  expect(await ask('track', { segments: cutsAt(0, 5) })).toMatchObject({ ok: true, partial: false });
  expect(await probing).toEqual({ ok: false, reason: 'busy' });
});

test('the upright probe stops no search, not even one that gives way to others', async () => {
  const { ask, grabber } = setUp();
  const request = { segments: cutsAt(0, 5), givesWay: true };
  grabber.frames.mockImplementationOnce(async ({ start, end }) => {
    expect(await ask('upright', { durationSeconds: 60 })).toEqual({ ok: false, reason: 'busy' });
    return framesOf(start, end);
  });
  expect(await ask('analyze', request)).toMatchObject({ ok: true });
});

test('a cut whose scene search failed is answered, and searched again the next time', async () => {
  const { ask, grabber } = setUp();
  grabber.run.mockResolvedValueOnce(null);
  grabber.scenes.mockRejectedValueOnce(new Error('ffmpeg'));
  expect(await ask('track', { segments: cutsAt(0, 5) })).toMatchObject({
    partial: true,
    tracks: { c0: { complete: false } },
  });
  expect(await ask('track', { segments: cutsAt(0, 5) })).toMatchObject({ partial: false });
});

test('cuts of a crowd are decoded together, and remembered for another person', async () => {
  const { ask, grabber } = setUp();
  const request = { segments: cutsAt(0, 8, 16, 30, 35), crowd: true };
  expect((await ask('track', request)).tracks.c0).toMatchObject({
    shots: [4],
    people: [{ cx: 0.3, seen: 32 }],
  });
  const again = await ask('track', { ...request, follow: { cx: 0.3, cy: 0.4, h: 0.2 } });
  expect(again.tracks.c3!.follow).toBe('picked');
  expect(grabber.run.mock.calls.map(([{ pieces }]) => pieces.at(-1)!.sourceEnd)).toEqual([30, 35]);
  expect([grabber.frames.mock.calls, grabber.scenes.mock.calls]).toEqual([[], []]);
});

test.each(['track', 'analyze', 'people'] as const)('%s tells why it has no answer', async (name) => {
  const request = { segments: cutsAt(0, 5), start: 0, end: 5 };
  const answers = await Promise.all([
    setUp().ask(name, { ...request, projectId: '../p' }),
    setUp().ask(name, { ...request, videoPath: '/etc/passwd' }),
    setUp(undefined, async () => false).ask(name, request),
    setUp(undefined, () => Promise.reject(new NoFaceModel('no-model'))).ask(name, request),
    setUp(() => 'unread').ask(name, request),
    setUp(() => Promise.reject(new Error('the worker was killed'))).ask(name, request),
  ]);
  expect(answers).toMatchObject(
    ['invalid-id', 'invalid-path', 'unsupported', 'no-model', 'failed', 'failed'].map((reason) => ({
      ok: false,
      reason,
    })),
  );
});

test('behind other work a request waits as long as it may, and its project takes no second one', async () => {
  const { ask, services, stop } = setUp();
  void services.heavyFinderTurn.run(never);
  expect(await ask('analyze', { segments: cutsAt(0, 5), waitMs: 5 })).toEqual({ ok: false, reason: 'busy' });
  const waiting = ask('track', { segments: cutsAt(0, 5) });
  expect(await ask('people', { start: 0, end: 5 })).toEqual({ ok: false, reason: 'busy' });
  stop();
  expect(await waiting).toMatchObject({ ok: true, cancelled: true, tracks: {} });
});
