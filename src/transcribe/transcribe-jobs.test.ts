/*
 * Checks how transcription jobs are joined, queued, cancelled, stored for the page and answered
 * again from the disk. Only the controller is faked: a test collects its calls and decides when
 * and how each one ends, while the job board, the queue and the store in a temporary folder are
 * real. A test usually starts jobs, waits until the expected number has reached the controller,
 * answers them, and then compares the results with the rows on the board. Answering too early
 * fails, because a request first passes through the fingerprint, the disk and the queue.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createSegmentQueue } from '#kit/segment-queue.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { createHeldStore } from '#shell/stores/held-results.ts';
import { createJobBoard } from '#shell/stores/job-board.ts';
import type { StartRequest } from './controller/start.ts';
import { type DictPassAnswer, type DictPassRequest, dictEta } from './dictionary/dict-passes.ts';
import { createTranscribeJobs, type TranscribeJobsOptions } from './transcribe-jobs.ts';
import type { TranscribeResult } from './types.ts';
import { parseWhisperJson } from './whisper/whisper-transcript.ts';

/**
 * Each word becomes one entry of Whisper's output. An empty text still gives one entry, with blank
 * text, which stands for a recording in which nothing was heard.
 */
const transcriptOf = (text: string) =>
  parseWhisperJson({ transcription: text.split(' ').map((word) => ({ text: word })) });
const TRANSCRIPT = transcriptOf('안녕하세요. 오늘은 자막입니다.');
const DONE: TranscribeResult = { ok: true, transcript: TRANSCRIPT };

/**
 * Each test gets its own folder. The tests reuse project ids such as 'p1', so a transcript left on
 * the disk would answer the next test's request without a run.
 */
let dir: string;
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), 'held-'));
});
afterEach(() => rm(dir, { recursive: true }));

/** Creates jobs with a fake controller, whose runs last until the test answers or stops them. */
function jobsWith(options: Partial<TranscribeJobsOptions> = {}) {
  const runs: { request: StartRequest; answer: (result: TranscribeResult) => void }[] = [];
  const board = createJobBoard({ emit: () => {} });
  const held = createHeldStore(dir);
  const jobs = createTranscribeJobs({
    transcribe: {
      dictPass: async () => ({ ok: false, reason: 'busy' }),
      start: (request) =>
        new Promise((answer) => {
          // The promise settles once, so an answer given after an abort, or a second answer to the
          // same run, changes nothing.
          runs.push({ request, answer });
          // Reports the begin at once, which marks the board row as started and lets it receive
          // the controller's progress.
          request.onBegin?.();
          request.signal?.addEventListener('abort', () => answer({ ok: false, reason: 'cancelled' }));
        }),
    },
    board,
    held,
    turn: createSegmentQueue(),
    fingerprintOf: async () => '',
    polish: (transcript) => ({ transcript }),
    onDictGraft() {},
    onDictProgress() {},
    onDictPass() {},
    ...options,
  });
  // Counts all runs begun so far, including ended ones, so a test's second run is awaited with 2
  // even when the first is over.
  const running = (count: number) => expect.poll(() => runs.length).toBe(count);
  const rows = () => board.snapshot().map(({ state, reason }) => [state, reason]);
  return { jobs, runs, running, rows, held };
}

const ask = (projectId: string, more: object = {}) => ({ projectId, videoPath: '/영상.mp4', ...more });

test('equal requests share one job, and the page that left finds its transcript', async () => {
  const { jobs, runs, running, rows } = jobsWith();
  // The number 7 isn't an object and is dropped from the entries, and the title loses its spaces.
  const first = jobs.start(ask('p1', { entries: [{ from: 'a' }, 7], title: ' 제목 ' }));
  // Differs in entries and title, yet joins: only the path, language, provider and section decide
  // that.
  const second = jobs.start(ask('p1'));
  await running(1);
  expect(runs[0]!.request).toMatchObject({ title: '제목', polite: false });
  runs[0]!.answer({ ...DONE, dictBase: { transcript: TRANSCRIPT, language: 'ko' } });
  expect(await first).toMatchObject({ first: true, result: DONE });
  expect(await second).toMatchObject({ first: false, result: DONE });
  // The base for the dictionary pass is split off before the result is returned, so the page never
  // receives it.
  expect((await first).result).not.toHaveProperty('dictBase');
  expect(rows()).toEqual([['done', null]]);

  // The first job has ended and left the map, so this answer comes from the stored transcript and
  // no second run begins.
  expect(await jobs.start(ask('p1'))).toMatchObject({ first: false, result: DONE });
  expect(runs).toHaveLength(1);
});

test('jobs of other projects wait in line as they were asked for, and can leave it', async () => {
  // The fingerprint of p2 takes 50 ms and that of p3 none, so p3 would overtake p2 if jobs entered
  // the queue as soon as their own disk work was done.
  const fingerprintOf = (path: string) => sleep(path === '/느린 디스크.mp4' ? 50 : 0, '');
  const { jobs, runs, running, rows } = jobsWith({ fingerprintOf });
  const first = jobs.start(ask('p1'));
  await running(1);
  const second = jobs.start(ask('p2', { videoPath: '/느린 디스크.mp4' }));
  const third = jobs.start(ask('p3'));
  await expect.poll(rows).toEqual([
    ['running', null],
    ['waiting', null],
    ['waiting', null],
  ]);
  jobs.onControllerState({ job: { phase: 'transcribing', progress: 40, videoPath: '' } });
  expect(jobs.cancel('p2')).toBe(true);
  expect((await second).result).toMatchObject({ reason: 'cancelled' });
  runs[0]!.answer(DONE);
  await first;
  await running(2);
  // The queue was busy when p3 reached it, which makes its run polite. The very first run of a
  // test finds the queue idle and isn't.
  expect(runs[1]!.request.polite).toBe(true);
  runs[1]!.answer({ ok: false, reason: 'audio-failed' });
  await third;
  expect(rows()).toEqual([
    ['done', null],
    ['failed', 'cancelled'],
    ['failed', 'audio-failed'],
  ]);
  // A finished job is no longer in the map and no dictionary pass is running, so there is nothing
  // to stop.
  expect(jobs.cancel('p3')).toBe(false);
});

test('nothing that waits begins when the application ends', async () => {
  const { jobs, runs, running } = jobsWith();
  const all = ['p1', 'p2'].map((id) => jobs.start(ask(id)));
  await running(1);
  jobs.stopAll();
  for (const { result } of await Promise.all(all)) expect(result).toMatchObject({ reason: 'cancelled' });
  // Had only the running job been stopped, the queue would have passed p2 to the controller next,
  // giving a second run.
  expect(runs).toHaveLength(1);
});

test('a transcript that waits is not taken for that of a video which replaced its own', async () => {
  let source = 'first';
  const { jobs, runs, running } = jobsWith({ fingerprintOf: async () => source });
  const first = jobs.start(ask('p1'));
  await running(1);
  runs[0]!.answer(DONE);
  await first;
  expect(await jobs.start(ask('p1'))).toMatchObject({ first: false, result: DONE });
  expect(await jobs.held(ask('p1'))).toEqual(TRANSCRIPT);
  source = 'second';
  // The stored fingerprint is 'first' and the video now has 'second', so the transcript is
  // withheld. Looking it up doesn't start a run, as the unchanged count shows.
  expect(await jobs.held(ask('p1'))).toBeNull();
  expect(runs).toHaveLength(1);
  const second = jobs.start(ask('p1'));
  await running(2);
  runs[1]!.answer(DONE);
  expect(await second).toMatchObject({ first: true });
});

test('where nothing was heard, the next try listens again', async () => {
  const { jobs, runs, running } = jobsWith();
  // Stored transcripts aren't compared by language. An empty one kept from the Korean try would
  // therefore answer the English one, and the second run would never begin.
  for (const language of ['ko', 'en']) {
    const job = jobs.start(ask('p1', { language }));
    await running(language === 'ko' ? 1 : 2);
    runs.at(-1)!.answer({ ok: true, transcript: transcriptOf('') });
    expect(await job).toMatchObject({ first: true });
  }
});

test('another request for the project, or one after a stop, starts anew', async () => {
  const { jobs, runs, running } = jobsWith();
  const korean = jobs.start(ask('p1', { language: 'ko' }));
  await running(1);
  // A different language can't join the running job, so this request aborts it and takes its place
  // in the project.
  const english = jobs.start(ask('p1', { language: 'en' }));
  expect((await korean).result).toMatchObject({ reason: 'cancelled' });
  await running(2);
  jobs.cancel('p1');
  // The stopped job has not ended yet.
  const again = jobs.start(ask('p1', { language: 'en' }));
  expect((await english).result).toMatchObject({ reason: 'cancelled' });
  await running(3);
  runs[2]!.answer(DONE);
  expect(await again).toMatchObject({ first: true, result: DONE });
});

test('a transcript that can not be put aside still reaches the page; a crash is an answer', async () => {
  // A full disk rejects the write. The row then ends as failed, but the caller still gets the
  // transcript.
  const full = jobsWith({
    held: { ...createHeldStore(dir), put: () => Promise.reject(new Error('ENOSPC')) },
  });
  const job = full.jobs.start(ask('p1'));
  await full.running(1);
  full.runs[0]!.answer(DONE);
  expect((await job).result.ok).toBe(true);
  expect(full.rows()).toEqual([['failed', 'held-failed']]);

  // The message of 300 characters exceeds the limit for details and is cut to 200.
  const refuse = () => Promise.reject(new Error('x'.repeat(300)));
  const broken = jobsWith({ transcribe: { start: refuse, dictPass: refuse } });
  const { result } = await broken.jobs.start(ask('p1'));
  expect(result).toEqual({ ok: false, reason: 'transcribe-failed', detail: 'x'.repeat(200) });
});

test('the second hearing improves what the page has or will find, unless it was overtaken', async () => {
  const passes: { request: DictPassRequest; answer: (answer: DictPassAnswer) => void }[] = [];
  const told: unknown[] = [];
  const { jobs, held } = jobsWith({
    transcribe: {
      start: async () => ({ ...DONE, dictBase: { transcript: TRANSCRIPT, language: 'ko' } }),
      dictPass: (request) => new Promise((answer) => passes.push({ request, answer })),
    },
    onDictGraft: ({ projectId, swaps }) => told.push([projectId, swaps]),
    onDictProgress: (progress) => told.push(progress),
  });
  const better = transcriptOf('카카오톡입니다.');
  const heldFirstWord = async (projectId: string) => {
    const value = (await held.read({ projectId, kind: 'transcript' })) as { transcript: Transcript } | null;
    return value?.transcript.words[0]?.text;
  };

  await jobs.start(ask('p1'));
  await jobs.start(ask('p2'));
  await jobs.start(ask('p3'));
  // This request declines the second hearing, so four jobs lead to only three passes.
  await jobs.start(ask('p4', { dictPass: false }));
  expect(passes).toHaveLength(3);
  passes[0]!.request.onProgress(10);
  passes[0]!.answer({ ok: true, transcript: better, swaps: 1 });
  await expect.poll(() => told).toEqual([{ projectId: 'p1', percent: 10, etaMs: null }, ['p1', 1]]);
  expect(await heldFirstWord('p1')).toBe('카카오톡입니다.');

  // The page has taken the transcript, so it must not be offered again.
  await held.take({ projectId: 'p2', kind: 'transcript' });
  // The page is still told of the improvement, but the taken transcript isn't written back to the
  // store.
  passes[1]!.answer({ ok: true, transcript: better, swaps: 2 });
  await expect.poll(() => told.at(-1)).toEqual(['p2', 2]);
  expect(await heldFirstWord('p2')).toBeUndefined();

  expect(jobs.stopDictPass('p3')).toBe(true);
  passes[2]!.answer({ ok: true, transcript: better, swaps: 3 });
  // Something that must not happen can't be polled for, so the test waits briefly. The three
  // messages are the progress and result of p1 and the result of p2.
  await new Promise((done) => setTimeout(done, 20));
  expect(told).toHaveLength(3);
  expect(await heldFirstWord('p3')).toBe('안녕하세요.');
});

test('the time left is judged by the way so far', () => {
  const first = { at: 0, percent: 10 };
  // From 10 to 55 percent took 9000 ms for 45 points, and 45 points remain, so another 9000 ms are
  // left. At 10 percent there is no progress to measure yet, which gives null.
  expect([10, 55, 100].map((percent) => dictEta(first, 9000, percent))).toEqual([null, 9000, 0]);
});

test.each(['running', 'finished'])(
  "a %s job on a download's sound becomes that of its video",
  async (state) => {
    // The path serves as fingerprint, so sound and video count as different sources. The job or
    // its stored transcript is found again only because adopting replaces the source too.
    const { jobs, runs, running } = jobsWith({ fingerprintOf: async (path) => path });
    const section = { from: 300, to: 802 };
    const early = jobs.start(ask('p1', { videoPath: '/소리.m4a', section, durationSeconds: 802 }));
    await running(1);
    if (state === 'finished') {
      runs[0]!.answer(DONE);
      await early;
    }
    // The section ended at 802, but the video lasts 800 seconds. Adopting fits the section to the
    // new length just as a new request does, so the two compare as equal.
    await jobs.adopt('p1', '/소리.m4a', { videoPath: '/영상.mp4', durationSeconds: 800 });
    const own = jobs.start(ask('p1', { section, durationSeconds: 800 }));
    // Ends the run that the request has joined. In the finished case the run was answered before,
    // and this has no effect.
    runs[0]!.answer(DONE);
    expect(await own).toMatchObject({ first: false, result: DONE });
    expect(await jobs.start(ask('p1', { section, durationSeconds: 800 }))).toMatchObject({ first: false });
  },
);
