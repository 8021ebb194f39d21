/*
 * Runs the controller against a real ffmpeg and whisper-cli with a tiny model that recognises two
 * fixed sentences. All tests share one rig, its model file and two recordings made at the start,
 * so a test that changes the model must restore it. The tests follow a hearing from start to
 * transcript, then stops, shared and waiting starts, failures, and the division of work between a
 * server and this machine. After each test the rig waits until no programs are left and expects
 * the work folders to be gone.
 */
import { execFileSync } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest';
import { createOwnServer } from '#server/own-server.ts';
import { posixTest as test } from '../../test/posix.ts';
import { reasonError } from './cancelled-error.ts';
import { createCapabilities } from './server/capabilities.ts';
import { createHearingRig } from './testing/hearing-rig.ts';
import type { ServerRequest, ServerTranscriber } from './types.ts';

/**
 * These are both spoken into the recording and taught to the model, so they are also the expected
 * transcript. They make four words.
 */
const SENTENCES = ['안녕하세요.', '오늘은 자막을 시험합니다.'];

let rig: Awaited<ReturnType<typeof createHearingRig>>;
let short: string;
/** Long enough to be stopped while it runs. */
let long: string;

beforeAll(async () => {
  rig = await createHearingRig();
  // Has to come before the first controllerWith, which reads the model file at once to compute its
  // size and checksum.
  rig.learn(SENTENCES);
  const speech = join(rig.dir, 'speech.wav');
  execFileSync('espeak-ng', ['-v', 'ko', '-w', speech, SENTENCES.join(' ')]);
  short = join(rig.dir, '녹음.mp4');
  long = join(rig.dir, 'long.flac');
  // Adds a plain picture, so that the sound has to be taken out of a video. The colour source
  // never ends by itself; -shortest stops it with the speech.
  const picture = ['-f', 'lavfi', '-i', 'color=s=64x64:r=5', '-shortest', '-c:v', 'libx264'];
  execFileSync('ffmpeg', ['-v', 'error', '-i', speech, ...picture, short]);
  // Repeats the speech without end and cuts it at 200 seconds.
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', '-1', '-i', speech, '-t', '200', long]);
});
afterEach(() => rig.expectTidy());
afterAll(() => rig.close());

test('a Korean recording becomes a transcript while the page watches', async () => {
  const { controller, states } = rig.controllerWith();
  const result = await controller.start({ videoPath: short });
  if (!result.ok) throw new Error(JSON.stringify(result));
  const { transcript, timings } = result;
  expect(transcript).toMatchObject({ language: 'ko', timing: 'aligned', timingVersion: 2 });
  expect(transcript.sentences.map(({ text }) => text)).toEqual(SENTENCES);
  // One decimal place means that the start may differ from 1.12 by less than 0.05 seconds.
  expect(transcript.words[1]!.start).toBeCloseTo(1.12, 1);
  expect(timings?.audioSeconds).toBeGreaterThan(2);

  const phases = states.map(({ job }) => job?.phase);
  // The set keeps the first occurrence of each phase, so repeated progress updates collapse and
  // the order remains visible. The final undefined comes from a state without a job.
  expect([...new Set(phases)]).toEqual(['audio', 'transcribing', 'parsing', undefined]);
  expect(states.findLast(({ job }) => job?.phase === 'transcribing')?.job).toMatchObject({
    progress: 100,
    preview: SENTENCES.join(' '),
    videoPath: short,
  });
});

test('whisper-cli understands what second hearings ask of it', async () => {
  const { controller } = rig.controllerWith();
  const first = await controller.start({ videoPath: short, prompt: '자막' });
  if (!first.ok || !first.dictBase) throw new Error(JSON.stringify(first));
  const { words } = first.transcript;
  const retimed = await controller.retime({ videoPath: short, words, section: null });
  // The model recognises the same sentences in any sound, so all four words are found again.
  expect(retimed).toMatchObject({ ok: true, matched: 4, total: 4 });
  const pass = await controller.dictPass({
    videoPath: short,
    prompt: '자막',
    base: first.dictBase.transcript,
    section: null,
    signal: new AbortController().signal,
    onProgress: () => {},
  });
  // The second hearing gives the same text as the base, which leaves nothing to swap.
  expect(pass).toMatchObject({ ok: true, swaps: 0 });
});

test('a stop ends the hearing, and the next start runs at once', async () => {
  const { controller, jobWith } = rig.controllerWith();
  const first = controller.start({ videoPath: long });
  // Waiting for a preview makes sure that the stop meets a hearing that has already produced text.
  await jobWith({ phase: 'transcribing', preview: expect.any(String) });
  // The result tells whether something was stopped. No measurement is running and the other video
  // isn't being heard, so these two calls must leave the run alone.
  expect(controller.cancel({ only: 'retime' })).toBe(false);
  expect(controller.cancel({ videoPath: short })).toBe(false);
  expect(controller.cancel()).toBe(true);
  // Requested before the first run has ended. It must neither join that run nor be refused.
  const second = controller.start({ videoPath: long });
  expect(await first).toMatchObject({ ok: false, reason: 'cancelled' });
  await jobWith({ phase: 'transcribing' });
  // A shutdown has to settle the pending start as well, or the next line would wait forever.
  controller.shutdown();
  expect(await second).toMatchObject({ ok: false, reason: 'cancelled' });
  expect((await controller.getState()).job).toBeNull();
});

test('equal starts share one run, others are refused or wait for their turn', async () => {
  const { controller, states, jobWith } = rig.controllerWith();
  const running = controller.start({ videoPath: long });
  await jobWith({ phase: 'transcribing' });
  const leaving = new AbortController();
  // No language, as in the first start, and 'KO ' count as the same request. If they didn't, this
  // start would be refused as busy instead of ending as cancelled below.
  const joined = controller.start({ videoPath: long, language: 'KO ', signal: leaving.signal });
  let begun = 0;
  // A polite start waits where another would be refused, and the counter shows when its turn has
  // come.
  const polite = controller.start({ videoPath: short, polite: true, onBegin: () => (begun += 1) });
  expect(await controller.start({ videoPath: long, language: 'en' })).toMatchObject({ reason: 'busy' });
  // Takes away one caller that joined. The shared run goes on for the other, as the last state
  // shows.
  leaving.abort();
  expect(await joined).toMatchObject({ reason: 'cancelled' });
  expect(begun).toBe(0);
  expect(states.at(-1)?.job).toMatchObject({ videoPath: long });
  // Ends the current run but not the waiting start, which now begins and succeeds.
  controller.cancel();
  expect(await running).toMatchObject({ reason: 'cancelled' });
  expect((await polite).ok).toBe(true);
  expect(begun).toBe(1);
});

test('failures name the step that failed', async () => {
  const { controller } = rig.controllerWith();
  expect(await controller.start({})).toMatchObject({ reason: 'no-source' });
  const notes = join(rig.dir, 'notes.txt');
  await writeFile(notes, '소리가 아닙니다');
  expect(await controller.start({ videoPath: notes })).toMatchObject({
    reason: 'audio-failed',
    detail: expect.stringContaining('ffmpeg'),
  });
  // This folder contains no whisper-cli, so the program cannot be started. The sound has been
  // extracted by then, hence the other reason.
  const broken = rig.controllerWith({ devBinDir: rig.dir });
  expect(await broken.controller.start({ videoPath: short })).toMatchObject({
    reason: 'transcribe-failed',
    detail: expect.stringContaining('ENOENT'),
  });
  const cloud: ServerTranscriber = {
    capabilities: async () => ({ model: 'm', version: '1' }),
    transcribe: () => Promise.reject(new Error('No space left on device')),
  };
  // A general error from the server ends the job with its message as the detail. It does not lead
  // to a hearing on this machine.
  expect(await rig.controllerWith({ cloud }).controller.start({ videoPath: short })).toEqual({
    ok: false,
    reason: 'transcribe-failed',
    detail: 'No space left on device',
  });
  // What is too long for the server is heard here.
  const refusing = { ...cloud, transcribe: () => Promise.reject(reasonError('invalid-duration')) };
  const heardHere = rig.controllerWith({ cloud: refusing }).controller.start({ videoPath: short });
  expect(await heardHere).toMatchObject({ ok: true });
  // The folder doesn't exist, so there is no model even though the rig has one.
  const withoutModel = rig.controllerWith({ env: { QX_WHISPER_MODEL_DIR: join(rig.dir, 'none') } });
  expect(await withoutModel.controller.start({ videoPath: short })).toMatchObject({
    reason: 'model-not-ready',
  });
});

test('a lost answer about the server is told from a refusal, since its speech could be heard there later', async () => {
  // The first request gets no reply at all, the second a reply that describes no usable server.
  const answers = [() => Promise.reject(new TypeError('fetch failed')), async () => Response.json({})];
  const codes = [];
  for (const fetchImpl of answers) {
    const server = createOwnServer({
      baseUrl: 'https://a.invalid',
      getAccessToken: async () => 'a',
      fetchImpl,
    });
    const cloud = { ...createCapabilities(server), transcribe: vi.fn() };
    // Without a local model the start fails in both cases, and the code alone tells them apart.
    const env = { QX_WHISPER_MODEL_DIR: join(rig.dir, 'none') };
    const { controller } = rig.controllerWith({ cloud, env });
    for (const language of ['ko', 'auto']) {
      const answer = await controller.start({ videoPath: short, language });
      expect(answer).toMatchObject({ reason: 'model-not-ready' });
      // Gives false when the answer has no code. The expected list thus holds two languages for
      // the lost reply, then two for the empty one.
      codes.push('code' in answer && answer.code);
    }
  }
  expect(codes).toEqual(['network', 'network', false, false]);
});

test('a model that was damaged on the disk is told from a whole one, and fetched again', async () => {
  // Created before the damage, so that it expects the checksum of the whole file.
  const { controller } = rig.controllerWith();
  const content = await readFile(rig.modelPath);
  // Damages the file without changing its size, as a disk error would.
  await writeFile(rig.modelPath, Buffer.from(content).fill(0, 0, 4096));
  // The state still says ready, because the size is right. The start finds the damage, and after
  // that the model counts as missing.
  expect((await controller.getState()).model.status).toBe('ready');
  expect(await controller.start({ videoPath: short })).toMatchObject({ reason: 'model-not-ready' });
  expect((await controller.getState()).model.status).toBe('missing');
  // Later tests read the same file. The copy above was damaged, so this content is still whole.
  await writeFile(rig.modelPath, content);
});

test('the server hears Korean, this machine the chunk that it does not answer', async () => {
  let asked: ServerRequest | undefined;
  // Stands in for the server: it reports a plan of two chunks, answers the first and has the
  // second heard through the fallback. It can use the controller declared further down, because it
  // runs only after the start.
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
      // An update for another reason must not contain the sentences again.
      expect(await controller.downloadModel()).toMatchObject({ reason: 'already' });
      // The full state contains the texts of finished chunks, whereas the updates sent to the page
      // carry new sentences once.
      expect((await controller.getState()).job?.chunks).toMatchObject({ texts: { 0: [{ text: '하나' }] } });
      const sentences = await fallback!(short);
      onChunk({ kind: 'done', index: 1, sentences });
      onProgress(100);
      const transcript = { language: 'ko', words: [], sentences: [] };
      return { transcript, audioSeconds: 80, chunks: 2, cachedChunks: 0, recoveredChunks: 1 };
    },
  };
  const { controller, states } = rig.controllerWith({ cloud });
  const result = await controller.start({ videoPath: short, language: 'auto', title: ' 제목 ' });
  expect(result).toMatchObject({ ok: true, timings: { chunks: 2, recoveredChunks: 1 } });
  // For 'auto' the server is asked for Korean, while the user's choice is passed on separately.
  // The title arrives without its outer spaces.
  expect(asked).toMatchObject({ language: 'ko', spoken: 'auto', title: '제목' });

  const views = states.flatMap(({ job }) => job?.chunks ?? []);
  // Each letter stands for one chunk: waiting, running or done. There is no 'wr', so the start of
  // the second chunk first shows together with the end of the first.
  expect([...new Set(views.map(({ state }) => state))]).toEqual(['ww', 'dr', 'dd']);
  const fresh = views.filter((view) => view.fresh);
  expect(fresh).toHaveLength(2);
  // At this point the first chunk has one sentence and the second none. The start 1.234 is sent as
  // 1.23.
  expect(fresh[0]).toMatchObject({ of: 2, lines: [1, 0], fresh: { index: 0, sentences: [{ start: 1.23 }] } });
  expect(fresh[1]?.fresh?.sentences.map(({ text }) => text)).toEqual(SENTENCES);

  // Cleared so that a request to the server would be noticed. Choosing whisper must keep the
  // hearing on this machine although a server is available.
  asked = undefined;
  expect((await controller.start({ videoPath: short, provider: 'whisper' })).ok).toBe(true);
  expect(asked).toBeUndefined();
});
