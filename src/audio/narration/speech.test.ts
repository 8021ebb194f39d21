import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, utimesSync, writeFileSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createOwnServer } from '#server/own-server.ts';
import { createSpeech } from './narration-channels.ts';
import { retimeMp3, silentWav, type ToMp3, wavToMp3 } from './speech-sound.ts';
import { pruneSentences, removeStaleStyleTemps } from './tts-cache.ts';
import { createTtsClient } from './tts-client.ts';

const MP3 = { audioBase64: Buffer.from('ID3 sound').toString('base64'), seconds: 2 };
const WAV = { audioBase64: silentWav(0.5).toString('base64'), audioFormat: 'wav', seconds: 0.5 };
const PLAIN = { text: 'abc', voice: 'w1', speed: 1 };
const STYLED = { ...PLAIN, style: 'calm' };
const nameOf = (told: string) => `${createHash('sha1').update(told).digest('hex')}.mp3`;

async function setUp(body: object = MP3) {
  const dir = await mkdtemp(join(tmpdir(), 'speech-'));
  onTestFinished(() => rm(dir, { recursive: true }));
  const fetchImpl = vi.fn<typeof fetch>(async (url) =>
    /sample/.test(`${url}`) ? new Response('ID3 sample') : Response.json(body),
  );
  const server = createOwnServer({ baseUrl: 'https://own.test', getAccessToken: async () => 't', fetchImpl });
  const encoder = { ffmpegPath: () => 'ffmpeg', dir };
  const toMp3 = vi.fn<ToMp3>(wavToMp3(encoder));
  const counted: number[] = [];
  const client = createTtsClient({
    server,
    dir,
    toMp3,
    retime: retimeMp3(encoder),
    patience: { firstMs: 1, longestMs: 1, attempts: 1e5 },
  });
  const speech = createSpeech(client, (seconds) => counted.push(seconds));
  return { dir, client, speech, toMp3, counted, calls: fetchImpl.mock.calls };
}

test('a sentence is paid for once, also where the manifest cannot be written', async () => {
  const { dir, speech, counted, calls } = await setUp();
  const path = join(dir, nameOf('w1|1|abc'));
  const asked = { ...PLAIN, lang: 'ko', style: 'plain', styleText: ' ' };
  expect(await speech.speak(asked)).toEqual({ ok: true, path, cached: false, ...MP3 });
  expect(await speech.speak(PLAIN)).toEqual({ ok: true, path, cached: true, ...MP3 });
  expect([counted, calls.map(([, init]) => init?.body)]).toEqual([[2], [JSON.stringify(PLAIN)]]);

  await rm(join(dir, 'manifest.json'));
  await mkdir(join(dir, 'manifest.json'));
  expect(await speech.speak({ ...PLAIN, text: 'other' })).toMatchObject({ ok: true, seconds: 2 });
});

test.each([
  [MP3, PLAIN],
  [WAV, STYLED],
])(
  'two presses at once share a sound, and one that finds no room on the disk waits for some',
  async (body, request) => {
    const { dir, client, speech, counted, calls } = await setUp(body);
    const { seconds } = body;
    await Promise.all([speech.speak(request), speech.speak(request)]);
    expect([calls.length, counted]).toEqual([1, [seconds]]);

    await rm(dir, { recursive: true });
    await writeFile(dir, '');
    const other = { ...request, text: 'other' };
    expect([await speech.speak(other), client.hasUnkept()]).toMatchObject([{ ok: false }, true]);
    await rm(dir);
    await vi.waitUntil(() => !client.hasUnkept());
    expect(await readdir(dir)).toHaveLength(1);
    expect([await speech.speak(other), calls.length]).toMatchObject([{ ok: true, seconds }, 2]);
  },
);

test('another speed is made from the sound that is there or on its way, and never from one that was made so', async () => {
  const { dir, speech, counted, calls } = await setUp({
    ...WAV,
    audioBase64: silentWav(3).toString('base64'),
    charged: 3,
  });
  const speeds = [1.1, 1, 0.9];
  const answers = await Promise.all(speeds.map((speed) => speech.speak({ ...STYLED, speed })));
  expect([calls.length, counted]).toEqual([1, [3]]);
  const spoken = nameOf('["w1",1.1,"calm","","abc"]').replace('.mp3', '');
  const names = [`${spoken}.mp3`, `${spoken}-1.mp3`, `${spoken}-0.9.mp3`];
  expect(answers).toMatchObject(names.map((name) => ({ path: join(dir, name) })));
  expect((await readdir(dir)).sort()).toEqual([...names, 'manifest.json'].sort());
  const probing = ['-v', 'error', '-of', 'csv=p=0', '-show_entries', 'format=duration'];
  for (const [at, speed] of speeds.entries()) {
    const seconds = Number(execFileSync('ffprobe', [...probing, join(dir, names[at]!)]));
    expect(seconds).toBeCloseTo((3 * 1.1) / speed, 1);
  }
});

test('a disk that is full before a sentence is ordered is named', async () => {
  const server = { isConfigured: true, call: async () => ({ kind: 'no-space' }) as const };
  const client = createTtsClient({
    server,
    dir: 'unused',
    toMp3: async () => null,
    retime: async () => null,
  });
  expect(await client.speak(PLAIN)).toEqual({ ok: false, reason: 'space' });
});

test('a bad request is not sent, and a bad answer leaves no file', async () => {
  const { speech, calls } = await setUp();
  const bad = [{ speed: 1.05 }, { voice: 'w3' }, { text: '' }, { text: 'a'.repeat(501) }, { style: 'loud' }];
  for (const field of [...bad, { styleText: 'a'.repeat(61) }])
    expect(await speech.speak({ ...PLAIN, ...field })).toEqual({ ok: false });
  expect(calls).toEqual([]);

  for (const body of [{}, WAV, { ...MP3, seconds: null }, { ...MP3, audioBase64: btoa('<html>') }]) {
    const { dir, speech } = await setUp(body);
    expect([await speech.speak(PLAIN), await readdir(dir)]).toEqual([{ ok: false }, []]);
  }
});

test.each([
  [STYLED, { styleFallback: true }, 'w1|1|abc'],
  [{ ...STYLED, voice: 'p-sori' }, { premiumFallback: true, fallbackVoice: 'm1' }, 'm1|1|abc'],
  [{ ...PLAIN, voice: 'p-sori' }, { premiumFallback: true, fallbackVoice: 'w2' }, 'p-sori|1|abc'],
  [STYLED, {}, '["w1",1,"calm","","abc"]'],
])('a sound is kept as what it is, not as what was asked: %j %j', async (asked, told, key) => {
  const { dir, speech } = await setUp({ ...MP3, ...told });
  expect(await speech.speak(asked)).toMatchObject({ path: join(dir, nameOf(key)) });
});

test('a style that could not be converted is not asked for again', async () => {
  const { dir, speech, toMp3, calls } = await setUp(WAV);
  toMp3.mockResolvedValueOnce(Buffer.from('ID3')).mockResolvedValueOnce(null).mockResolvedValueOnce(null);
  expect(await speech.speak(STYLED)).toEqual({ ok: false });
  const answer = await speech.speak(STYLED);
  expect([answer, calls.length]).toMatchObject([{ ok: true, seconds: 0.5 }, 1]);
  expect((await readdir(dir)).sort()).toEqual([answer.ok && basename(answer.path), 'manifest.json']);

  const unable = await setUp();
  unable.toMp3.mockResolvedValue(null);
  expect(await unable.speech.speak(STYLED)).toMatchObject({ styleFallback: true });
  expect(unable.calls[0]![1]?.body).toBe(JSON.stringify(PLAIN));
});

test('a start clears what a kill has left and the oldest sounds, but none of a project or of an earlier voice, and no paid voice for free ones', async () => {
  const { dir, speech } = await setUp();
  const put = async (name: string, days: number) => {
    await writeFile(join(dir, name), 'ID3');
    const at = Date.now() / 1000 - days * 86_400;
    await utimes(join(dir, name), at, at);
  };
  await put(nameOf('w1|1|abc'), 900);
  for (let age = 1; age <= 201; age += 1) await put(`${age}.mp3`, age);
  await put('ai-speak.mp3', 900);
  const inputs = ['1.mp3', '201.mp3'].map((name, at) => ({ path: join(dir, name), at }));
  await writeFile(join(dir, `stitch-${'0'.repeat(16)}.json`), JSON.stringify({ inputs, totalSeconds: 3 }));
  await speech.speak(PLAIN);
  await speech.speak({ ...PLAIN, text: 'new' });

  const stale = ['.style-0123456789ab.wav', `${'a'.repeat(40)}.wav`, 'a.mp3.1.0123456789ab.tmp'];
  for (const name of stale) await put(name, 8);
  await put(`${'b'.repeat(40)}.wav`, 6);
  await removeStaleStyleTemps(dir);
  await pruneSentences(dir, async () => null);
  expect(await readdir(dir)).toHaveLength(207);
  await pruneSentences(dir, async () => new Set([join(dir, '200.mp3')]));
  const left = await readdir(dir);
  expect(left).toHaveLength(206);
  expect(left.filter((name) => [...stale, '199.mp3', 'ai-speak.mp3'].includes(name))).toEqual([
    'ai-speak.mp3',
  ]);
});

test('the recipe of a track that a project uses stays, however many were made since', async () => {
  const { dir } = await setUp();
  const stems = Array.from({ length: 1002 }, (_, at) => join(dir, `stitch-${`${at}`.padStart(16, '0')}`));
  for (const [at, stem] of stems.entries()) {
    writeFileSync(`${stem}.json`, '{}');
    utimesSync(`${stem}.json`, at, at);
  }
  await pruneSentences(dir, async () => new Set([`${stems[0]}.m4a`]));
  expect(stems.filter((stem) => !existsSync(`${stem}.json`))).toEqual([stems[1]]);
});

test('only sound voices are listed, and only listed ones have a sample', async () => {
  const voice = { key: 'v-0123456789', label: '하늘', tier: 'hd', gender: 'female' };
  const premium = { key: 'p-sori', label: '소리', gender: 'female', feel: 'calm' };
  const { speech, calls } = await setUp({
    sample: 3,
    premiumSample: 2,
    voices: [voice, { ...voice, label: 'a'.repeat(41) }, { ...voice, key: '../x' }, null],
    premium: [premium, { ...premium, feel: 'loud' }],
  });
  expect(await speech.sample('w1')).toEqual({ ok: false });
  expect(await speech.voices('en')).toEqual({ sample: false, voices: [] });
  expect(await speech.voices('xx')).toEqual({ sample: true, voices: [voice], premium: [premium] });
  const asked = [[voice.key], [voice.key], ['p-sori'], ['p-other'], [voice.key, 'en'], ['w1', 'en']];
  const heard = [];
  for (const [key, lang] of asked) heard.push((await speech.sample(key, lang)).ok);
  expect(heard).toEqual([true, true, true, false, false, false]);
  expect(calls.slice(2).map(([url]) => url)).toEqual([
    'https://own.test/api/tts-voices?sample=v-0123456789&v=3',
    'https://own.test/shared/voice-samples/premium/v2/p-sori.mp3',
  ]);
});
