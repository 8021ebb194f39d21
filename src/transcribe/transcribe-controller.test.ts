import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { writeToyModel } from '../../test/fixtures/toy-whisper-model.mjs';
import { createTranscribeController, type TranscribeControllerOptions } from './transcribe-controller.ts';
import type { ServerRequest, ServerTranscriber, TranscribeState } from './types.ts';
import { WHISPER_MODELS } from './whisper-models.ts';
import { stopAllChildren } from './whisper-runner.ts';

const SENTENCES = ['안녕하세요.', '오늘은 자막을 시험합니다.'];

let dir: string;
let temp: string;
let short: string;
/** Long enough to be stopped in the middle. */
let long: string;
let model = WHISPER_MODELS['large-v3-turbo'];

beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), '받아쓰기 '));
  temp = join(dir, 'temp');
  await mkdir(join(dir, 'models/whisper'), { recursive: true });
  const modelPath = join(dir, 'models/whisper', model.fileName);
  writeToyModel(modelPath, SENTENCES);
  model = { ...model, sizeBytes: (await stat(modelPath)).size };

  const speech = join(dir, 'speech.wav');
  execFileSync('espeak-ng', ['-v', 'ko', '-w', speech, SENTENCES.join(' ')]);
  short = join(dir, '녹음.mp4');
  long = join(dir, 'long.flac');
  const picture = ['-f', 'lavfi', '-i', 'color=s=64x64:r=5', '-shortest', '-c:v', 'libx264'];
  execFileSync('ffmpeg', ['-v', 'error', '-i', speech, ...picture, short]);
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', '-1', '-i', speech, '-t', '200', long]);
});
afterAll(() => rm(dir, { recursive: true }));

afterEach(async () => {
  await expect.poll(() => stopAllChildren(), { timeout: 5000 }).toBe(0);
  expect(await readdir(temp).catch(() => [])).toEqual([]);
});

function controllerWith(options: Partial<TranscribeControllerOptions> = {}) {
  const states: TranscribeState[] = [];
  const controller = createTranscribeController({
    userDataDir: dir,
    ...{ platform: process.platform, arch: process.arch, totalMemoryBytes: 2 ** 34 },
    ...{ resourcesPath: '', isPackaged: false, devBinDir: '.qx-bin', ffmpegPath: 'ffmpeg' },
    env: {},
    models: { pickModelForDevice: () => model },
    async tempDirFactory() {
      const folder = join(temp, randomUUID());
      await mkdir(folder, { recursive: true });
      return folder;
    },
    emit: (_channel, state) => states.push(structuredClone(state)),
    ...options,
  });
  /** Waits until a pushed job fits. */
  const jobWith = (fields: object) =>
    expect.poll(() => states.at(-1)?.job, { timeout: 10_000, interval: 5 }).toMatchObject(fields);
  return { controller, states, jobWith };
}

test('a Korean recording becomes a transcript while the page watches', async () => {
  const { controller, states } = controllerWith();
  const result = await controller.start({ videoPath: short });
  if (!result.ok) throw new Error(JSON.stringify(result));
  const { transcript, timings } = result;
  expect(transcript).toMatchObject({ language: 'ko', timing: 'aligned', timingVersion: 2 });
  expect(transcript.sentences.map(({ text }) => text)).toEqual(SENTENCES);
  expect(transcript.words[1]!.start).toBeCloseTo(1.12, 1);
  expect(timings?.audioSeconds).toBeGreaterThan(2);

  const phases = states.map(({ job }) => job?.phase);
  expect([...new Set(phases)]).toEqual(['audio', 'transcribing', 'parsing', undefined]);
  expect(states.findLast(({ job }) => job?.phase === 'transcribing')?.job).toMatchObject({
    progress: 100,
    preview: SENTENCES.join(' '),
    videoPath: short,
  });
});

test('a stop is answered within a second, and the next start runs at once', async () => {
  const { controller, jobWith } = controllerWith();
  const first = controller.start({ videoPath: long });
  await jobWith({ phase: 'transcribing', preview: expect.any(String) });
  const stoppedAt = Date.now();
  expect(controller.cancel({ only: 'retime' })).toBe(false);
  expect(controller.cancel({ videoPath: short })).toBe(false);
  expect(controller.cancel()).toBe(true);
  // Asked for before the first run has wound down: neither joined nor refused.
  const second = controller.start({ videoPath: long });
  expect(await first).toMatchObject({ ok: false, reason: 'cancelled' });
  expect(Date.now() - stoppedAt).toBeLessThan(1000);
  await jobWith({ phase: 'transcribing', preview: expect.any(String) });
  controller.shutdown();
  expect(await second).toMatchObject({ ok: false, reason: 'cancelled' });
  expect((await controller.getState()).job).toBeNull();
});

test('equal starts share one run, others are refused or wait for their turn', async () => {
  const { controller, states, jobWith } = controllerWith();
  const running = controller.start({ videoPath: long });
  await jobWith({ phase: 'transcribing' });
  const leaving = new AbortController();
  const joined = controller.start({ videoPath: long, language: 'KO ', signal: leaving.signal });
  let begun = 0;
  const polite = controller.start({ videoPath: short, polite: true, onBegin: () => (begun += 1) });
  expect(await controller.start({ videoPath: long, language: 'en' })).toMatchObject({ reason: 'busy' });
  leaving.abort();
  expect(await joined).toMatchObject({ reason: 'cancelled' });
  expect(begun).toBe(0);
  expect(states.at(-1)?.job).toMatchObject({ videoPath: long });
  controller.cancel();
  expect(await running).toMatchObject({ reason: 'cancelled' });
  expect((await polite).ok).toBe(true);
  expect(begun).toBe(1);
});

test('failures name the step that failed', async () => {
  const { controller } = controllerWith();
  expect(await controller.start({})).toMatchObject({ reason: 'no-source' });
  const notes = join(dir, 'notes.txt');
  await writeFile(notes, '소리가 아닙니다');
  expect(await controller.start({ videoPath: notes })).toMatchObject({
    reason: 'audio-failed',
    detail: expect.stringContaining('ffmpeg'),
  });
  const broken = controllerWith({ devBinDir: dir });
  expect(await broken.controller.start({ videoPath: short })).toMatchObject({
    reason: 'transcribe-failed',
    detail: expect.stringContaining('ENOENT'),
  });
  const withoutModel = controllerWith({ env: { QX_WHISPER_MODEL_DIR: join(dir, 'none') } });
  expect(await withoutModel.controller.start({ videoPath: short })).toMatchObject({
    reason: 'model-not-ready',
  });
});

test('the server hears Korean, this machine the chunk that it does not answer', async () => {
  let asked: ServerRequest | undefined;
  const cloud: ServerTranscriber = {
    capabilities: async () => ({ model: 'm', version: '1' }),
    async transcribe(request) {
      asked = request;
      const { onChunk, onProgress, fallback } = request;
      onChunk({
        kind: 'plan',
        spans: [
          [0, 60.04],
          [60.04, 20],
        ],
        peaks: ['01', '23'],
      });
      onProgress(0);
      onChunk({ kind: 'run', index: 1 });
      onChunk({ kind: 'done', index: 0, sentences: [{ start: 1.234, text: '하나' }] });
      onProgress(50);
      // Any other push must not carry the sentences again.
      expect(await controller.downloadModel()).toMatchObject({ reason: 'already' });
      expect((await controller.getState()).job?.chunks).toMatchObject({ texts: { 0: [{ text: '하나' }] } });
      const sentences = await fallback!(short);
      onChunk({ kind: 'done', index: 1, sentences });
      onProgress(100);
      const transcript = { language: 'ko', words: [], sentences: [] };
      return { transcript, audioSeconds: 80, chunks: 2, cachedChunks: 0, recoveredChunks: 1 };
    },
  };
  const { controller, states } = controllerWith({ cloud });
  const result = await controller.start({ videoPath: short, language: 'auto', title: ' 제목 ' });
  expect(result).toMatchObject({ ok: true, timings: { chunks: 2, recoveredChunks: 1 } });
  expect(asked).toMatchObject({ language: 'ko', spoken: 'auto', title: '제목' });

  const views = states.flatMap(({ job }) => job?.chunks ?? []);
  expect([...new Set(views.map(({ state }) => state))]).toEqual(['ww', 'dr', 'dd']);
  const fresh = views.filter((view) => view.fresh);
  expect(fresh).toHaveLength(2);
  expect(fresh[0]).toMatchObject({ of: 2, lines: [1, 0], fresh: { index: 0, sentences: [{ start: 1.23 }] } });
  expect(fresh[1]?.fresh?.sentences.map(({ text }) => text)).toEqual(SENTENCES);

  asked = undefined;
  expect((await controller.start({ videoPath: short, provider: 'whisper' })).ok).toBe(true);
  expect(asked).toBeUndefined();
});
