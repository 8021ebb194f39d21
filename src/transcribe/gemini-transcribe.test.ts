import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { createLedger, withLedger } from '#server/orders/ledger.ts';
import { createOrderStore } from '#server/orders/order-store.ts';
import { createOwnServer, type OwnServerOptions } from '#server/own-server.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { buildToolArgs } from '#templates/tools/tool-args.ts';
import { DEV_TOKEN } from '../../test/fixtures/stand-in/accounts.ts';
import type { Refusal, SpeechSettings } from '../../test/fixtures/stand-in/speech.ts';
import { startStandIn } from '../../test/fixtures/stand-in/stand-in.ts';
import { createGeminiTranscriber, type GeminiTranscriberOptions } from './gemini-transcribe.ts';
import { createCapabilities } from './server/capabilities.ts';
import { levelsTimeoutMs } from './server/level-curve.ts';
import { createTranscribeController } from './transcribe-controller.ts';
import type { ChunkEvent, ServerRequest, ServerTranscriber } from './types.ts';
import { stopAllChildren } from './whisper/child-run.ts';

vi.mock('./server/level-curve.ts', async (load) => {
  const actual = await load<typeof import('./server/level-curve.ts')>();
  return { ...actual, levelsTimeoutMs: vi.fn(actual.levelsTimeoutMs) };
});

let dir: string;
/** Each minute has its own tone: 200 Hz, 400 Hz and so on. */
const TONES = [200, 400, 600, 800];
const SECONDS = {
  'longest.wav': 182,
  'long.wav': 122,
  'short.wav': 2,
  'late.mkv': 4,
  'end.mkv': 130,
  'sound.m4a': 182,
  'joined.mp4': 182.06,
  'section.flac': 122,
  'paused.wav': 70,
};
type Source = keyof typeof SECONDS;

beforeAll(() => {
  dir = mkdtempSync(join(tmpdir(), '서버 듣기 '));
  const make = (name: Source, seconds: number = SECONDS[name], ...more: string[]) => {
    const tones = `aevalsrc='0.3*sin(2*PI*200*(1+floor(t/60))*t)':s=16000:d=${seconds}`;
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', tones, ...more, join(dir, name)]);
  };
  make('longest.wav');
  make('long.wav');
  make('short.wav');
  const picture = ['-f', 'lavfi', '-i', 'color=s=16x16:r=10:d=4'];
  const late = ['-itsoffset', '1.5', '-i', join(dir, 'short.wav'), '-c:v', 'mpeg4'];
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...late, join(dir, 'late.mkv')]);
  // In this file the picture continues after the sound has ended.
  make('end.mkv', 50, '-f', 'lavfi', '-i', 'color=s=16x16:r=1:d=130', '-c:v', 'mpeg4');
});
afterAll(() => rmSync(dir, { recursive: true }));

let close = () => {};
afterEach(() => {
  close();
  // No ffmpeg may still run at this point, because the caller removes the folder in which it writes.
  expect(stopAllChildren()).toBe(0);
});

async function setUp({
  client,
  access,
  user = () => 'minsu',
  ordersDir = join(dir, randomUUID()),
  ...settings
}: SpeechSettings & {
  client?: Partial<GeminiTranscriberOptions>;
  access?: Partial<OwnServerOptions>;
  user?: () => string;
  ordersDir?: string;
} = {}) {
  const standIn = await startStandIn();
  Object.assign(standIn.speech, settings);
  close = standIn.close;
  const cacheDir = join(dir, randomUUID());
  const server = createOwnServer({
    baseUrl: standIn.baseUrl,
    getAccessToken: async () => DEV_TOKEN,
    ...access,
  });
  const store = createOrderStore(ordersDir);
  const ledger = createLedger({ store, account: user });
  const transcriber = createGeminiTranscriber({
    ownServer: withLedger(server, ledger),
    ffmpegPath: 'ffmpeg',
    cacheDir,
    retryWaitsMs: [20, 20],
    probe: async (path) => ({ durationSeconds: SECONDS[basename(path) as Source] ?? null }),
    soundStart: createMediaProbe((program) => program).soundStart,
    ...client,
  });
  const events: ChunkEvent[] = [];
  const progress: number[] = [];
  const transcribe = (source: Source | 'unknown', request: Partial<ServerRequest> = {}) => {
    const tempDir = join(dir, randomUUID());
    mkdirSync(tempDir);
    return transcriber.transcribe({
      videoPath: join(dir, source),
      tempDir,
      prompt: '강릉, 바다',
      language: 'ko',
      signal: new AbortController().signal,
      onChunk: (event) => events.push(event),
      onProgress: (percent) => progress.push(percent),
      ...request,
    });
  };
  return { asked: standIn.speech.asked, cacheDir, events, ledger, progress, transcribe, transcriber };
}

const controllerOf = (cloud: ServerTranscriber) =>
  createTranscribeController({
    ...{ userDataDir: dir, resourcesPath: dir, devBinDir: dir, isPackaged: false, env: {} },
    ...{ platform: 'linux', arch: 'x64', totalMemoryBytes: 2 ** 34, cpuCount: 2, ffmpegPath: 'ffmpeg' },
    soundStart: createMediaProbe((program) => program).soundStart,
    tempDirFactory: async () => mkdtempSync(join(dir, 'work-')),
    emit() {},
    cloud,
  });

/** Measuring the loudness of files that are made during a test may take a while on a busy machine. */
async function setUpForCopies() {
  const patience = vi.mocked(levelsTimeoutMs).mockReturnValue(60_000);
  onTestFinished(() => void patience.mockRestore());
  const { probeMediaPath: probe } = createMediaProbe((program) => program);
  const { asked, transcriber } = await setUp({ client: { probe } });
  return { asked, transcriber, start: controllerOf(transcriber).start };
}

const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds));

test('a long source is heard in chunks, and each only once', async () => {
  const { asked, cacheDir, events, progress, transcribe } = await setUp();
  const first = await transcribe('long.wav', { spoken: 'auto' });
  expect(first).toMatchObject({ audioSeconds: 122, chunks: 3, cachedChunks: 0, recoveredChunks: 0 });
  expect(first.transcript.sentences.map(({ text, start }) => [text, start])).toEqual(
    [0, 60, 120].map((start, index) => [`${TONES[index]} 헤르츠`, start]),
  );
  expect(asked).toMatchObject({ capabilities: 1, chunks: { length: 3 } });
  expect(asked.chunks[0]).toMatchObject({
    prompt: '강릉, 바다',
    spoken: 'auto',
    headers: { 'x-pomka-platform': expect.any(String), 'content-type': 'application/json' },
  });

  expect(progress.map(Math.round)).toEqual([0, 33, 67, 100]);
  expect(events[0]).toMatchObject({ kind: 'plan', spans: { length: 3 } });
  expect(events).toContainEqual({ kind: 'done', index: 2, sentences: [{ start: 120, text: '600 헤르츠' }] });

  const { transcript } = first;
  expect(await transcribe('long.wav', { spoken: 'auto' })).toMatchObject({ transcript, cachedChunks: 3 });
  expect(asked.chunks).toHaveLength(3);
  const [file] = readdirSync(cacheDir);
  if (process.platform !== 'win32') expect(statSync(join(cacheDir, file!)).mode & 0o777).toBe(0o600);
});

test.each([
  ['a sound', null, 4],
  ['a part of a sound', { from: 30, to: 152 }, 3],
])('%s that was heard before its video came is not heard again in the video', async (_, section, chunks) => {
  const run = (...args: string[]) => execFileSync('ffmpeg', ['-y', '-v', 'error', ...args]);
  const [sound, joined] = [join(dir, 'sound.m4a'), join(dir, 'joined.mp4')];
  run('-i', join(dir, 'longest.wav'), '-c:a', 'aac', sound);
  const picture = ['-f', 'lavfi', '-i', 'color=s=16x16:r=1:d=182', '-c:v', 'mpeg4', '-c:a', 'copy'];
  run('-i', sound, ...picture, joined);
  let answer = (_: null) => {};
  const late = new Promise<null>((done) => (answer = done));
  const { asked, events, transcriber } = await setUp({ refuse: (_, count) => (count === 1 ? late : null) });
  const { start } = controllerOf({
    ...transcriber,
    transcribe: (request) => {
      const onChunk = (event: ChunkEvent) => events.push(event);
      return transcriber.transcribe({ ...request, onChunk });
    },
  });
  const hand = new AbortController();
  const first = start({ videoPath: sound, section, signal: hand.signal });
  await vi.waitFor(() => {
    expect(events.filter(({ kind }) => kind === 'done')).toHaveLength(chunks - 1);
  });
  hand.abort();
  await first;
  answer(null);
  const timings = { chunks, cachedChunks: chunks - 1 };
  expect(await start({ videoPath: joined, section })).toMatchObject({ ok: true, timings });
  expect(asked.chunks).toHaveLength(chunks);
});

test.each([
  // The edges of a part may lie inside a word.
  ['a part are found again for the whole, but for those at its edges', [{ from: 30, to: 152 }, null], [3, 3]],
  ['the whole are found again for a part', [null, { from: 30, to: 152 }], [4, 2]],
  [
    'the whole are found again after another part',
    [null, { from: 0, to: 122 }, { from: 60, to: 182 }],
    // The last part begins and ends between two sentences.
    [4, 1, 0],
  ],
])('the minutes of %s, whatever the dictionary has learned meanwhile', async (_, sections, requests) => {
  const patience = vi.mocked(levelsTimeoutMs).mockReturnValue(60_000);
  onTestFinished(() => void patience.mockRestore());
  const { asked, transcriber } = await setUp();
  const { start } = controllerOf(transcriber);
  const sent: number[] = [];
  for (const [place, section] of sections.entries()) {
    const before = asked.chunks.length;
    const prompt = ['안목', '강릉', '바다'].slice(0, place).join(', ');
    expect(await start({ videoPath: join(dir, 'longest.wav'), section, prompt })).toMatchObject({ ok: true });
    sent.push(asked.chunks.length - before);
  }
  expect(sent).toEqual(requests);
});

test('the same sound in another video is only heard again where it begins later', async () => {
  const { asked, start } = await setUpForCopies();
  const run = (...args: string[]) => execFileSync('ffmpeg', ['-y', '-v', 'error', ...args]);
  const sound = join(dir, 'same.m4a');
  run('-i', join(dir, 'longest.wav'), '-c:a', 'aac', sound);
  const picture = ['-f', 'lavfi', '-i', 'color=s=16x16:r=1:d=190', '-c:v', 'mpeg4', '-c:a', 'copy'];
  const heard: unknown[] = [];
  for (const delay of ['0', '0.05', '2']) {
    const videoPath = join(dir, `begins-${delay}.mp4`);
    run('-itsoffset', delay, '-i', sound, ...picture, videoPath);
    const answer = await start({ videoPath, section: { from: 30, to: 152 } });
    const starts = answer.ok && answer.transcript.sentences.map((sentence) => Math.round(sentence.start));
    heard.push([asked.chunks.length, starts]);
  }
  expect(heard).toEqual([
    [3, [30, 90, 150]],
    [3, [30, 90, 150]],
    [6, [30, 61, 92]],
  ]);

  // A part that begins before the sound shares its first minute with the whole video.
  const late = { videoPath: join(dir, 'begins-2.mp4'), language: 'ko' } as const;
  const before = asked.chunks.length;
  await start({ ...late, section: { from: 0, to: 122 } });
  const between = asked.chunks.length;
  expect(await start(late)).toMatchObject({ ok: true });
  expect([between - before, asked.chunks.length - between]).toEqual([2, 1]);
});

test('what the tools make of a video is not heard again, and a part of it only at its edges', async () => {
  const { asked, transcriber, start } = await setUpForCopies();
  const hear = async (videoPath: string) => {
    const before = asked.chunks.length;
    expect(await start({ videoPath })).toMatchObject({ ok: true });
    return asked.chunks.length - before;
  };
  const copy = async (videoPath: string, name: string, second?: number) => {
    const copyPath = join(dir, name);
    const job = { input: videoPath, output: copyPath, durationSeconds: 182 };
    const { args } =
      second === undefined
        ? buildToolArgs({ ...job, tool: 'compress', options: { level: 'small' } })
        : buildToolArgs({ ...job, tool: 'trim', options: { start: second, end: second + 122 } });
    execFileSync('ffmpeg', ['-v', 'error', ...args]);
    await transcriber.noteCopy({ copyPath, source: { videoPath, ...(second !== undefined && { second }) } });
    return copyPath;
  };
  const source = join(dir, 'longest.wav');
  const part = await copy(source, 'part.mp4', 30);
  expect(await hear(part)).toBe(3);
  // The minute in the middle is known from the part.
  expect(await hear(source)).toBe(3);
  const small = await copy(source, 'small.mp4');
  expect(await hear(small)).toBe(0);
  expect(await hear(await copy(small, 'part-of-small.mp4', 30))).toBe(0);
});

test('no minute of a part is heard again once the times of all words are exact', async () => {
  const { asked, transcriber } = await setUp({
    engine: 'scribe',
    answer({ seconds }) {
      const words = Array.from({ length: seconds / 5 }, (_, at) => ({
        ...{ text: `${at}번째`, start: at * 5 + 1, end: at * 5 + 2 },
      }));
      const text = words.map((word) => word.text).join(' ');
      return { provider: 'scribe', segments: [{ text, start: 0, end: seconds }], words };
    },
  });
  const { start } = controllerOf(transcriber);
  const wordsOf = async (section?: { from: number; to: number }) => {
    const answer = await start({ videoPath: join(dir, 'longest.wav'), section });
    return answer.ok ? answer.transcript.words.map(({ text, start: at }) => [text, at] as const) : [];
  };
  const whole = await wordsOf();
  const paid = asked.chunks.length;
  const inPart = whole.filter(([, at]) => at > 33.3 && at < 155.3);
  expect(await wordsOf({ from: 33.3, to: 155.3 })).toEqual(inPart);
  expect(asked.chunks).toHaveLength(paid);
});

test('a part that has grown is heard again where it ended, maybe inside a word', async () => {
  let durationSeconds = 119.6;
  const { transcribe } = await setUp({ client: { probe: async () => ({ durationSeconds }) } });
  const part = { cutFrom: { videoPath: join(dir, 'longest.wav'), second: 0 } };
  expect(await transcribe('longest.wav', part)).toMatchObject({ chunks: 2 });
  durationSeconds = 182;
  expect(await transcribe('longest.wav', part)).toMatchObject({ chunks: 4, cachedChunks: 1 });
});

test('words of a sound that begins after its picture stand where they are heard', async () => {
  const { transcribe } = await setUp();
  const { transcript } = await transcribe('late.mkv');
  expect(transcript.words[0]!.start).toBeCloseTo(1.5, 1);
});

test("whoever signs in doesn't pay for the rest of what another user has had transcribed", async () => {
  let user = 'minsu';
  const { asked, ledger, transcribe } = await setUp({ user: () => user });
  const press = (onChunk = () => {}) =>
    ledger.duringPageRequest(
      () => transcribe('long.wav', { onChunk }),
      () => true,
    );
  const begun = press(() => {
    user = 'jiyoung';
  });
  await expect(begun).rejects.toMatchObject({ reason: 'signed-out' });
  expect(asked.chunks).toEqual([]);
  expect(await press()).toMatchObject({ chunks: 3, cachedChunks: 0 });
});

test('an answer is only good for the same question of the same user', async () => {
  let [user, token] = ['', ''];
  const fetchImpl: typeof fetch = (url, init) =>
    fetch(url, { ...init, headers: { ...init?.headers, authorization: 'Bearer dev' } });
  const { asked, transcribe } = await setUp({
    access: { getAccessToken: async () => token, fetchImpl },
    user: () => user,
  });
  const tokenOf = (sub: string) =>
    `a.${Buffer.from(JSON.stringify({ sub })).toString('base64url')}.${randomUUID()}`;
  const questions: [string, Partial<ServerRequest>][] = [
    ['', {}],
    ['one', {}],
    ['two', {}],
    ['two', { spoken: 'auto' }],
  ];
  for (const cachedChunks of [0, 1]) {
    for (const [who, question] of questions) {
      user = who;
      token = who ? tokenOf(who) : 'no claims';
      expect(await transcribe('short.wav', question)).toMatchObject({ chunks: 1, cachedChunks });
    }
    expect(asked.chunks).toHaveLength(questions.length);
  }
});

test.each<[name: string, refusals: Refusal[], outcome: string, requests: number]>([
  ['a busy server and a broken connection are tried again', [503, 'cut'], 'heard', 3],
  ['no answer at all', [429, 500, 'cut'], 'transcribe-failed network', 3],
  ['a server that stays busy', [503, 503, 503], 'transcribe-failed', 3],
  ['a refusal', [400], 'transcribe-failed', 1],
  ['the end of the sign-in', [401], 'signed-out', 1],
])('%s', async (_, refusals, outcome, requests) => {
  const { asked, transcribe } = await setUp({ refuse: () => refusals.shift() ?? null });
  const end = transcribe('short.wav').then(
    () => 'heard',
    ({ reason, code }) => [reason, code].join(' ').trim(),
  );
  expect(await end).toBe(outcome);
  expect(asked.chunks).toHaveLength(requests);
});

test('nothing is sent while the disk is full, and the error says so', async () => {
  const ordersDir = join(dir, randomUUID());
  // A file where the folder should be fails like a full disk.
  writeFileSync(ordersDir, '');
  const { asked, transcribe } = await setUp({ ordersDir });
  const error = await transcribe('short.wav').catch((thrown) => thrown);
  expect([errorFailCode(error), asked.chunks.length]).toEqual(['space', 0]);
});

test.each([
  ['another model', { model: 'new' }],
  ['segments that were never heard there', { segments: [{ text: '가', start: 5, end: 8 }] }],
])('%s ends the run, and is not kept', async (_, answer) => {
  const { asked, transcribe } = await setUp({ answer: () => answer });
  const fallback = vi.fn();
  for (const requests of [1, 2]) {
    await expect(transcribe('short.wav', { fallback })).rejects.toMatchObject({ reason: 'parse-failed' });
    expect(asked.chunks).toHaveLength(requests);
  }
  expect(fallback).not.toHaveBeenCalled();
});

test('this machine hears what the server does not, one chunk at a time, and that is kept too', async () => {
  const { asked, transcribe } = await setUp({ refuse: ({ tone }) => (tone <= 400 ? 503 : null) });
  let running = 0;
  const fallback = vi.fn(async (path: string) => {
    running += 1;
    expect(running).toBe(1);
    await pause(50);
    running -= 1;
    // Whisper's times may overlap, have no length or exceed the sound.
    const sentences = [
      { text: '하나', start: 0, end: 5 },
      { text: '둘', start: 4.9, end: 4.9 },
      { text: '셋', start: 9, end: 99 },
    ];
    return path.endsWith('chunk-0.ogg') ? sentences : [];
  });
  const result = await transcribe('long.wav', { fallback });
  expect(result).toMatchObject({ recoveredChunks: 2 });
  expect(result.transcript.sentences.slice(0, 4)).toMatchObject([
    { text: '하나', end: 5 },
    { text: '둘', start: 5, end: 5.01 },
    { text: '셋', end: 60 },
    { text: '600 헤르츠' },
  ]);
  expect(asked.chunks).toHaveLength(2 * 3 + 1);
  expect(await transcribe('long.wav')).toMatchObject({ cachedChunks: 3, recoveredChunks: 0 });
});

test('a server that is too busy gets no more than three at once, and nothing after its last word', async () => {
  const { asked, transcribe } = await setUp({
    async refuse(_, count) {
      const isFirstRound = count <= 4;
      await vi.waitFor(() => expect(asked.chunks.length).toBeGreaterThanOrEqual(isFirstRound ? 4 : 7));
      // Leaves time for one request too many, which would then be noticed.
      await pause(100);
      if (isFirstRound) return count === 1 ? 429 : 503;
      expect(asked.atOnce).toBeLessThanOrEqual(3);
      return 401;
    },
  });
  await expect(transcribe('longest.wav')).rejects.toMatchObject({ reason: 'signed-out' });
  expect(asked.chunks).toHaveLength(4 + 3);
});

test('a stop waits for no answer, and the next start gets what was under way', async () => {
  let answer = (_: null) => {};
  const late = new Promise<null>((done) => (answer = done));
  const { asked, events, transcribe } = await setUp({ refuse: ({ tone }) => (tone <= 400 ? null : late) });
  const hand = new AbortController();
  const run = transcribe('long.wav', { signal: hand.signal });
  await vi.waitFor(() => {
    expect(events.filter(({ kind }) => kind === 'done')).toHaveLength(2);
    expect(asked.chunks).toHaveLength(3);
  });
  hand.abort(new Error('enough'));
  await expect(run).rejects.toThrow('enough');

  answer(null);
  const next = await transcribe('long.wav', { prompt: '강릉, 바다, 안목' });
  expect(next).toMatchObject({ chunks: 3, cachedChunks: 2 });
  expect(asked.chunks).toHaveLength(3);
});

test('"scribe" is told the names of the title, times its own words, and gets no sound that is too large', async () => {
  const { asked, events, transcribe } = await setUp({
    engine: 'scribe',
    client: { audioBase64Max: 100_000, extendPrompt: (prompt) => `${prompt}, 부산` },
    answer: ({ seconds }) => ({
      provider: 'scribe',
      segments: [{ text: '하나 둘', start: 0, end: seconds }],
      words: [
        { text: '하나', start: 1, end: 2 },
        { text: '둘', start: 3, end: 4 },
      ],
    }),
  });
  const { transcript, chunks } = await transcribe('end.mkv', { title: '도쿄 야경 영상' });
  expect(transcript).toMatchObject({ provider: 'scribe', words: [{ start: 1, end: 2 }, { start: 3 }] });
  expect(transcript).not.toHaveProperty('timing');
  // Chunks past the end of the sound are never sent.
  expect([chunks, asked.chunks.length]).toEqual([3, 1]);
  expect(events).toContainEqual({ kind: 'done', index: 2, sentences: [] });
  const [{ prompt, audio }] = asked.chunks as [(typeof asked.chunks)[0]];
  expect(prompt).toBe('강릉, 바다, 도쿄, 야경, 부산');
  // The expected size belongs to a constant 24 kbit/s.
  expect(audio.length / 50).toBeCloseTo(3000, -3);
});

test.each([
  ['was missing and has come', [false, true]],
  ['had come and is missing', [true, false]],
])('a sound is heard only once when its level curve %s', async (_, curves) => {
  const silence = `volume=0:enable='between(t,57,57.6)'`;
  const paused = ['-i', join(dir, 'long.wav'), '-t', '70', '-af', silence, join(dir, 'paused.wav')];
  execFileSync('ffmpeg', ['-y', '-v', 'error', ...paused]);
  // This program fails to write the loudness curve while the file beside it is there, and otherwise runs ffmpeg.
  const program = join(dir, `${randomUUID()}-ffmpeg`);
  const script = 'case "$*" in *levels.pcm*) [ -e "$0.off" ] && exit 1;; esac; exec ffmpeg "$@"';
  writeFileSync(program, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const patience = vi.mocked(levelsTimeoutMs).mockReturnValue(60_000);
  const { asked, events, transcribe } = await setUp({ client: { ffmpegPath: program } });
  for (const hasCurve of curves) {
    if (hasCurve) rmSync(`${program}.off`, { force: true });
    else writeFileSync(`${program}.off`, '');
    await transcribe('paused.wav');
  }
  patience.mockRestore();
  warn.mockRestore();
  const plans = events.filter((event) => event.kind === 'plan');
  expect(plans.map(({ peaks }) => peaks !== null)).toEqual(curves);
  expect(plans[0]!.spans[0]![1] < 60, 'the curve decides where a chunk ends').toBe(curves[0]);
  expect(asked.chunks).toHaveLength(2);
});

test('what was heard is never heard again because the title or the dictionary has changed', async () => {
  let answer = (_: 401) => {};
  const refusal = new Promise<401>((done) => (answer = done));
  const { asked, events, transcribe } = await setUp({
    engine: 'scribe',
    refuse: ({ tone }, count) => (tone === 600 && count <= 3 ? refusal : null),
  });
  const run = transcribe('long.wav', { prompt: '', title: '도쿄 야경' });
  await vi.waitFor(() => expect(events.filter(({ kind }) => kind === 'done')).toHaveLength(2));
  answer(401);
  await expect(run).rejects.toMatchObject({ reason: 'signed-out' });

  const starts: [prompt: string, title: string, cachedChunks: number][] = [
    ['안목', '도쿄 야경', 2],
    ['안목', '강릉 바다', 3],
    ['안목, 안목해변', '강릉 바다', 3],
  ];
  for (const [prompt, title, cachedChunks] of starts)
    expect(await transcribe('long.wav', { prompt, title })).toMatchObject({ cachedChunks });
  expect(asked.chunks.slice(3).map(({ prompt }) => prompt.split(', ')[0])).toEqual(['안목']);
});

test('a level curve that takes too long costs only the quiet cuts', async () => {
  // This program hangs when it is asked for the loudness curve, and otherwise runs ffmpeg.
  const slow = join(dir, 'slow-ffmpeg');
  const script = 'case "$*" in *levels.pcm*) touch "$0.waits"; exec sleep 60;; *) exec ffmpeg "$@";; esac';
  writeFileSync(slow, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { events, transcribe } = await setUp({ client: { ffmpegPath: slow } });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const run = transcribe('end.mkv');
  await vi.waitFor(() => statSync(`${slow}.waits`));
  vi.advanceTimersByTime(levelsTimeoutMs(SECONDS['end.mkv']));
  vi.useRealTimers();
  expect(await run).toMatchObject({ chunks: 3, levelsTimeout: true });
  expect(events[0]).toMatchObject({ kind: 'plan', peaks: null });
  expect(warn.mock.calls).toEqual([['[transcribe] levels-unavailable', 'levels-timeout']]);
});

test('what the server would never take is not even asked for', async () => {
  const { asked, transcribe } = await setUp();
  await expect(transcribe('short.wav', { language: 'en' })).rejects.toMatchObject({ reason: 'unavailable' });
  expect(asked.capabilities).toBe(0);
  await expect(transcribe('unknown')).rejects.toMatchObject({ reason: 'invalid-duration' });
  const probe = async () => ({ durationSeconds: 10_800.5 });
  const tooLong = await setUp({ client: { probe } });
  await expect(tooLong.transcribe('short.wav')).rejects.toMatchObject({ reason: 'invalid-duration' });
});

test('capabilities are asked for once in ten seconds and user', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  let token: string | null = 'one';
  const answers = [
    Response.json({ model: 'm', version: '1', engine: 'other' }),
    new Response('', { status: 503 }),
  ];
  const fetchImpl = vi.fn(async () => answers.shift() ?? Response.json({ model: 'm', version: 2 }));
  const create = (baseUrl: string) =>
    createCapabilities(createOwnServer({ baseUrl, getAccessToken: async () => token, fetchImpl }))
      .capabilities;
  const capabilities = create('https://server.invalid');
  const known = { model: 'm', version: '1' };
  expect(await Promise.all([capabilities(), capabilities()])).toEqual([known, known]);
  vi.advanceTimersByTime(9000);
  expect(await capabilities()).toEqual(known);
  expect(fetchImpl).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(2000);
  for (const _ of [1, 2]) expect(await capabilities()).toBeNull();
  expect(fetchImpl).toHaveBeenCalledTimes(2);
  token = 'two';
  expect(await capabilities()).toBeNull();
  expect(fetchImpl).toHaveBeenCalledTimes(3);
  token = null;
  expect([await capabilities(), await create('')()]).toEqual([null, null]);
  expect(fetchImpl).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});
