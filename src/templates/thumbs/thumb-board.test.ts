import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { uprightSize } from '#media/pictures/upright.ts';
import { projectFile } from '#projects/project-id.ts';
import { editTail } from '#shared/thumb-rules.ts';
import type { ToolInput } from '../tools/requests.ts';
import { dropThumbResultsFor } from './drop-results.ts';
import type { ThumbAiState } from './requests.ts';
import { registerThumbBoard } from './thumb-board.ts';
import { createThumbPictures } from './thumb-pictures.ts';
import { editKeeps, type ThumbClient } from './thumb-runs.ts';

const HOUR_MS = 60 * 60_000;
const no = (reason: string, more?: object) => ({ ok: false, reason, ...more });

function setUp() {
  const dir = mkdtempSync(join(tmpdir(), 'thumbs-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const at = (name: string) => join(dir, name);
  const world = { now: 1e12, user: 'one' as string | null };
  const video = { path: at('talk.mp4'), durationSeconds: 10, width: 1080, height: 1920 } as ToolInput;
  const toolInputs = new Map([['token', video]]);
  const client = {
    upload: vi.fn(async () => ({ ok: true, url: 'ref' })),
    create: vi.fn(async ({ option }, { requestId }): Promise<object> => {
      const thumbs = (option === 'thumb' ? ['a', 'b', 'c'] : ['d']).map((url) => ({ url }));
      return { ok: true, status: 'done', jobId: requestId, thumbs };
    }),
    poll: () => new Promise(() => {}),
    fetchResult: vi.fn(async (path): Promise<object> => ({ ok: true, path })),
    cancel: vi.fn(),
    discard: vi.fn(),
    ack: vi.fn(),
  };
  const renderFrame = vi.fn(async (_payload: object) => {
    writeFileSync(at('frame.png'), 'frame');
    return { framePath: at('frame.png'), frameUrl: 'url' };
  });

  /** Starts the board as a new run of the application would. */
  function start() {
    // biome-ignore lint/suspicious/noExplicitAny: each channel has its own answer
    const handlers = new Map<string, (...args: any[]) => any>();
    const { dropInput } = registerThumbBoard({
      register: (channel, handler) => handlers.set(channel, handler),
      toolInputs,
      toolOutputs: new Set(),
      renderFrame,
      askSavePath: async ({ nameIn }) => at(await nameIn(dir)),
      log() {},
      now: () => world.now,
      ai: {
        client: () => client as unknown as ThumbClient,
        account: () => world.user,
        dir: at('temp'),
        recordPath: at('thumb-ai.json'),
        resultsDir: at('results'),
        pollMs: 1,
        grabFrame: (_video, _second, jpeg) => writeFile(jpeg, 'jpeg'),
        toPng: (fetched, png) => writeFile(png, fetched),
      },
    });
    const call = (name: string, payload?: object) =>
      handlers.get(`qx:shorts:tools:thumb${name}`)!({}, { token: 'token', second: 0, ...payload });
    const press = (mode: string, more?: object) => call('-ai', { mode, prompt: 'first', ...more });
    return { call, press, dropInput, state: (): Promise<ThumbAiState> => call('-ai-state') };
  }
  const sent = () => client.create.mock.calls.map(([body, { requestId }]) => ({ ...body, requestId }));
  return { at, world, video, toolInputs, client, renderFrame, start, sent };
}

test('the frame for the AI has the shape in which players show the video', async () => {
  const { at } = setUp();
  const ffmpeg = (args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args]);
  ffmpeg([...'-f lavfi -i testsrc=s=144x108:d=1 -vf setsar=4/3'.split(' '), at('wide-pixels.mp4')]);
  await createThumbPictures(async (args) => ffmpeg(args)).grabFrame(at('wide-pixels.mp4'), 0, at('f.jpg'));
  expect(uprightSize(readFileSync(at('f.jpg')))).toEqual({ width: 192, height: 108 });
});

test('a preview names no file of the page’s choice, and only the last one is saved, for ten minutes', async () => {
  const { at, world, video, renderFrame, start } = setUp();
  const { call } = start();
  for (const bad of [
    { second: 9.95 },
    { second: '1' },
    { payload: [] },
    { payload: { a: '가'.repeat(90_000) } },
  ])
    expect(await call('', { payload: {}, ...bad })).toEqual(no('invalid'));
  const candidate = {
    segments: [
      { id: 's', sourceStartSeconds: 1, sourceEndSeconds: 4, angle: { path: '/secret', offset: 1 } },
    ],
  };
  const payload = { videoPath: '/secret', aspect: '9:16', layers: [{}], backgroundImage: {}, candidate };
  const [first, beside] = await Promise.all([call('', { payload }), call('', { payload })]);
  expect(beside).toEqual(no('busy'));
  expect(renderFrame.mock.calls[0]![0]).toEqual({
    videoPath: video.path,
    aspect: '16:9',
    renderQuality: 'hd',
    candidate: { segments: [{ id: 's', sourceStartSeconds: 1, sourceEndSeconds: 4 }] },
  });
  const last = await call('', { payload });
  renderFrame.mockRejectedValueOnce(new Error());
  expect(await call('', { payload })).toEqual(no('failed'));
  expect(await call('-save', first)).toEqual(no('expired'));
  world.now += 600_000;
  await call('-save', last);
  expect(readFileSync(at('talk-thumbnail.png'), 'utf8')).toBe('frame');
  world.now += 1;
  expect(await call('-save', last)).toEqual(no('expired'));
});

test('a set that takes too long is held for its account, and comes in parts without a picture twice', async () => {
  const { world, client, start, sent } = setUp();
  client.create.mockResolvedValueOnce({ ok: true, status: 'queued', jobId: 'job' });
  const { press: firstPress } = start();
  const pressSet = () => firstPress('set', { lines: ['가'] });
  const answers = await Promise.all([pressSet(), pressSet()]);
  expect(answers).toMatchObject(Array(2).fill(no('unavailable', { held: true })));
  expect(client.cancel).toHaveBeenCalledWith('job');

  const { press, state, call } = start();
  world.user = 'other';
  expect((await state()).holds).toEqual([]);
  expect(await press('set', { resume: true })).toEqual(no('gone'));
  world.user = null;
  expect(await press('set')).toEqual(no('auth'));
  world.user = 'one';
  const [held] = (await state()).holds;
  expect(held).toMatchObject({ mode: 'set', lines: ['가'], second: 0 });

  client.fetchResult.mockResolvedValueOnce(no('failed'));
  expect(await press('set', { lines: ['가'] })).toMatchObject({ items: [{}, {}] });
  expect(client.ack).not.toHaveBeenCalled();
  const { items } = await press('set', { ...held, resume: true });
  expect(await state()).toMatchObject({ items: Array(3).fill({ lines: ['가'] }), holds: [] });
  expect(client.ack).toHaveBeenCalledOnce();
  expect(sent()).toEqual(Array(3).fill({ ...sent()[0], prompt: 'first', aspect: '9:16' }));

  world.user = 'other';
  expect((await state()).items).toEqual([]);
  expect(await call('-save', items[0])).toEqual(no('expired'));
});

test('only the same words get the answer that was lost; others are ordered, and the lost one waits', async () => {
  const { client, start, sent } = setUp();
  const { press, state } = start();
  client.create.mockResolvedValueOnce(no('unavailable', { unsent: true }));
  expect(await press('set')).toEqual(no('unavailable'));
  expect((await state()).holds).toEqual([]);

  client.create.mockResolvedValueOnce(no('unavailable'));
  await press('set');
  await press('set', { prompt: 'corrected' });
  await press('set', { second: 1 });
  expect(await state()).toMatchObject({ items: Array(6).fill({}), holds: [{ prompt: 'first', second: 0 }] });
  await press('set');
  const ids = sent().map(({ requestId }) => requestId);
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 1, 2, 3, 1]);
});

test('a video has its own pictures wherever it is, and another one at its place has none', async () => {
  const { at, video, client, start } = setUp();
  writeFileSync(video.path, 'video');
  const first = start();
  await first.press('one');
  client.create.mockResolvedValueOnce(no('unavailable'));
  await first.press('set');
  renameSync(video.path, at('renamed.mp4'));
  writeFileSync(video.path, 'another video');
  const { state } = start();
  expect(await state()).toMatchObject({ items: [], holds: [] });
  video.path = at('renamed.mp4');
  expect(await state()).toMatchObject({ items: [{}], holds: [{ mode: 'set' }] });
});

test('the folder holds 120 pictures, and the oldest of another video go first', async () => {
  const { at, video, start } = setUp();
  const { press, state } = start();
  await press('one');
  video.path = at('other.mp4');
  await press('set');
  video.path = at('talk.mp4');
  for (let set = 0; set < 39; set += 1) await press('set');
  expect((await state()).items).toHaveLength(118);
  video.path = at('other.mp4');
  expect((await state()).items).toHaveLength(2);
  expect(readdirSync(at('results'))).toHaveLength(120);
});

test('a missing picture comes with the next press, unless it can never be used', async () => {
  const { client, start, sent } = setUp();
  const { press, state } = start();
  client.fetchResult.mockResolvedValueOnce(no('space'));
  expect(await press('set')).toMatchObject({ items: [{}, {}] });
  expect(await press('set')).toMatchObject({ items: [{}, {}, {}] });
  client.fetchResult.mockResolvedValueOnce(no('unusable'));
  expect(await press('set')).toMatchObject({ items: [{}, {}], missed: 1 });
  client.fetchResult.mockResolvedValueOnce(no('unusable'));
  expect(await press('one')).toEqual(no('failed'));
  expect((await state()).holds).toEqual([]);
  expect(new Set(sent().map(({ requestId }) => requestId)).size).toBe(3);
});

test.each(['one', 'fix'])('after a lost answer, no refusal ends the request for %j', async (mode) => {
  const { client, start, sent } = setUp();
  const { press } = start();
  const from = (await press('set')).items[0].ticket;
  let resume = false;
  for (const reason of ['unavailable', 'notfound', 'auth', 'off', 'busy']) {
    client.create.mockResolvedValueOnce(no(reason));
    expect(await press(mode, { from, resume })).toEqual(no(reason, { held: true }));
    resume = true;
  }
  expect(await press(mode, { from, resume })).toMatchObject({ ok: true });
  const ids = sent().map(({ requestId }) => requestId);
  expect([ids.length, new Set(ids).size]).toEqual([7, 2]);
});

test('a hold is lost after a day, but no picture that has come', async () => {
  const { at, world, client, start } = setUp();
  const { press } = start();
  const from = (await press('set')).items[0].ticket;
  await press('fix', { from });
  client.create.mockResolvedValue(no('unavailable'));
  await press('one');
  await press('set');
  await press('fix', { from });
  world.now += 25 * HOUR_MS;
  const again = start();
  expect(await again.press('one')).toEqual(no('lost'));
  const items = ['set', 'set', 'set', 'fix'].map((mode) => ({ mode }));
  expect(await again.state()).toMatchObject({ items, holds: [], lost: 2 });
  expect(existsSync(at('temp'))).toBe(false);
});

test.each([
  [no('auth'), 1, false, false],
  [no('auth'), 2, true, true],
  [no('busy'), 1, false, false],
  [no('busy'), 2, false, true],
  [no('busy'), 2, true, true],
  [no('upstream'), 1, false, true],
  [no('unavailable', { unsent: true }), 1, false, false],
  [no('unavailable', { unsent: true }), 2, false, true],
  [no('upstream', { jobId: 'job' }), 2, true, false],
  [no('blocked', { refunded: true }), 2, true, false],
  [no('notfound'), 2, true, false],
  [no('full'), 1, false, false],
])('after %j of send %i (accepted: %s) the id is kept: %s', (answer, sends, accepted, isKept) =>
  expect(editKeeps({ ...answer, ok: false }, { sends, accepted })).toBe(isKept),
);

test('a fix keeps its id while its outcome is open, and its ordinal for one more try', async () => {
  const { client, start, sent } = setUp();
  const { press, state } = start();
  const from = (await press('set')).items[0].ticket;
  const refunded = no('upstream', { refunded: true });
  const lost = async (answer: object, resume?: true) => {
    client.create.mockResolvedValueOnce(answer);
    await press('fix', { from, resume });
  };
  await lost(no('unavailable'));
  // Another correction can't be ordered before this one has come.
  expect(await press('fix', { from, prompt: 'second' })).toEqual(no('busy'));
  await lost(no('busy'), true);
  await lost(refunded, true);
  await lost(refunded);
  client.fetchResult.mockResolvedValueOnce(no('failed'));
  expect(await press('fix', { from })).toEqual(no('failed', { held: true }));
  expect(await press('fix', { from, resume: true })).toMatchObject({ ok: true });
  const [{ requestId: set }, ...fixes] = sent();
  const ids = fixes.map(({ requestId }) => requestId);
  expect(fixes).toMatchObject([1, 1, 1, 1, 2, 2].map((fix) => ({ set, fix })));
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 0, 3, 4, 4]);
  // The client would refuse a third request, which would then stay open forever.
  expect(await press('fix', { from })).toEqual(no('retry'));
  expect((await state()).holds).toEqual([]);

  const other = (await press('set')).items[0].ticket;
  client.create.mockResolvedValueOnce(no('notfound'));
  await press('fix', { from: other });
  expect(await press('fix', { from: other })).toEqual(no('retry'));
});

test('a chat edit is only sent with its picture, harmless words and the guard', async () => {
  const { start, sent } = setUp();
  const { press } = start();
  const edit = (words: string) => ({ from: ticket, words, prompt: `head${editTail(words)}` });
  const [{ ticket }] = (await press('one')).items;
  for (const bad of [{ from: '' }, { prompt: 'head' }, edit('swap his face')])
    expect(await press('edit', { ...edit('밝게'), ...bad })).toEqual(no('invalid'));
  expect(await press('edit', { ...edit('밝게'), from: 'other' })).toEqual(no('expired'));
  expect(await press('edit', edit('밝게'))).toMatchObject({ ok: true });
  expect(sent()).toHaveLength(2);
});

test.each(['{', '{"version":2}', null])('pictures outlive a record that became %j', async (text) => {
  const { at, start } = setUp();
  await start().press('set');
  if (text) writeFileSync(at('thumb-ai.json'), text);
  else rmSync(at('thumb-ai.json'));
  await start().press('one');
  expect((await start().state()).items).toHaveLength(1);
  expect(readdirSync(at('results'))).toHaveLength(4);
  expect(readFileSync(at('thumb-ai.json.bak'), 'utf8')).toBe(text ?? '');
});

test('nothing is sent while the record can not be read', async () => {
  const { at, start, sent } = setUp();
  mkdirSync(at('thumb-ai.json'));
  expect(await start().press('set')).toEqual(no('failed'));
  expect(sent()).toEqual([]);
});

test('nothing is sent whose id can not be written, and the next press begins as if there had been none', async () => {
  const { at, start, sent } = setUp();
  const { press, state } = start();
  const from = (await press('set')).items[0].ticket;
  rmSync(at('thumb-ai.json'));
  mkdirSync(at('thumb-ai.json'));
  expect([await press('one'), await press('fix', { from })]).toEqual([no('failed'), no('failed')]);
  expect([sent().length, (await state()).holds]).toEqual([1, []]);
  rmSync(at('thumb-ai.json'), { recursive: true });
  expect([(await press('one')).ok, (await press('fix', { from })).ok]).toEqual([true, true]);
});

test('a video on a drive keeps its pictures when a project with a copy of it is removed', async () => {
  const { at, video, start } = setUp();
  writeFileSync(video.path, 'video');
  const { press, state, dropInput } = start();
  await press('set');
  rmSync(video.path);
  writeFileSync(at('copy.mp4'), 'video');
  await dropInput(at('copy.mp4'));
  writeFileSync(video.path, 'video');
  expect((await state()).items).toHaveLength(3);
});

test('a video’s pictures go with its last project', async () => {
  const { at, video, toolInputs, start } = setUp();
  const { press, dropInput } = start();
  await press('set');
  const project = { source: { path: video.path } };
  const file = projectFile(at('projects'), 'other');
  mkdirSync(dirname(file), { recursive: true });
  const leftBeside = async (text: string) => {
    writeFileSync(file, text);
    await dropThumbResultsFor(project, { projectsDir: at('projects'), dropInput });
    return JSON.parse(readFileSync(at('thumb-ai.json'), 'utf8')).slots.length;
  };
  // The video is on the board.
  expect(await leftBeside('{}')).toBe(3);
  toolInputs.clear();
  expect([await leftBeside('{'), await leftBeside(JSON.stringify(project))]).toEqual([3, 3]);
  expect(await leftBeside('{}')).toBe(0);
  expect(readdirSync(at('results'))).toEqual([]);
});
