import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect } from 'vitest';
import { posixTest as test } from '../../test/posix.ts';
import type { DictPassRequest } from './dictionary/dict-passes.ts';
import { createHearingRig, spoken, writeClockSound } from './testing/hearing-rig.ts';
import type { TranscribeResult } from './types.ts';

const SPEECH = spoken('하나@2 둘@10 셋@19 넷@28 다섯@37 여섯 일곱@44 카카오특@46 여덟@54 아홉@62');

let rig: Awaited<ReturnType<typeof createHearingRig>>;
let videoPath: string;
let audioPath: string;
beforeAll(async () => {
  rig = await createHearingRig();
  videoPath = join(rig.dir, '시계.wav');
  audioPath = join(rig.dir, '소리.wav');
  await writeClockSound(videoPath, 70);
  await writeClockSound(audioPath, 70);
});
afterEach(() => rig.expectTidy());
afterAll(() => rig.close());

const textOf = (result: TranscribeResult) =>
  result.ok ? result.transcript.words.map(({ text }) => text).join(' ') : result.reason;

test('speech that whisper passed over is heard again, and dictionary words are written right', async () => {
  const missed = SPEECH.map((word) =>
    word.at > 28 && word.at < 54 ? { ...word, missedBy: ['transcript'] } : word,
  );
  await rig.speak({ words: missed });
  const { controller, states } = rig.controllerWith();
  const result = await controller.start({ videoPath, prompt: '카카오톡' });
  expect(textOf(result)).toBe('하나 둘 셋 넷 다섯 여섯 일곱 카카오톡 여덟 아홉');
  expect(result).toMatchObject({
    timings: { refillWindows: 1, refillWords: 4, dictFixed: 1 },
    dictBase: { language: 'ko', transcript: { words: { length: 10 } } },
  });
  expect(result.ok && result.transcript.words[4]).toMatchObject({ index: 4, start: expect.closeTo(36.9, 0) });
  expect(states.flatMap(({ job }) => job?.refill ?? [])).toEqual([{ at: 1, total: 1 }]);

  await rig.speak({ words: missed, failing: ['refill-1'] });
  expect(textOf(await rig.controllerWith().controller.start({ videoPath }))).toBe('하나 둘 셋 넷 여덟 아홉');
});

test('of a section only its sound is heard, at its place in the source', async () => {
  await rig.speak({ words: SPEECH });
  const { controller, states } = rig.controllerWith();
  const section = { from: 35, to: 69 };
  const result = await controller.start({ videoPath, section, prompt: '카카오톡' });
  expect(textOf(result)).toBe('다섯 여섯 일곱 카카오톡 여덟 아홉');
  expect(result).toMatchObject({
    transcript: { words: { 0: { start: 36.9 } }, sentences: { 0: { start: 36.9 } } },
    dictBase: { transcript: { words: { 0: { start: 36.9 } } } },
  });
  expect(new Set(states.map(({ job }) => job?.videoPath))).toEqual(new Set([videoPath, undefined]));
  const gone = join(rig.dir, 'gone.mp4');
  expect(await controller.start({ videoPath: gone, section })).toMatchObject({ reason: 'audio-failed' });
  const { controller: empty } = rig.controllerWith({ env: { QX_WHISPER_MODEL_DIR: rig.dir } });
  expect(await empty.start({ videoPath: gone, section })).toMatchObject({ reason: 'model-not-ready' });
});

test('a download is transcribed while its picture is on the way, and the start of the video takes it over', async () => {
  await rig.speak({ words: SPEECH, waiting: ['transcript'] });
  const { controller, states } = rig.controllerWith({ earlyTtlMs: 100 });
  const early = await controller.startEarly({ audioPath });
  expect(await controller.startEarly({ audioPath: videoPath })).toBeNull();
  expect(controller.adoptEarly({ ticket: 'early-7', videoPath })).toBe(false);
  expect(controller.adoptEarly({ ticket: early!.ticket, videoPath })).toBe(true);
  expect([controller.hasEarly(videoPath), controller.hasEarly('')]).toEqual([true, false]);
  const start = controller.start({ videoPath });
  await rig.go();
  expect(await start).toMatchObject({ ok: true, early: true });
  expect(await rig.runs()).toEqual(['transcript']);
  // The job must name the project's video. Otherwise the project would show no progress.
  expect(states.findLast(({ job }) => job)?.job?.videoPath).toBe(videoPath);

  // No transcription takes over this run, so it is dropped after a while.
  const late = await controller.startEarly({ audioPath });
  controller.adoptEarly({ ticket: late!.ticket, videoPath });
  expect((await late!.done).ok).toBe(true);
  expect(controller.hasEarly(videoPath)).toBe(true);
  await expect.poll(() => controller.hasEarly(videoPath)).toBe(false);
});

test('an early run that does not fit the start is given up', async () => {
  await rig.speak({ words: SPEECH, waiting: ['transcript'] });
  const { controller } = rig.controllerWith();
  const begin = async () => {
    const early = await controller.startEarly({ audioPath });
    controller.adoptEarly({ ticket: early!.ticket, videoPath });
    return early!;
  };
  const english = await begin();
  const start = controller.start({ videoPath, language: 'en' });
  expect(await english.done).toMatchObject({ reason: 'cancelled' });
  await expect.poll(() => controller.cancel()).toBe(true);
  expect(await start).toMatchObject({ reason: 'cancelled' });

  const dropped = await begin();
  expect([controller.dropEarly('early-1'), controller.dropEarly(dropped.ticket)]).toEqual([false, true]);
  expect(await dropped.done).toMatchObject({ reason: 'cancelled' });

  const joined = await begin();
  const leaving = new AbortController();
  const onBegin = () => leaving.abort();
  expect(await controller.start({ videoPath, signal: leaving.signal, onBegin })).toMatchObject({
    reason: 'cancelled',
  });
  expect(await joined.done).toMatchObject({ reason: 'cancelled' });
});

test('the dictionary is heard in the background, behind everything else', async () => {
  const words = SPEECH.map((word) => (word.text === '카카오특' ? { ...word, prompted: '카카오톡이' } : word));
  await rig.speak({ words });
  let rendering = false;
  const { controller } = rig.controllerWith({
    renderActive: () => rendering,
    dictHold: { pollMs: 10, maxMs: 300 },
  });
  const first = await controller.start({ videoPath, prompt: '카카오톡' });
  if (!first.ok || !first.dictBase) throw new Error(JSON.stringify(first));
  const percents: number[] = [];
  const request: DictPassRequest = {
    videoPath,
    prompt: '카카오톡',
    base: first.dictBase.transcript,
    section: null,
    signal: new AbortController().signal,
    onProgress: (percent: number) => percents.push(percent),
  };
  const pass = await controller.dictPass(request);
  expect(pass).toMatchObject({ ok: true, swaps: 1 });
  expect(pass.ok && pass.transcript.words[7]).toMatchObject({ index: 7, text: '카카오톡이', start: 45.9 });
  expect(percents).toEqual([100]);
  expect(await controller.dictPass({ ...request, prompt: 'A, B' })).toMatchObject({ reason: 'no-dict' });

  await rig.speak({ words, waiting: ['dict'], unmeasured: ['dict'] });
  const outdone = controller.dictPass(request);
  await expect.poll(rig.runs).toEqual(['dict']);
  const start = controller.start({ videoPath });
  expect(await outdone).toMatchObject({ reason: 'cancelled' });
  expect((await start).ok).toBe(true);

  const aside = controller.dictPass(request);
  await expect.poll(rig.runs).toEqual(['dict', 'transcript', 'dict']);
  rendering = true;
  expect(await aside).toMatchObject({ reason: 'busy' });
  expect(await controller.dictPass(request)).toMatchObject({ reason: 'busy' });
  rendering = false;
  await rig.go();
  expect(await controller.dictPass(request)).toMatchObject({ reason: 'no-dtw' });
});
