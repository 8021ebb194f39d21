/** Runs the real worker and ffmpeg, with fake models from a local server. */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createManifestResolver } from '#kit/models/dev-models.ts';
import { buildWorker } from '#kit/models/testing/build-worker.ts';
import { startModelHost } from '#kit/models/testing/model-host.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toneLevel, VOICE_MODELS, voiceAndMusic } from '../testing/voice-models.ts';
import { createPlateRequests, type PlateServices } from './plate-requests.ts';
import { createPlateStore } from './plate-store.ts';
import { createEnsureModels, MODEL_MANIFESTS } from './separation-models.ts';

const folder = mkdtempSync(join(tmpdir(), 'plates-'));
const host = await startModelHost(VOICE_MODELS, folder);
/**
 * Filled in by `beforeAll`. `start` reads it when a test calls it, so it must not be called while
 * the tests are still being collected.
 */
let workerPath = '';
beforeAll(async () => {
  workerPath = await buildWorker('src/audio/plates/voice-separation-worker.ts', folder);
});
afterAll(() => {
  host.close();
  rmSync(folder, { recursive: true });
});

const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args]);
/**
 * The picture is input 0 and lasts 3 seconds. The extra arguments stand before the output name, so
 * they can add a sound input as well as codecs.
 */
function film(name: string, ...more: string[]): string {
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=64x64:r=10:d=3', ...more, join(folder, name));
  return join(folder, name);
}

/**
 * Each call gets its own data folder, so no test finds the plates or models of another. `own`
 * replaces single services.
 */
function start(own: Partial<PlateServices> = {}) {
  const dir = mkdtempSync(join(folder, 'data-'));
  const { separate } = createPlateRequests({
    store: createPlateStore(dir, () => 'ffmpeg'),
    isTimelineSourceAllowed: async (_id, path) => path.startsWith(folder),
    fingerprintFile: quickFingerprint,
    probeStreams: createMediaProbe((name) => name).probeStreams,
    hasModelRuntime: true,
    ensureModels: createEnsureModels(join(dir, 'models'), () =>
      MODEL_MANIFESTS.map(createManifestResolver(host.file)),
    ),
    separating: new Set(),
    // Only the worker's job gets this path. The store above has its own, so a case can break one
    // without the other.
    ffmpegPath: () => 'ffmpeg',
    workerPath,
    ...own,
  });
  const sender = { isDestroyed: () => false, send() {} };
  const ask = async (videoPath: string, level?: number) =>
    separate({ sender }, { projectId: 'one', videoPath, level });
  return {
    ask,
    dir,
    plateOf: async (videoPath: string, level?: number) =>
      ((await ask(videoPath, level)) as { path: string }).path,
    // Partial files are listed too, so an empty list also proves that nothing half-made was left.
    plates: () => readdirSync(dir).filter((name) => name !== 'models'),
  };
}

/** Returns when the sound first gets loud, in milliseconds. */
function onset(path: string): number {
  // `first_pts=0` fills the time before a late stream with silence. Otherwise its delay would be
  // lost and the onset would come out too early.
  const sound = ffmpeg(
    '-i',
    path,
    '-af',
    'aresample=8000:async=1:first_pts=0',
    '-ac',
    '1',
    '-f',
    's16le',
    '-',
  );
  // The copy starts at offset 0 of its own buffer, while a Node buffer may be a slice of a larger
  // one.
  const samples = new Int16Array(new Uint8Array(sound).buffer);
  // At 8000 Hz, 8 samples are one millisecond.
  return samples.findIndex((sample) => sample > 1500) / 8;
}

test.each([
  ['prompt.mkv', '0', 'mjpeg', 'pcm_s16le'],
  ['late.mp4', '0.48', 'libx264', 'aac'],
])(
  'the plates of %s keep picture, voice and time, and lose all or half of the music',
  async (name, delay, picture, sound) => {
    // The offset applies to the sound input and adds to these 300 ms, so the second film gets loud
    // at about 780 ms.
    const tones = `${voiceAndMusic(2.5)},adelay=300:all=1`;
    const source = film(
      name,
      '-itsoffset',
      delay,
      '-f',
      'lavfi',
      '-i',
      tones,
      '-c:v',
      picture,
      '-c:a',
      sound,
    );
    const { plateOf } = start();
    // The half level comes first, so that request has to make the voice-only plate as well. The
    // second request then finds it.
    const [half, none] = [await plateOf(source, 0.5), await plateOf(source)];
    const lowered = (path: string, hertz: number) => toneLevel(source, hertz) - toneLevel(path, hertz);
    const pictureHash = (path: string) =>
      String(ffmpeg('-i', path, '-map', '0:v', '-c', 'copy', '-f', 'streamhash', '-'));
    expect(lowered(none, 3000)).toBeGreaterThan(40);
    // Half the amplitude is 20 * log10(2), or about 6 dB less.
    expect(lowered(half, 3000)).toBeCloseTo(6, 0);
    for (const plate of [none, half]) {
      expect(plate.slice(-4)).toBe(name.slice(-4));
      expect(lowered(plate, 300)).toBeCloseTo(0, 0);
      expect(Math.abs(onset(plate) - onset(source))).toBeLessThan(5);
      // The hash covers the copied packets, so it would differ if the picture had been encoded
      // again.
      expect(pictureHash(plate)).toBe(pictureHash(source));
    }
  },
);

/**
 * The title makes the content of the films differ. Equal files could share a fingerprint, and so a
 * plate.
 */
const sounding = (name: string) => film(name, '-f', 'lavfi', '-i', 'sine=d=1', '-metadata', `title=${name}`);

test('a failed download is told and resumed, and two sources share one', async () => {
  const [one, other] = [sounding('one.mp4'), sounding('other.mp4')];
  const { ask, plates, dir } = start();
  for (const [fault, detail] of [
    ['down', 'network'],
    ['wrong', 'hash-mismatch'],
    ['broken', 'network'],
  ] as const) {
    host.fault = fault;
    expect(await ask(one)).toEqual({ ok: false, reason: 'model', detail });
  }
  host.fault = null;
  host.requests.length = 0;
  // The first 100 genuine bytes are already there, so the request for the vocals must start
  // further on.
  writeFileSync(
    join(dir, 'models', `${MODEL_MANIFESTS[0]!.fileName}.part`),
    VOICE_MODELS.vocals.subarray(0, 100),
  );
  // One of the two requests for the same source is refused as busy. The answers are sorted because
  // it doesn't matter which.
  const answers = await Promise.all([ask(one), ask(other), ask(one)]);
  expect(answers.map((answer) => (answer.ok ? 'ok' : answer.reason)).sort()).toEqual(['busy', 'ok', 'ok']);
  // Two separations ran, but each model was requested once.
  expect(host.requests.map(({ id, from }) => [id, from > 0])).toEqual([
    ['vocals', true],
    ['accompaniment', false],
  ]);
  expect(plates()).toHaveLength(2);
});

test('what can make no plate is told and leaves no file', async () => {
  const source = sounding('refused.mp4');
  // This worker leaves a partial file and ends with code 0 without answering, so the exit code
  // alone must not count as success.
  const dying = join(folder, 'dying.cjs');
  writeFileSync(
    dying,
    "process.on('message', (job) => { require('fs').writeFileSync(job.outPath, 'half'); process.exit(0); })",
  );
  // Each case holds the replaced services, the path, the level and the expected answer. The second
  // path exists but lies outside the allowed folder.
  const cases: [Partial<PlateServices>, string, number | undefined, object][] = [
    [{}, source, 0.3, { reason: 'invalid' }],
    [{}, process.execPath, undefined, { reason: 'invalid' }],
    [{}, film('silent.mp4'), undefined, { reason: 'no-audio' }],
    [{ hasModelRuntime: false }, source, undefined, { reason: 'unsupported' }],
    [{ workerPath: dying }, source, undefined, { reason: 'failed', detail: 'worker 0' }],
    [{ ffmpegPath: () => join(folder, 'none') }, source, undefined, { reason: 'failed' }],
  ];
  for (const [own, path, level, answer] of cases) {
    const { ask, plates } = start(own);
    expect(await ask(path, level)).toMatchObject(answer);
    expect(plates()).toEqual([]);
  }
});
