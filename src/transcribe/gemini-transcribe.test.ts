import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { createLedger, withLedger } from '#server/orders/ledger.ts';
import { createOrderStore } from '#server/orders/order-store.ts';
import { createOwnServer, type OwnServerOptions } from '#server/own-server.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { DEV_TOKEN } from '../../test/fixtures/stand-in/accounts.ts';
import type { Refusal, SpeechSettings } from '../../test/fixtures/stand-in/speech.ts';
import { startStandIn } from '../../test/fixtures/stand-in/stand-in.ts';
import { createGeminiTranscriber, type GeminiTranscriberOptions } from './gemini-transcribe.ts';
import { createCapabilities } from './server/capabilities.ts';
import { levelsTimeoutMs } from './server/level-curve.ts';
import type { ChunkEvent, ServerRequest } from './types.ts';
import { stopAllChildren } from './whisper/child-run.ts';

let dir: string;
/** Each minute has its own tone: 200 Hz, 400 Hz and so on. */
const TONES = [200, 400, 600, 800];
const SECONDS = {
  'longest.wav': 182,
  'long.wav': 122,
  'short.wav': 2,
  'late.mkv': 4,
  'end.mkv': 130,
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
    engine: 'scribe',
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
    // Names that were misheard are heard right with these.
    ['two', { prompt: '강릉, 바다, 안목' }],
    ['two', { title: '도쿄 야경' }],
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
  const next = await transcribe('long.wav');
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
