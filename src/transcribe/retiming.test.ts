import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect } from 'vitest';
import { posixTest as test } from '../../test/posix.ts';
import { shouldYieldForAhead } from './controller/retime-ahead.ts';
import { createHearingRig, guessed, spoken, writeClockSound } from './testing/hearing-rig.ts';

const SPEECH = spoken('a@2 b c d e f g h i j k l@40 m n o p q r s t');
const WORDS = guessed(SPEECH);
/** Measured words are moved slightly earlier, by 0.14 s. */
const startsAt = (seconds: number[]) => seconds.map((second) => Math.round((second - 0.14) * 1000) / 1000);
const MEASURED = startsAt(SPEECH.map(({ at }) => at));

let rig: Awaited<ReturnType<typeof createHearingRig>>;
let videoPath: string;
beforeAll(async () => {
  rig = await createHearingRig();
  videoPath = join(rig.dir, '시계.wav');
  await writeClockSound(videoPath, 90);
});
afterEach(() => rig.expectTidy());
afterAll(() => rig.close());

test('a whole transcript gets measured times, with what the first run missed heard again', async () => {
  const words = SPEECH.map((word, place) =>
    place >= 4 && place < 9 ? { ...word, missedBy: ['timing'] } : word,
  );
  await rig.speak({ words });
  const { controller, states } = rig.controllerWith();
  const answer = await controller.retime({ videoPath, words: WORDS, section: null });
  if (!answer.ok) throw new Error(JSON.stringify(answer));
  expect(answer.words.map(({ start }) => start)).toEqual(MEASURED);
  expect(answer).toMatchObject({
    matched: 20,
    total: 20,
    repaired: 5,
    windows: 1,
    patchedRanges: [{ from: 2 }],
  });
  expect(await rig.runs()).toEqual(['timing', 'repair-1']);
  expect(states.map(({ job }) => job?.stage)).toContain('repair');
  expect(states.at(-1)?.job).toBeNull();
});

test('of a section only its own sound is heard', async () => {
  await rig.speak({ words: SPEECH });
  const { controller } = rig.controllerWith();
  const section = { from: 38, to: 80 };
  const answer = await controller.retime({ videoPath, words: WORDS.slice(11), section });
  expect(answer.ok && answer.words.map(({ start }) => start)).toEqual(MEASURED.slice(11));
});

test('a hearing that tells nothing about the words is refused', async () => {
  const reasonWith = async (speech: object, request: object = {}) => {
    await rig.speak({ words: SPEECH, ...speech });
    const { controller } = rig.controllerWith();
    const answer = await controller.retime({ videoPath, words: WORDS, section: null, ...request });
    return answer.ok || answer;
  };
  // Twelve matching words of twenty are just enough.
  const strange = (count: number) =>
    SPEECH.map((word, place) => (place % 2 && place < 2 * count ? { ...word, text: `x${place}` } : word));
  expect(await reasonWith({ words: strange(8) })).toBe(true);
  expect(await reasonWith({ words: strange(9) })).toMatchObject({
    reason: 'mismatch',
    matched: 11,
    total: 20,
  });
  expect(await reasonWith({ unmeasured: ['timing'] })).toMatchObject({ reason: 'no-dtw' });
  expect(await reasonWith({ failing: ['timing'] })).toMatchObject({ reason: 'transcribe-failed' });
  expect(await reasonWith({}, { videoPath: join(rig.dir, 'gone.mp4') })).toMatchObject({
    reason: 'audio-failed',
  });
  expect(await reasonWith({}, { videoPath: '' })).toMatchObject({ reason: 'no-source' });
  expect(await reasonWith({}, { words: [{ index: 0.5, text: 'a', start: 1, end: 2 }] })).toMatchObject({
    reason: 'no-words',
  });
  const { controller } = rig.controllerWith({ env: { QX_WHISPER_MODEL_DIR: rig.dir } });
  expect(await controller.retime({ videoPath: '', words: [], section: null })).toMatchObject({
    reason: 'model-not-ready',
  });
});

test('the words of a clip are measured by themselves, straight from the video', async () => {
  await rig.speak({ words: SPEECH });
  const { controller, states } = rig.controllerWith();
  const ahead = (windows: object[], words = WORDS) =>
    controller.retimeAhead({ videoPath, words, windows: windows as { start: number; end: number }[] });
  const windows = [
    { start: 39, end: 45 },
    { start: 1, end: 5 },
    { start: 60, end: 70 },
  ];
  const answer = await ahead([...windows, { start: -1, end: 3 }, { start: 5, end: 5 }]);
  expect(answer).toMatchObject({ ok: true, windows: 3 });
  expect(answer.ok && answer.words.map(({ index, start }) => [index, start])).toEqual(
    [0, 1, 2, 11, 12, 13, 14, 15].map((index) => [index, MEASURED[index]]),
  );
  expect(await rig.runs()).toEqual(['ahead-1', 'ahead-2']);
  expect(states.map(({ job }) => job?.progress)).toEqual([0, 20, 20, 50, 50, 100, undefined]);

  expect(await ahead(Array(33).fill(windows[0]))).toMatchObject({ reason: 'too-many' });
  expect(await ahead([{ start: 4, end: 'x' }])).toMatchObject({ reason: 'no-words' });
  await rig.speak({ words: SPEECH, failing: ['ahead-1'] });
  expect(await ahead(windows)).toMatchObject({ reason: 'transcribe-failed' });
});

test('phrases that the first hearing repeated without end do not spoil a clip', async () => {
  await rig.speak({ words: spoken('a@30 b c d e f g h i j k l') });
  const { controller } = rig.controllerWith();
  const windows = [{ start: 10, end: 50 }];
  const loopWith = (real: string) => [
    ...guessed(spoken(`${'뭐 '.repeat(18).trim()} ${real}`)).map((word) => ({
      ...word,
      start: word.start + 12,
    })),
  ];
  const long = await controller.retimeAhead({ videoPath, windows, words: loopWith('a b c d e f g h i j') });
  expect(long.ok).toBe(true);
  const short = await controller.retimeAhead({ videoPath, windows, words: loopWith('a b c d e f g h i') });
  expect(short).toMatchObject({ reason: 'mismatch', matched: 9, total: 27, loopWords: 18 });
});

test('a render does not wait for the whole source: the long run stops for it, and begins again after it', async () => {
  await rig.speak({ words: SPEECH, waiting: ['timing'] });
  let rendering = true;
  const { controller } = rig.controllerWith({
    renderActive: () => rendering,
    restartHold: { graceMs: 20, pollMs: 10, maxMs: 60_000 },
  });
  const runs = () => expect.poll(rig.runs);
  const section = { from: 30, to: 80 };
  const whole = controller.retime({ videoPath, words: WORDS.slice(11), section });
  await runs().toEqual(['timing']);
  const ahead = (path: string, start: number, end: number) =>
    controller.retimeAhead({ videoPath: path, words: WORDS, windows: [{ start, end }] });
  expect(await ahead('/other.mp4', 39, 45)).toMatchObject({ reason: 'busy' });
  expect(await ahead(videoPath, 2, 20)).toMatchObject({ reason: 'no-words' });

  const clip = await ahead(videoPath, 39, 45);
  expect(clip.ok && clip.words.map(({ start }) => start)).toEqual(MEASURED.slice(11, 16));
  await rig.go();
  await new Promise((later) => setTimeout(later, 100));
  expect(await rig.runs()).toEqual(['timing', 'ahead-1']);
  rendering = false;
  expect(await whole).toMatchObject({ ok: true, matched: 9 });
  expect(await rig.runs()).toEqual(['timing', 'ahead-1', 'timing']);
});

test('a long run that is nearly done is not stopped for a clip', () => {
  const yields = (progress: number, minutes: number) =>
    shouldYieldForAhead({ progress, startedAt: 0 }, minutes * 60_000);
  expect([yields(0, 0), yields(90, 9), yields(50, 10), yields(100, 10)]).toEqual([true, false, true, false]);
});

test('the user goes first: a start ends the measuring, a cancel reaches those who wait at it', async () => {
  await rig.speak({ words: SPEECH, waiting: ['timing', 'repair-1', 'ahead-1'] });
  const { controller } = rig.controllerWith();
  const first = controller.retime({ videoPath, words: WORDS, section: null });
  await expect.poll(rig.runs).toEqual(['timing']);
  expect(await controller.retime({ videoPath, words: WORDS, section: null })).toMatchObject({
    reason: 'busy',
  });
  const clip = controller.retimeAhead({ videoPath, words: WORDS, windows: [{ start: 1, end: 20 }] });
  await expect.poll(rig.runs).toEqual(['timing', 'ahead-1']);
  const start = controller.start({ videoPath });
  expect(await clip).toMatchObject({ reason: 'cancelled' });
  expect(await first).toMatchObject({ reason: 'cancelled' });
  expect((await start).ok).toBe(true);
});

test('a long source is heard in chunks, and after a stop only the missing ones are', async () => {
  const words = Array.from({ length: 19 }, (_, place) =>
    spoken(`a${place}@${place * 100 + 5} b${place} c${place}`),
  ).flat();
  const longPath = join(rig.dir, 'long.wav');
  await writeClockSound(longPath, 1900);
  await rig.speak({ words, waiting: ['chunk-002'] });
  const reports: unknown[] = [];
  const { controller } = rig.controllerWith({
    retimeCacheDir: join(rig.dir, 'retime-chunks'),
    retimeCacheKey: async (path) => path,
    retimeChunkSeconds: 600,
    onRetimeChunk: ({ index, cached }) => reports.push([index, cached]),
  });
  const retime = () => controller.retime({ videoPath: longPath, words: guessed(words), section: null });
  const stopped = retime();
  await expect.poll(rig.runs).toContain('chunk-002');
  controller.cancel({ only: 'retime' });
  expect(await stopped).toMatchObject({ reason: 'cancelled' });
  await rig.go();
  const answer = await retime();
  expect(answer).toMatchObject({ ok: true, matched: 57, chunks: 3, cachedChunks: 2 });
  expect(answer.ok && answer.words.map(({ start }) => start)).toEqual(startsAt(words.map(({ at }) => at)));
  expect(await rig.runs()).toEqual(['chunk-000', 'chunk-001', 'chunk-002', 'chunk-002']);
  expect(reports).toEqual([0, 1, 0, 1, 2].map((index, place) => [index, place === 2 || place === 3]));
  expect(await readdir(join(rig.dir, 'retime-chunks'))).toEqual([]);
});
