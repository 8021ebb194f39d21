import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { runProcess } from '#kit/process/run-process.ts';
import type { LyricSyncAnswer, LyricSyncInput } from '../../hub/server/lyric-sync.ts';
import { focusChunksOf, syncKbps } from './sync-args.ts';
import { createWorshipSyncHandler, GEMINI_UPLOAD_PREFIX, type WorshipSyncServices } from './worship-sync.ts';

const dir = mkdtempSync(join(tmpdir(), 'worship-sync-test-'));
afterAll(() => rmSync(dir, { recursive: true }));
const song = { path: '/store/song.mp4', seconds: 60 };
const word = { text: '은혜', start: 1, end: 2 };
const moment = { start: 0, end: 5, who: 'solo', shot: 'person' };

function rig(told: object, own: Partial<WorshipSyncServices> = {}, link = `${GEMINI_UPLOAD_PREFIX}v1/files`) {
  const intakeTempDir = mkdtempSync(join(dir, 'temp-'));
  const lyricSync = vi.fn(
    async ({ chunks }: LyricSyncInput): Promise<LyricSyncAnswer> =>
      chunks
        ? { ok: true, uploads: chunks.map((_, at) => ({ url: `${link}?${at}` })) }
        : { ok: true, ...told },
  );
  const runFfmpeg = vi.fn(async (args: readonly string[]) => {
    writeFileSync(args.at(-1)!, Buffer.alloc(200));
    return { stdout: '', stderr: '' };
  });
  const fetchImpl = vi.fn(async (url: string, _init: RequestInit) =>
    Response.json({ file: { name: `files/part-${url.at(-1)}` } }),
  );
  const sourceAllowed = async (_id: unknown, path: unknown) => path !== '/etc/passwd';
  const sync = createWorshipSyncHandler({
    intakeTempDir,
    lyricSync,
    runFfmpeg,
    fetchImpl,
    sourceAllowed,
    ...own,
  });
  return { sync, lyricSync, runFfmpeg, fetchImpl, left: () => readdirSync(intakeTempDir) };
}

test.each([
  { seconds: 1205.5 },
  { seconds: 0 },
  { path: '/etc/passwd' },
  { lines: ['가'.repeat(81)] },
  { mode: 'fit', lines: Array(201).fill('가') },
])('a request with %j starts nothing', async (fields) => {
  const { sync, runFfmpeg } = rig({});
  expect(await sync({ ...song, ...fields })).toEqual({ ok: false, reason: 'invalid' });
  expect(runFfmpeg).not.toHaveBeenCalled();
});

const FAILED = { ok: false, reason: 'failed' };
const fit = {
  ok: true,
  words: [word, word],
  starts: null,
  split: null,
  title: null,
  focus: null,
  focusAsked: false,
};
test.each<[string, object, object, object]>([
  [
    'a line each',
    { lines: [' 은  혜', ''], seconds: '300' },
    { lines: [word] },
    { ok: true, lines: [{ start: 1, end: 2, sure: false }] },
  ],
  ['a line too few', { lines: ['가', '나'] }, { lines: [word] }, FAILED],
  ['heard lines', {}, { lines: [{ ...word, sure: true }] }, { ok: true, lines: [{ ...word, sure: true }] }],
  ['a heard line without text', {}, { lines: [word, { start: 3, end: 4 }] }, FAILED],
  [
    'a word heard as written',
    { mode: 'transcribe' },
    { words: [{ ...word, heard: '은혜', unsure: 1 }] },
    { ok: true, words: [word] },
  ],
  ['a word that ends before it begins', { mode: 'transcribe' }, { words: [{ ...word, end: 0 }] }, FAILED],
  [
    'starts from 1, a title of two lines',
    { mode: 'fit' },
    { words: fit.words, starts: [1], title: '가\n나' },
    fit,
  ],
  [
    'starts that stand still, a long title',
    { mode: 'fit' },
    { words: fit.words, starts: [0, 0], title: '가'.repeat(41) },
    fit,
  ],
  ['bad words beside a good focus', { mode: 'fit' }, { words: [], focus: { moments: [moment] } }, FAILED],
  [
    'no words and no good moment',
    { mode: 'fit' },
    { focus: { moments: [{ ...moment, who: 'choir' }] } },
    FAILED,
  ],
  [
    'a focus alone',
    { mode: 'fit' },
    {
      focus: {
        moments: [{ ...moment, box: [0, 0, 1001, 5], confidence: 3 }],
        cast: [{ role: 'lead', box: [5, 5, 1, 9] }],
        bpm: 300,
      },
    },
    {
      ...fit,
      words: null,
      focus: { genre: '', moments: [{ ...moment, part: '', box: null, confidence: 1 }], cast: [], bpm: null },
    },
  ],
])('the answer: %s', async (_name, request, told, expected) => {
  const { sync, left } = rig(told);
  expect(await sync({ ...song, ...request })).toEqual(expected);
  expect(left()).toEqual([]);
});

test('one request runs at a time, and hints go only where no lyrics do', async () => {
  const { sync, lyricSync } = rig({ words: [word] });
  const asked = { ...song, lines: ['은혜'], hints: ['하나', '가'.repeat(51), ' 둘 ', '셋', '넷'] };
  const [, second] = await Promise.all([sync({ ...asked, mode: 'transcribe' }), sync(song)]);
  expect(second).toEqual({ ok: false, reason: 'busy' });
  await sync({ ...asked, mode: 'fit' });
  expect(lyricSync.mock.calls.map(([{ lines, hints }]) => [lines, hints])).toEqual([
    [[], ['하나', '둘', '셋']],
    [['은혜'], []],
  ]);
});

test('a long song fits the server, and its picture goes in parts to the file service and nowhere else', async () => {
  expect([966, 1000, 1205].map(syncKbps)).toEqual([24, 23, 19]);
  expect([5, 309, 610, 1205].map((seconds) => focusChunksOf(seconds).at(-1)!.start)).toEqual([
    0, 0, 600, 900,
  ]);
  const asked = { ...song, seconds: 1205, mode: 'fit', focus: true };
  const good = rig({ words: [word] });
  await good.sync(asked);
  const [slots, last] = good.lyricSync.mock.calls.map(([input]) => input);
  expect(last).toMatchObject({
    requestId: slots!.requestId,
    focus: { files: [0, 1, 2, 3].map((at) => `files/part-${at}`) },
  });
  expect(good.fetchImpl.mock.calls[0]![1].redirect).toBe('error');

  const foreign = rig({ words: [word] }, {}, GEMINI_UPLOAD_PREFIX.replace('.com/', '.com.example/'));
  const dead = rig({ words: [word] }, { fetchImpl: () => Promise.reject(new Error('fetch failed')) });
  for (const { sync, lyricSync } of [foreign, dead]) {
    expect(await sync(asked)).toMatchObject({ ok: true, focusAsked: true });
    expect(lyricSync.mock.lastCall![0].focus).toBeUndefined();
  }
  expect(foreign.fetchImpl).not.toHaveBeenCalled();
});

test('ffmpeg makes the sound and a small copy of a real video, and a broken one fails', async () => {
  const path = join(dir, 'song.mp4');
  const inputs = '-f lavfi -i color=s=1440x810:r=2:d=2 -itsoffset 1 -f lavfi -i sine=d=1';
  execFileSync('ffmpeg', ['-v', 'error', ...inputs.split(' '), '-preset', 'ultrafast', path]);
  const { sync, lyricSync, fetchImpl } = rig(
    { words: [word] },
    { runFfmpeg: (args, options) => runProcess('ffmpeg', args, options) },
  );
  await sync({ path, seconds: 2, mode: 'fit', focus: true });
  const { audio } = lyricSync.mock.lastCall![0];
  await sync({ path, seconds: 2 });
  // Another sound would be another order.
  expect(lyricSync.mock.lastCall![0].audio === audio).toBe(true);
  const sound = Buffer.from(audio, 'base64');
  const heard = execFileSync('ffmpeg', '-v error -i - -ar 1000 -f u8 -'.split(' '), { input: sound });
  // The sound begins a second after the picture, and the lyrics must too.
  expect(heard.length / 1000).toBeCloseTo(2, 1);
  const probe = ['-v', 'error', '-show_entries', 'stream=codec_name,width', '-of', 'csv=p=0', '-'];
  const input = fetchImpl.mock.lastCall![1].body as Buffer;
  expect(execFileSync('ffprobe', probe, { input, encoding: 'utf8' }).split(/\s+/)).toEqual([
    'h264,1280',
    'aac',
    '',
  ]);
  expect(await sync({ path: join(dir, 'gone.mp4'), seconds: 2 })).toEqual(FAILED);
});
