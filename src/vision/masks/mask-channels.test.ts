/*
 * Runs the registered mask handlers against real files: `setUp` wires them to a real queue, job
 * board and probe, while the segmenter and refiner are stubs that return masks at once. A test
 * sends requests through `ask` and then checks the answers, the job board and the names left in
 * the mask folder. The videos are made by ffmpeg, which must be found by its bare name, and they
 * share one temporary folder that goes away at the end. Each `setUp` has its own projects folder,
 * so no masks pass from one test to another.
 */
import { execFileSync } from 'node:child_process';
import { randomFillSync } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createSegmentQueue } from '#kit/segment-queue.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { createJobBoard } from '#shell/stores/job-board.ts';
import { registerMaskChannels } from './mask-channels.ts';
import { maskFileStem, maskRange, sweepKeeping } from './mask-recipe.ts';
import { hasFrameTimes, pngFrameOffsets } from './person-mask.ts';
import type { PersonSegmenter } from './person-segmenter.ts';

const root = mkdtempSync(join(tmpdir(), 'masks-'));
const videoPath = join(root, 'uneven.mp4');
const FINGERPRINT = 'f'.repeat(40);
afterAll(() => rmSync(root, { recursive: true }));
beforeAll(() => {
  // Four frames a second, but only two between seconds 2 and 3.
  const picture = "testsrc2=s=320x20:r=4:d=12,select='not(between(t,2,2.9)*mod(n,2))'";
  // The filter drops the odd frames 9 and 11, at 2.25 and 2.75 seconds. `vfr` keeps the remaining
  // frames at their own times, where a constant rate would fill the gaps with duplicates.
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', picture, '-fps_mode', 'vfr', videoPath]);
});

const cuts = (...ranges: number[][]) =>
  ranges.map(([start, end], index) => ({ id: `cut${index}`, start, end }));
/**
 * Gives one empty mask per frame, with one byte per pixel where the frames have four.
 */
const blank: PersonSegmenter['segment'] = async (frames, width, height) =>
  frames.map(() => new Uint8Array(width * height));

function setUp() {
  const projects = mkdtempSync(join(root, 'projects-'));
  const dirOf = (id: string) => join(projects, id, 'person-mask');
  // Only the project folders are created. The mask folder inside is left to the make, so a test
  // that puts files there first has to create it.
  for (const id of ['one', 'two']) mkdirSync(join(projects, id));
  const queue = createSegmentQueue();
  const segment = vi.fn(blank);
  const jobBoard = createJobBoard({ emit() {} });
  const handlers = new Map<string, unknown>();
  registerMaskChannels((channel, handler) => handlers.set(channel, handler), {
    isTimelineSourceAllowed: async (_id, path) => path.startsWith(root),
    // Every path gets the same fingerprint, so within one `setUp` a finished mask of one video
    // would also count for another video.
    fingerprintFile: async () => FINGERPRINT,
    maskDirOf: dirOf,
    projectFileExists: (id) => existsSync(join(projects, id)),
    // Both projects share this queue, so a stalled make in one keeps a make in the other waiting.
    withPersonSegmenter: (work, signal) => queue.run(() => work({ segment }), signal),
    startRefiner: () => ({ refine: async (batch) => ({ masks: batch?.masks ?? [], ms: 0 }), close() {} }),
    personMaskControllers: new Map(),
    probe: createMediaProbe((name) => name),
    resolveMediaBinary: (name) => name,
    jobBoard,
    log() {},
  });
  const event = { sender: { isDestroyed: () => false, send() {} } };
  const ask = (name: string, payload: object = {}) =>
    // biome-ignore lint/suspicious/noExplicitAny: each channel has an answer of its own
    (handlers.get(`qx:shorts:person-mask:${name}`) as (...args: unknown[]) => any)(event, {
      projectId: 'one',
      videoPath,
      ...payload,
    });
  /** Makes the segmenter wait at its next batch until it is stopped. */
  const stall = () =>
    new Promise<void>((stalled) =>
      segment.mockImplementationOnce(
        (_frames, _width, _height, signal) =>
          new Promise((_, reject) => {
            signal?.addEventListener('abort', () => reject(new Error('aborted')));
            stalled();
          }),
      ),
    );
  const removeProject = (id: string) => rmSync(join(projects, id), { recursive: true });
  return {
    ask,
    segment,
    stall,
    jobBoard,
    dirOf,
    removeProject,
    files: () => readdirSync(dirOf('one')).sort(),
  };
}

test('a make covers its cuts with few masks, each timed by the source’s own frames, and clears what is stale', async () => {
  const { ask, dirOf, files } = setUp();
  mkdirSync(dirOf('one'));
  const old = {
    version: 'older',
    fingerprint: FINGERPRINT,
    start: 0,
    end: 12,
    fps: 4,
    frames: 1,
    width: 2,
    height: 2,
  };
  // `old.json` and `old.pngs` form a complete mask that fails only on its version. The others are
  // a half-written file of each kind, pictures without a description, and a file with a foreign
  // extension, which the sweep must leave alone.
  for (const name of ['old.json', 'old.pngs', 'a.pngs.part', 'b.json.tmp', 'headless.pngs', 'notes.txt'])
    writeFileSync(join(dirOf('one'), name), JSON.stringify(old));

  const segments = [
    ...cuts([2.2, 3.9], [3, 4.5], [11.5, 12.0004], [70, 75]),
    { id: '../x', start: 0, end: 1 },
  ];
  // The cut at 70 lies behind the 12 second source, so it is listed as false. The one with the
  // invalid id is dropped and has no key.
  const ready = { cut0: true, cut1: true, cut2: true, cut3: false };
  expect(await ask('make', { segments })).toMatchObject({ ok: true, ready, cancelled: false });
  expect(await ask('status', { segments })).toEqual({ ok: true, ready });
  // The cut 2.2 to 3.9 is widened to 1 to 5, which also covers 3 to 4.5, so three cuts need two
  // masks. For the last cut the probed 12 seconds are too short: 12.0004 is rounded up to 12.001.
  const stems = [
    maskFileStem(FINGERPRINT, { start: 1, end: 5 }),
    maskFileStem(FINGERPRINT, { start: 10, end: 12.001 }),
  ];
  expect(files()).toEqual([...stems.flatMap((stem) => [`${stem}.json`, `${stem}.pngs`]), 'notes.txt']);

  const { meta, bytes } = await ask('read', { start: 3, end: 4 });
  // Four seconds at four frames would be 16, less the two dropped ones. The picture of 320x20 is
  // doubled to a long side of 640.
  expect(meta).toMatchObject({ start: 1, end: 5, frames: 14, width: 640, height: 40, t0: 1 });
  expect(pngFrameOffsets(bytes)).toHaveLength(14);
  // Ticks are divided by the first step, a quarter of a second. Counted from second 1, the frames
  // at 1.75, 2, 2.5, 3 and 3.25 give 3, 4, 6, 8 and 9; an even rate would give 3 to 7.
  expect(hasFrameTimes(meta) && meta.ticks.slice(3, 8).map((tick: number) => tick / meta.ticks[1]!)).toEqual([
    3, 4, 6, 8, 9,
  ]);
  expect(meta).not.toHaveProperty('path');
  expect(await ask('read', { start: 6, end: 7 })).toEqual({ ok: false, reason: 'missing' });
  expect(await ask('read', { start: 3, end: 4, videoPath: '/etc/passwd' })).toEqual({
    ok: false,
    reason: 'invalid-path',
  });
});

test('a stop keeps finished cuts and leaves no part; a make that waits leaves the queue, or finds its project gone', async () => {
  const { ask, stall, jobBoard, files, dirOf, removeProject } = setUp();
  await ask('make', { segments: cuts([0, 1]) });
  const stalled = stall();
  const running = ask('make', { segments: cuts([0, 1], [5, 11]) });
  // Waiting here makes sure that the abort listener is attached and the queue is occupied before
  // anything else is asked.
  await stalled;
  expect(await ask('make')).toEqual({ ok: false, reason: 'busy' });

  const waitInTwo = async () => {
    const answer = ask('make', { projectId: 'two', segments: cuts([0, 1]) });
    await expect.poll(() => jobBoard.snapshot().at(-1)?.state).toBe('waiting');
    // The promise is wrapped in an object because an async function that returns a bare promise
    // waits for it, and this make cannot end while the other one is stalled.
    return { answer };
  };
  const left = await waitInTwo();
  expect(ask('cancel', { projectId: 'two' })).toEqual({ ok: true });
  expect(await left.answer).toMatchObject({ cancelled: true, ready: { cut0: false } });

  const removed = await waitInTwo();
  removeProject('two');
  // Stopping the first project frees the queue, so the waiting make gets its turn and finds its
  // folder gone. It must not create that folder again.
  ask('cancel');
  expect(await running).toMatchObject({ cancelled: true, ready: { cut0: true, cut1: false } });
  expect(await removed.answer).toEqual({ ok: false, reason: 'invalid-id' });
  expect(existsSync(join(dirOf('two'), '..'))).toBe(false);
  // The description and pictures of the first cut remain; the stopped cut has left nothing.
  expect(files()).toHaveLength(2);
  expect(jobBoard.snapshot().map(({ reason }) => reason)).toEqual([
    null,
    'cancelled',
    'cancelled',
    'invalid-id',
  ]);
  // The controller is removed when a make ends, so there is nothing left to stop.
  expect(ask('cancel')).toEqual({ ok: false });
});

test('what fails leaves no file, tells why, and the next try works', async () => {
  const { ask, segment, files } = setUp();
  const make = (payload?: object) => ask('make', { segments: cuts([2, 3]), ...payload });
  segment.mockResolvedValueOnce(null);
  expect(await make()).toEqual({ ok: false, reason: 'unsupported' });
  segment.mockRejectedValueOnce(new Error('window-gone'));
  expect(await make()).toEqual({ ok: false, reason: 'failed', detail: 'window-gone' });
  writeFileSync(join(root, 'broken.mp4'), 'no video');
  expect(await make({ videoPath: join(root, 'broken.mp4') })).toEqual({
    ok: false,
    reason: 'failed',
    detail: 'probe',
  });
  const cutOff = join(root, 'cut-off.mp4');
  // With `faststart` the index is at the front, so half a file can still be probed at its full
  // length, and the loss shows only when frames are decoded.
  execFileSync('ffmpeg', ['-v', 'error', '-i', videoPath, '-g', '1', '-movflags', 'faststart', cutOff]);
  truncateSync(cutOff, statSync(cutOff).size >> 1);
  expect(await make({ videoPath: cutOff, segments: cuts([4, 9]) })).toMatchObject({ detail: 'cut-off' });
  expect(files()).toEqual([]);
  expect(await make()).toMatchObject({ ready: { cut0: true } });
});

test('a source of 60 frames a second may have masks as rich as one of 30, and noise is refused', async () => {
  const { ask, segment } = setUp();
  const videoPath = join(root, 'quick.mp4');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=s=320x20:r=60:d=0.5', videoPath]);
  const makeWithNoise = (bytes: number) => {
    // Random bytes do not compress. A mask has 640x40 = 25,600 bytes, so 30 frames with 25,000
    // random ones need about 750 kB, and with 15,000 about 450 kB. The limit for half a second
    // lies between.
    segment.mockImplementation(async (...batch) =>
      (await blank(...batch))!.map((mask) => randomFillSync(mask, 0, bytes)),
    );
    return ask('make', { videoPath, segments: cuts([0, 0.5]) });
  };
  expect(await makeWithNoise(25_000)).toMatchObject({ ready: { cut0: false } });
  expect(await makeWithNoise(15_000)).toMatchObject({ ready: { cut0: true } });
  // Reading applies a size limit too, so a mask that was accepted when made must also pass here.
  expect(await ask('read', { videoPath, start: 0, end: 0.5 })).toMatchObject({ ok: true });
});

test.runIf(existsSync('/dev/full'))(
  'a full disk is named, and keeps the cuts that were made before',
  async () => {
    const { ask, segment, dirOf, files } = setUp();
    segment.mockImplementationOnce((...batch) => {
      const stem = maskFileStem(FINGERPRINT, maskRange({ start: 8, end: 9 }, 12));
      // Every write to `/dev/full` fails for lack of space. The link is placed during the first
      // cut's batch, when the mask folder exists, and waits under the name that the second cut's
      // range, 7 to 10, will be written to.
      symlinkSync('/dev/full', join(dirOf('one'), `${stem}.pngs.part`));
      return blank(...batch);
    });
    const answer = await ask('make', { segments: cuts([0, 1], [8, 9]) });
    expect(answer.ready).toEqual({ cut0: true, cut1: false });
    expect(errorFailCode(answer.detail)).toBe('space');
    expect(files()).toHaveLength(2);
  },
);

test('over the limit the oldest masks go, but never one that a cut was just promised', () => {
  // The times follow the letters, so `a` is the oldest although it is not listed first.
  const masks = ['c', 'a', 'b', 'd'].map((stem) => ({ stem, fileBytes: 10, mtimeMs: stem.charCodeAt(0) }));
  expect(sweepKeeping(masks, new Set(), 40)).toEqual([]);
  expect(sweepKeeping(masks, new Set(['a']), 20)).toEqual(['b', 'c']);
  // Only 20 of the 40 bytes may go, so the total stays above the limit of 5 instead of a used mask
  // being removed.
  expect(sweepKeeping(masks, new Set(['a', 'c']), 5)).toEqual(['b', 'd']);
});
