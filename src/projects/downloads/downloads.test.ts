// Tests orders of events and rare failures with a yt-dlp that does what each test says. The folder test/links tests the
// real one.
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { AskerEvent } from '#bridge/contract.ts';
import { ProcessFailure, type RunOptions } from '#kit/process/run-process.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { createSourceLibrary } from '../sources/source-library.ts';
import type { DownloadServices } from './download-services.ts';
import { answerDriveDownload } from './drive-requests.ts';
import { type EarlyRuns, hearEarly } from './early-hearing.ts';
import { createPeekCache } from './peek-cache.ts';
import { youtubeThumbnailDataUrl } from './thumbnail.ts';
import { answerPeek, answerYouTubeDownload } from './youtube-requests.ts';
import { createYtDlp, type VideoInfo } from './yt-dlp.ts';

const LINK = 'https://www.youtube.com/watch?v=abc';
const DRIVE_LINK = `https://drive.google.com/file/d/${'a'.repeat(28)}/view`;
/** The lines that yt-dlp prints before the download starts. */
const CHATTER = ['URL', 'webpage', 'config', 'player', 'API JSON', 'm3u8']
  .map((step) => `[youtube] ${step}\n`)
  .join('');

type Step = 'info' | 'audio' | 'video' | 'single' | 'drive' | 'merge';
type Act = (run: { signal?: AbortSignal; args: readonly string[] }) => unknown;

const refuse = (text: string) => () => {
  throw new ProcessFailure(`ERROR: ${text}`, { code: 1, stdout: CHATTER, stderr: `ERROR: ${text}\n` });
};
const hang: Act = async ({ signal }) => {
  if (!signal?.aborted) await once(signal!, 'abort');
  throw new ProcessFailure('yt-dlp cancelled');
};

function stepOf(command: string, args: readonly string[]): Step {
  const format = args.includes('-f') && args[args.indexOf('-f') + 1]!;
  if (command === 'ffmpeg') return 'merge';
  if (!format) return args.includes('-o') ? 'drive' : 'info';
  return format.includes('+') ? 'single' : format.startsWith('ba') ? 'audio' : 'video';
}

function setUp(acts: Partial<Record<Step, Act>> = {}, info: VideoInfo = { title: '강의', duration: 100 }) {
  const root = mkdtempSync(join(tmpdir(), 'downloads-'));
  onTestFinished(() => rm(root, { recursive: true, force: true, maxRetries: 9 }));
  const temp = mkdtempSync(join(root, 'temp-'));
  const tempDirs = {
    createShortsTempDir: async () => mkdtempSync(join(temp, 'work-')),
    dropRenderTempDir: async (dir: string) => rmSync(dir, { recursive: true, force: true }),
  };

  const runs: { step: Step; args: readonly string[] }[] = [];
  async function run(command: string, args: readonly string[], { signal }: RunOptions = {}) {
    if (args[0] === '--version') return { stdout: '2025.04.30\n', stderr: '' };
    const step = stepOf(command, args);
    runs.push({ step, args });
    await acts[step]?.({ signal, args });
    const output = step === 'merge' ? args.at(-1)! : args[args.indexOf('-o') + 1]!;
    if (step !== 'info') writeFileSync(output.replace('%(ext)s', step === 'audio' ? 'm4a' : 'mp4'), step);
    return { stdout: JSON.stringify(info), stderr: '' };
  }

  let endHearing = () => {};
  const heard = new Promise<never>((end) => {
    endHearing = () => end({ ok: true } as never);
  });
  const early = {
    startEarly: vi.fn<EarlyRuns['startEarly']>(async () => ({ ticket: 't', done: heard })),
    adoptEarly: vi.fn(() => true),
    dropEarly: vi.fn(() => {
      endHearing();
      return true;
    }),
  };
  const clock = { now: 0 };
  const peeks = createPeekCache(tempDirs, () => clock.now);
  const picture = { width: 1280, height: 720, durationSeconds: 100 } as MediaInfo;
  const stop = new AbortController();
  const services: DownloadServices = {
    ...createYtDlp({ run, resolveMediaBinary: (name) => name, updateEnded: async () => {} }),
    ...peeks,
    tempDirs,
    library: createSourceLibrary({
      sourceMediaDir: join(root, 'sources'),
      userDataDir: root,
      projectsDir: root,
      refFiles: [],
      shortsTempRoot: () => temp,
      resolveMediaBinary: (name) => name,
      sourceMediaInfo: async () => picture,
      onTaken() {},
    }),
    runFfmpeg: (args, options) => run('ffmpeg', args, options),
    speed: { writeSpeed() {}, notePeek() {}, waitSincePeek: () => undefined },
    beginDownloadStop: () => ({ signal: stop.signal, end() {} }),
    probe: {
      probeMediaPath: async () => picture,
      decodesPicture: async () => true,
      decodesSound: async () => true,
      isDamagedInside: async () => false,
    },
    fetchImpl: fetch,
    hearSound: hearEarly(early),
    allows1080p: false,
  };
  const asker = { sender: { isDestroyed: () => true } } as AskerEvent;
  return {
    services,
    peeks,
    clock,
    early,
    runs,
    endHearing,
    stop: () => stop.abort(),
    steps: () => runs.map(({ step }) => step),
    folders: () => readdirSync(temp),
    download: (more = {}) => answerYouTubeDownload(services, asker, { url: LINK, ...more }),
  };
}

test('a refusal of what the peek read gets one more try from the link, with the sound that has come', async () => {
  const world = setUp({
    async video({ args }) {
      await vi.waitFor(() => expect(world.early.startEarly).toHaveBeenCalled());
      if (args.includes('--load-info-json')) refuse('HTTP Error 403: Forbidden')();
    },
  });
  await answerPeek(world.services, LINK);
  expect(await world.download()).toMatchObject({ file: { name: '강의.mp4' } });
  expect(world.steps()).toEqual(['info', 'video', 'audio', 'video', 'merge']);
  expect(world.early.startEarly).toHaveBeenCalledOnce();
  expect(world.early.adoptEarly).toHaveBeenCalledOnce();
  // The sound file remains while it is being transcribed.
  expect(world.folders()).toHaveLength(1);
  world.endHearing();
  await expect.poll(world.folders).toEqual([]);
});

test.each([
  ['HTTP Error 403: Forbidden', 'blocked', 2],
  ['Private video', 'private', 1],
  ['[Errno 111] Connection refused', 'network', 1],
  ['[Errno 28] No space left on device', 'space', 1],
  ["Invalid filter specification 'aspect_ratio<1'", 'tool', 1],
])('"%s" ends the other stream and answers %s after %i tries', async (text, code, tries) => {
  const world = setUp({ video: refuse(text), audio: hang });
  await answerPeek(world.services, LINK);
  expect(await world.download()).toEqual({ ok: false, reason: 'failed', code });
  expect(world.steps().filter((step) => step === 'video')).toHaveLength(tries);
  expect(world.early.startEarly).not.toHaveBeenCalled();
  expect(world.folders()).toEqual([]);
});

test('without a pair of streams one run fetches all, and the early hearing is dropped', async () => {
  const world = setUp({
    async video() {
      await vi.waitFor(() => expect(world.early.startEarly).toHaveBeenCalled());
      refuse('Requested format is not available')();
    },
  });
  expect(await world.download({ section: { from: 10, to: 50 } })).toMatchObject({
    file: { name: '강의.mp4' },
  });
  expect(world.runs.at(-1)).toMatchObject({ step: 'single', args: expect.arrayContaining(['*10-50']) });
  expect(world.early.dropEarly).toHaveBeenCalledOnce();
  expect(world.early.adoptEarly).not.toHaveBeenCalled();
});

test.each(['info', 'audio', 'video', 'merge'] as const)(
  'a stop during the step "%s" leaves nothing',
  async (step) => {
    const world = setUp({
      [step](run: Parameters<Act>[0]) {
        world.stop();
        return hang(run);
      },
    });
    expect(await world.download()).toEqual({ ok: false, reason: 'cancelled' });
    expect(world.steps().filter((each) => each === step)).toHaveLength(1);
    await expect.poll(world.folders).toEqual([]);
    expect(await world.services.library.readCachedShortsSourceVideo(LINK)).toBeNull();
  },
);

test('a section and a larger picture never stand in for the plain video', async () => {
  const world = setUp();
  const isFetched = async (more: object) => {
    world.runs.length = 0;
    await world.download(more);
    return world.runs.length > 0;
  };
  expect(await isFetched({ section: { from: 10, to: 50 } })).toBe(true);
  expect(await isFetched({})).toBe(true);
  expect(await isFetched({ quality: '1080p' })).toBe(false);
  world.services.allows1080p = true;
  expect(await isFetched({ quality: '1080p' })).toBe(true);
  expect(world.runs[1]!.args.join()).toContain('[height=1080]');
  expect(await answerPeek(world.services, LINK)).toEqual({
    ok: true,
    cached: true,
    title: '강의',
    channel: '',
  });
});

test('what is known of a video decides its name, and whether it is fetched at all', async () => {
  const part = { section: { from: 10, to: 50 } };
  const unread = await setUp({ info: refuse('no') }).download(part);
  expect(unread).toMatchObject({ file: { name: 'youtube-video.mp4', origin: {}, section: undefined } });
  const long = await setUp({}, { title: `../\0${'😀'.repeat(80)}` }).download();
  expect(long).toMatchObject({ file: { name: `${'😀'.repeat(60)}.mp4` } });

  const live = setUp({}, { live_status: 'is_upcoming' });
  expect(await answerPeek(live.services, LINK)).toEqual({ ok: false, reason: 'live', code: 'live' });
  expect(await live.download()).toEqual({ ok: false, reason: 'failed', code: 'live' });

  const noVideo = setUp();
  noVideo.services.probe.probeMediaPath = async () => ({ width: 0 }) as MediaInfo;
  expect(await noVideo.download()).toEqual({ ok: false, reason: 'failed', code: 'file' });
});

test('three peeks are kept, each for twenty minutes', async () => {
  const { peeks, clock, folders } = setUp();
  for (const link of ['a', 'b', 'c', 'b', 'd']) await peeks.rememberPeekInfo(link, { id: link });
  clock.now = 19 * 60_000;
  expect(['a', 'b', 'c', 'd'].map((link) => peeks.peekMetadata(link)?.id)).toEqual([
    undefined,
    'b',
    'c',
    'd',
  ]);
  expect(folders()).toHaveLength(3);
  clock.now = 21 * 60_000;
  expect(peeks.takePeekInfo('b')).toBeNull();
  expect(folders()).toHaveLength(2);
  peeks.dropPeekInfosSync();
  expect(folders()).toEqual([]);
});

test('a Drive file that is refused or stopped leaves nothing', async () => {
  const camera = setUp({}, { title: 'a.MTS', ext: 'mts' });
  expect(await answerDriveDownload(camera.services, DRIVE_LINK)).toMatchObject({ code: 'file' });
  expect(camera.steps()).toEqual(['info']);
  const unshared = setUp({ info: refuse('HTTP Error 404: Not Found') });
  expect(await answerDriveDownload(unshared.services, DRIVE_LINK)).toMatchObject({ code: 'shared' });
  const late = setUp({ drive: () => late.stop() });
  expect(await answerDriveDownload(late.services, DRIVE_LINK)).toEqual({ ok: false, reason: 'cancelled' });
  expect([camera, unshared, late].flatMap(({ folders }) => folders())).toEqual([]);
});

test("a thumbnail is a small picture from the site's own host, or nothing", async () => {
  const endless = () => new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(65_536)) });
  const cases: [address: string, type: string, body: string | ReadableStream, answer: string | null][] = [
    ['https://i.ytimg.com/a.jpg', 'image/jpeg; q=1', 'abc', 'data:image/jpeg;base64,YWJj'],
    ['http://i.ytimg.com/a.jpg', 'image/jpeg', 'abc', null],
    ['https://notytimg.com/a.jpg', 'image/jpeg', 'abc', null],
    ['https://i.ytimg.com/a.jpg', 'text/html', 'abc', null],
    ['https://i.ytimg.com/a.jpg', 'image/jpeg', endless(), null],
  ];
  for (const [address, type, body, answer] of cases) {
    const served = async () => new Response(body, { headers: { 'content-type': type } });
    expect(await youtubeThumbnailDataUrl(address, served), `${address} ${type}`).toBe(answer);
  }
});
