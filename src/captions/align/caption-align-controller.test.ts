/*
 * Drives the controller from download to alignment with a real worker process and ffmpeg, while a
 * local host serves small tone models in place of the large one. One temporary folder holds the
 * built worker and a clip of tones whose true times are known, and every test shares them. Each
 * test then opens its own controller with a fresh data folder and collects the states it emits.
 * Most tests must download the model first, because alignment is refused until model and
 * vocabulary are both on the disk. Workers that hang on their first job make preemption and
 * crashes repeatable.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { createHeavyLock } from '#kit/heavy-lock.ts';
import { createManifestResolver } from '#kit/models/dev-models.ts';
import { buildWorker } from '#kit/models/testing/build-worker.ts';
import { startModelHost } from '#kit/models/testing/model-host.ts';
import { type CaptionAlignOptions, createCaptionAlignController } from './caption-align-controller.ts';
import { OFFICIAL_MANIFEST, VOCABULARY_MANIFEST } from './caption-align-model.ts';
import type { AlignState } from './requests.ts';
import { toneModels, writeToneSpeech } from './testing/tone-speech.ts';

/**
 * Serves both as test options and as options of vi.waitFor, which read the same `timeout` key.
 */
const PATIENCE = { timeout: 90_000 };
const SAID = [
  { text: '가나', start: 0.9 },
  { text: '2026', start: 1.4 },
  { text: '다라마.', start: 1.71 },
  { text: '바사', start: 5.333 },
  { text: '아가', start: 8.05 },
];
/** Word indexes with gaps between the sentences, which makes three windows. All estimated times are 0.6 s too early. */
const PLACES = [0, 1, 2, 10, 20];
/**
 * The estimates are 0.3, 0.8, 1.11, 4.733 and 7.45, so each still lies inside its sentence below,
 * while none is near enough to the true time to pass as aligned.
 */
const words = SAID.map(({ text, start }, at) => ({ text, start: start - 0.6, wordIndex: PLACES[at]! }));
const sentences = [
  { start: 0.3, end: 2, wordStart: 0, wordEnd: 2 },
  { start: 4.7, end: 5.4, wordStart: 10, wordEnd: 10 },
  { start: 7.4, end: 8.1, wordStart: 20, wordEnd: 20 },
];

let folder: string;
let workerPath: string;
let mediaPath: string;
beforeAll(async () => {
  // The prefix ends in a space, so the paths of worker, clip and model all contain one and have to
  // survive being handed to other processes.
  folder = await mkdtemp(join(tmpdir(), 'align '));
  workerPath = await buildWorker(join(import.meta.dirname, 'caption-align-worker.ts'), folder);
  mediaPath = writeToneSpeech(join(folder, 'talk.mp4'), SAID, 10, 0.48);
});
afterAll(() => rm(folder, { recursive: true, force: true }));

/**
 * Passed options come last and replace the defaults, so a test that brings its own `emit` leaves
 * `states` empty. The data folder lies inside the shared folder and is removed with it.
 */
async function open(options: Partial<CaptionAlignOptions> = {}, models = toneModels()) {
  const userDataDir = await mkdtemp(join(folder, 'data-'));
  const host = await startModelHost(models, userDataDir);
  onTestFinished(host.close);
  const resolve = createManifestResolver(host.file);
  const lock = createHeavyLock({ quietMs: 1 });
  const states: AlignState[] = [];
  const aligner = createCaptionAlignController({
    userDataDir,
    ffmpegPath: 'ffmpeg',
    workerPath,
    totalMemoryBytes: 12 * 2 ** 30,
    hasRuntime: true,
    manifest: { ...resolve(OFFICIAL_MANIFEST), sizeBytes: 1000 },
    vocabManifest: resolve(VOCABULARY_MANIFEST),
    // 2 GiB leaves room for the 1000 bytes declared above plus the manifest's headroom of 1 GiB.
    measureFreeBytes: async () => 2 ** 31,
    lock,
    emit: (state) => states.push(state),
    ...options,
  });
  const align = (more = {}) =>
    aligner.align({ mediaPath, mediaDuration: 10, ranges: [], words, sentences, ...more });
  const dir = join(userDataDir, 'models', 'caption-align');
  return { aligner, align, host, lock, states, dir, models };
}

/** Makes a worker that never answers its first job. Later jobs get the real worker. */
async function stuckOnce(name: string) {
  const path = join(folder, `${name}.cjs`);
  // The first process leaves its pid in a mark file, and a later one finds the mark and loads the
  // real worker. The pid is written under another name and then renamed, so a reader can't see a
  // half-written number. The empty message listener keeps the process alive without an answer.
  const code = `const fs = require('node:fs'), mark = __filename + '.pid';
    if (fs.existsSync(mark)) require(${JSON.stringify(workerPath)});
    else { fs.writeFileSync(mark + '~', String(process.pid)); fs.renameSync(mark + '~', mark); process.on('message', () => {}); }`;
  await writeFile(path, code);
  // Reading fails until the mark exists, and waitFor repeats it, so this also tells that the
  // worker has started.
  const pid = () => vi.waitFor(async () => Number(await readFile(`${path}.pid`, 'utf8')), PATIENCE);
  return { workerPath: path, pid };
}

test('a model of unknown size is fetched once, goes on after a break and gets its name only with its digest', async () => {
  const { aligner, align, host, states, dir, models } = await open();
  await mkdir(dir, { recursive: true });
  // Asking for an alignment already reads the model's state, which clears away other versions.
  // Upper case and partial files count too, but a file that isn't a model stays.
  for (const name of ['old.ONNX', 'older.onnx.part', 'notes.txt']) await writeFile(join(dir, name), 'x');
  expect(await align()).toMatchObject({ reason: 'model-missing' });
  expect(await readdir(dir)).toEqual(['notes.txt']);
  // With the vocabulary in place, the faults below hit the model's own download.
  await writeFile(join(dir, VOCABULARY_MANIFEST.fileName), models[VOCABULARY_MANIFEST.id]!);

  // The broken transfer comes last, because the bytes it leaves behind are where the next download
  // has to continue.
  for (const [fault, reason] of [
    ['down', 'network'],
    ['wrong', 'hash-mismatch'],
    ['broken', 'network'],
  ] as const) {
    host.fault = fault;
    expect(await aligner.startDownload()).toMatchObject({ ok: false, reason });
    expect(states.at(-1)).toMatchObject({ lastError: reason, download: null, model: { status: 'missing' } });
  }
  const { partBytes } = states.at(-1)!.model;
  host.fault = null;
  host.requests.length = 0;
  // The second call finds the first download running and waits for its result, so the host sees a
  // single request that begins at the partial file's length.
  await Promise.all([aligner.startDownload(), aligner.startDownload()]);
  expect(host.requests).toEqual([{ id: OFFICIAL_MANIFEST.id, from: partBytes }]);
  expect(states.at(-1)).toMatchObject({ lastError: null, model: { status: 'ready' } });

  await aligner.deleteModel();
  const fetching = aligner.startDownload();
  // Deleting cancels the running download and waits for its end, so no file can appear after the
  // removal.
  await aligner.deleteModel();
  expect(await fetching).toMatchObject({ reason: 'cancelled' });
  expect(await readdir(dir)).toEqual(['notes.txt']);
});

// 10 GiB of memory is below the 12 GiB the manifest asks for. 1 GiB of free disk covers only the
// headroom and not the model itself.
test.each([
  [{ totalMemoryBytes: 10 * 2 ** 30 }, 'device-unsupported'],
  [{ hasRuntime: false }, 'device-unsupported'],
  [{ measureFreeBytes: async () => 2 ** 30 }, 'insufficient-disk'],
])('with %j the model is not fetched', async (options, reason) => {
  const { aligner, host } = await open(options);
  expect(await aligner.startDownload()).toMatchObject({ reason });
  // Only the model's id is ruled out, because the small vocabulary needs no headroom and may be
  // fetched before the disk proves too full.
  expect(host.requests.map(({ id }) => id)).not.toContain(OFFICIAL_MANIFEST.id);
});

test(
  'words are found on their sound, also when it starts late; a stopped pass goes on where it was',
  PATIENCE,
  async () => {
    const { aligner, align } = await open({
      // The first sentence ends at 2 and gets a margin of half a second, so 2.5 is reached with
      // its window. `stops` may be declared further down, as it is read only once that progress
      // arrives, and it lets just the first pass be cancelled.
      emit: ({ alignProgress }) => alignProgress?.done === 2.5 && stops-- > 0 && aligner.cancelAlign(),
    });
    let stops = 1;
    await aligner.startDownload();
    expect(await align()).toMatchObject({ reason: 'cancelled' });
    const [bySentences, byRanges] = [
      await align(),
      await align({ sentences: undefined, ranges: [{ start: 0, end: 9 }] }),
    ];
    // The first window was finished before the stop and comes from the cache, while the third was
    // never reached. The second is left open.
    expect(bySentences).toMatchObject({ windows: [{ fromCache: true }, {}, { fromCache: false }] });
    for (const answer of [bySentences, byRanges]) {
      if (!answer.ok) return expect.fail(JSON.stringify(answer));
      // The model has no class for digits, so this word gets no time but keeps its place in the
      // answer.
      expect(answer.words[1]).toMatchObject({ start: null, unknownChars: '2026', wordIndex: 1 });
      for (const at of [0, 2, 3, 4]) {
        // The estimates are 0.6 s off, so returning them unchanged would fail here.
        expect(Math.abs(answer.words[at]!.start! - SAID[at]!.start)).toBeLessThan(0.03);
        expect(answer.words[at]!.confidence).toBeGreaterThan(0.9);
      }
    }
    expect(await aligner.getStateAsync()).toMatchObject({ aligning: false, alignProgress: null });
  },
);

test('a render ends the worker of a background window, which is aligned afterwards', PATIENCE, async () => {
  const stuck = await stuckOnce('background');
  const { aligner, align, lock } = await open({ workerPath: stuck.workerPath });
  await aligner.startDownload();
  const pass = align({ background: true, sentences: sentences.slice(2) });
  // Without this wait the lock could be taken before the worker runs, and nothing would be
  // preempted.
  await stuck.pid();
  expect(await lock.withHeavyLock(() => 'film')).toBe('film');
  expect(await pass).toMatchObject({ ok: true, windows: [{ ok: true, preempted: 1 }] });
});

test('a killed worker costs only its window', PATIENCE, async () => {
  const stuck = await stuckOnce('killed');
  const { aligner, align } = await open({ workerPath: stuck.workerPath });
  await aligner.startDownload();
  // Two windows remain. The first meets the stuck worker, and the second gets a new process, which
  // finds the mark and does the real work.
  const pass = align({ sentences: sentences.slice(1) });
  process.kill(await stuck.pid(), 'SIGKILL');
  expect(await pass).toMatchObject({
    covered: [{ from: 20, to: 20 }],
    windows: [{ reason: 'worker-failed' }, { ok: true }],
  });
});

test('what can’t be aligned is answered with its reason', PATIENCE, async () => {
  // The extra character gives the vocabulary one entry more than the model has classes, which the
  // last case below relies on.
  const { aligner, align } = await open({}, toneModels('자'));
  await aligner.startDownload();
  const silent = join(folder, 'silent.mp4');
  // Copies the picture without the sound, so the worker's ffmpeg call finds no audio stream to
  // map.
  execFileSync('ffmpeg', ['-v', 'error', '-i', mediaPath, '-an', '-c', 'copy', silent]);
  const one = sentences.slice(2);
  // A duration of 99 keeps the long spans from being cut at the clip's real end. The range from 1
  // to 60.5 grows by half a second on both sides to 60.5 s and is refused, whereas a sentence that
  // is too long is only skipped and its words still count as covered.
  for (const [request, answer] of [
    [{ sentences: [] }, { reason: 'bad-request' }],
    [{ mediaPath: join(folder, 'gone.mp4') }, { reason: 'media-missing' }],
    [
      { sentences: undefined, mediaDuration: 99, ranges: [{ start: 1, end: 60.5 }] },
      { longestSeconds: 60.5 },
    ],
    [
      { sentences: [{ ...one[0], end: 77 }], mediaDuration: 99 },
      { skipped: 1, covered: [{ from: 20, to: 20 }] },
    ],
    [{ sentences: one, mediaPath: silent }, { reason: 'worker-failed' }],
    [{ sentences: one }, { windows: [{ detail: 'the model has 10 classes, its vocabulary 11' }] }],
  ]) {
    expect(await align(request)).toMatchObject(answer!);
  }
  expect((await aligner.getStateAsync()).lastError).toBe('align-failed');
});
