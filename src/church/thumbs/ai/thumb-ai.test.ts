/*
 * Runs createThumbAi with replaced services, so neither yt-dlp nor ffmpeg is started, and checks
 * frameTimes and captionText directly. The replaced programs write their result to the path found
 * in their arguments, because the code under test reads files from its temporary folder and not
 * from the return value. Each test overrides just the services it needs through aiWith. The folder
 * list from leftovers shows whether the temporary folders were removed again.
 */
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { normalizeYouTubeVideoUrl } from '#projects/youtube-link.ts';
import { portrait } from '../testing/stand-ins.ts';
import { good, thumbFolder } from '../testing/thumb-folder.ts';
import { captionText, frameTimes } from './material.ts';
import { createThumbAi, type ThumbAiServices } from './thumb-ai.ts';

const url = 'https://youtu.be/sermon';
const printed = (stdout = '') => ({ stdout, stderr: '' });
const png = await portrait();

function aiWith(own: Partial<ThumbAiServices>) {
  const root = thumbFolder().inData();
  const thumbAi = vi.fn(async () => ({ ok: true, status: 200, body: {} }) as const);
  // The number in the link grows with each run, so a test can tell a stored link from a newly
  // requested one. The note before it must be skipped when the link is picked out.
  let lookups = 0;
  const services: ThumbAiServices = {
    normalizeUrl: normalizeYouTubeVideoUrl,
    peekMetadata: () => null,
    readMetadata: () => Promise.reject(new Error('offline')),
    runYtDlp: async () => printed(`a note\n https://media.test/${++lookups}\n`),
    runFfmpeg: async () => printed(),
    makeTempDir: async () => mkdtempSync(join(root, 'work-')),
    // The service receives the path of a file inside the temporary folder, so the folder to remove
    // is its parent.
    removeTempFor: (path) => rm(dirname(path), { recursive: true }),
    ...own,
  };
  return { ai: createThumbAi(services, { thumbAi }), thumbAi, leftovers: () => readdirSync(root) };
}

test("a link gives the sermon's span, and the words of that span from the uploaded captions", async () => {
  const chapters = [
    { title: '말씀', start_time: 1980 },
    { title: '축도', start_time: 4800 },
  ];
  const lines = {
    100: '환영합니다',
    2000: ' 오늘\n말씀은 ',
    2010: '[박수]',
    2020: '로마서입니다',
    4820: '축도',
  };
  const events = Object.entries(lines).map(([at, utf8]) => ({
    tStartMs: Number(at) * 1000,
    segs: [{ utf8 }],
  }));
  // kok must not pass as Korean, and the automatic track must lose to the uploaded ones.
  const tracks = { subtitles: { 'ko-KR': [], kok: [], ko: [] }, automatic_captions: { ko: [] } };
  const { ai, leftovers } = aiWith({
    peekMetadata: () => ({
      duration: 5400,
      uploader: '교회',
      upload_date: '20260301',
      thumbnail: 'file:///x',
      chapters,
      ...tracks,
    }),
    async runYtDlp(args) {
      expect(args.join(' ')).toContain('--write-subs --sub-langs ko,ko-KR ');
      // The output template is the last argument but one. This first file holds no events, so the
      // expected words can only come from the ko file.
      writeFileSync(args.at(-2)!.replace('%(ext)s', 'ko-KR.json3'), '{}');
      writeFileSync(args.at(-2)!.replace('%(ext)s', 'ko.json3'), JSON.stringify({ events }));
      return printed();
    },
  });
  // The span starts 15 seconds before the first chapter and ends 20 seconds after the second one
  // starts. The line at 4820 falls on the excluded end, the one at 100 is too early, and the
  // bracketed one is a note about a sound.
  expect(await ai.source({ url })).toMatchObject({
    meta: { channel: '교회', uploadDate: '2026-03-01', thumbnail: '', title: '' },
    range: { start: 1965, end: 4820 },
    captions: '오늘 말씀은 로마서입니다',
  });
  expect(leftovers()).toEqual([]);
  expect(await aiWith({}).ai.source({ url })).toMatchObject({ reason: 'network' });
  // Text that looks like an option is refused before any program gets it.
  expect(await ai.source({ url: '--exec=x' })).toMatchObject({ reason: 'invalid' });
});

test('the sound tells its true length, falls back to AAC, and is refused when it is too large', async () => {
  let bytes = 3;
  const { ai, leftovers } = aiWith({
    async runYtDlp(args) {
      writeFileSync(args.at(-2)!.replace('%(ext)s', 'webm'), '');
      return printed();
    },
    async runFfmpeg(args) {
      // The question about encoders writes no file, and its output doesn't mention libopus, so AAC
      // is chosen. Three zero bytes are AAAA in base64.
      if (!args.includes('-encoders')) writeFileSync(args.at(-1)!, Buffer.alloc(bytes));
      return printed('out_time_us=1000000\nout_time_us=200126000\n');
    },
  });
  expect(await ai.audio({ url, start: 30 })).toEqual({
    ok: true,
    mime: 'audio/mp4',
    base64: 'AAAA',
    seconds: 200.13,
  });
  expect(await ai.audio({ url, start: '30' })).toMatchObject({ reason: 'invalid' });
  // One byte more than 2.5 * 1024 * 1024 = 2,621,440.
  bytes = 2_621_441;
  expect([await ai.audio({ url, start: 0 }), leftovers()]).toEqual([{ ok: false, reason: 'too-long' }, []]);
});

test('stills share one direct link, and get a new one when it has expired', async () => {
  let liveLink = 'https://media.test/1';
  const { ai } = aiWith({
    async runFfmpeg(args) {
      // Any link but the live one fails, and so does the still at 107.5 with every link.
      if (!args.includes(liveLink) || args.includes('107.500')) throw new Error('403');
      writeFileSync(args.at(-1)!, args.includes('png') ? png : Buffer.of(0xff, 0xd8, 0xff));
      return printed();
    },
  });
  // The count of 3 is raised to 8. Forty seconds are too short for skipped ends, so the step is 5
  // and the times run from 102.5 to 137.5, without the failed 107.5.
  const request = { url, start: 100, end: 140, count: 3 };
  const done: number[] = [];
  const { frames } = await good(ai.frames(request, (progress) => done.push(progress.done)));
  expect(frames.map(({ t }) => t)).toEqual([102.5, 112.5, 117.5, 122.5, 127.5, 132.5, 137.5]);
  // A failed still counts as done too, so the progress reaches 8 although 7 pictures come back.
  expect(done).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8]);
  await good(ai.frame({ url, t: 1 }));
  // The stored first link now fails, so frame must drop it and request the second within the same
  // call.
  liveLink = 'https://media.test/2';
  await good(ai.frame({ url, t: 1 }));
  liveLink = 'https://media.test/3';
  // frames doesn't try again by itself. It drops the expired link, and the next call gets the
  // third.
  expect(await ai.frames(request, () => {})).toMatchObject({ reason: 'failed' });
  await good(ai.frames(request, () => {}));
});

test('only a known step of a bearable size reaches the server', async () => {
  const { ai, thumbAi } = aiWith({});
  const body = { kind: 'church-thumb', step: 'bg' };
  // The long title has fewer letters than the limit has bytes, but each takes 3 bytes in UTF-8,
  // which makes 4,200,000 against 4,194,304. A bigint can't be written as JSON.
  for (const wrong of [
    { kind: 'video' },
    { step: 'draw' },
    { title: '가'.repeat(1_400_000) },
    { count: 1n },
  ]) {
    expect(await ai.call({ body: { ...body, ...wrong } })).toEqual({ ok: false, reason: 'invalid' });
  }
  await good(ai.call({ body }));
  expect(thumbAi.mock.calls).toEqual([[body]]);
});

test('stills keep off the ends of a sermon, and captions are never cut inside a letter', () => {
  const times = frameTimes({ start: 0, end: 3600 }, 8);
  expect([times[0], times[7], frameTimes({ start: 0, end: 3600 }, 100).length]).toEqual([
    251.25, 3348.75, 48,
  ]);
  // The emoji takes two UTF-16 units, so the limit of 40,000 would keep half of it.
  expect(captionText([{ startSeconds: 0, text: `${'가'.repeat(39_999)}🙏` }], null)).toHaveLength(39_999);
});
