import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { clientAgainstStandIn, testFolder } from '../../../test/fixtures/ai-client.ts';
import type { Asked, Reply } from '../../../test/fixtures/stand-in/family.ts';
import { PATIENCE_MS } from '../../../test/soon.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import type { MadeSong } from './requests.ts';
import { createSongHandlers } from './songs.ts';

const RUNNING = { ok: true, jobId: 'job', status: 'running' };
const DONE = { ...RUNNING, status: 'done', songs: [{ url: 'one', seconds: 120 }, { url: 'two' }] };

type Songs = ReturnType<typeof createSongHandlers>;
const heardOf = async (songs: Songs) => ((await songs.heard()) as { songs: MadeSong[] }).songs;

function setUp() {
  const dir = mkdtempSync(join(tmpdir(), 'songs-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const client = {
    create: vi.fn(async (): Promise<object> => DONE),
    async fetchResult(url: string) {
      if (url === 'broken') return { ok: false, reason: 'failed' };
      if (url === 'useless') return { ok: false, reason: 'unusable' };
      writeFileSync(join(dir, url), url);
      return { ok: true, path: join(dir, url) };
    },
    ack: vi.fn(),
    discard: async (path: string) => rmSync(path),
  };
  const [end, noteFetched] = [vi.fn(), vi.fn(async () => {})];
  const made = { put: vi.fn(async () => true) };
  const music = testFolder();
  const addLibraryFiles = vi.fn(async ([path = '']: string[]) => {
    const [file, added] = [basename(path), join(music, basename(path))];
    copyFileSync(path, added);
    return { added: [{ kind: 'music', file, path: added }] };
  });
  const reveal = vi.fn();
  const parts = (() => ({
    client,
    ledger: { openOfAll: async () => [], end, noteFetched },
    made,
    addLibraryFiles,
  })) as unknown as ChurchDeps['aiParts'];
  const patience = { firstMs: 1, longestMs: 1, attempts: 50 };
  const session = { user: 'one' };
  const kept = join(dir, 'kept');
  const start = () => createSongHandlers({ parts, reveal, patience, dir: kept, account: () => session.user });
  const songs = start();
  /** Presses like a page that shows every song there is. */
  const make = async (song = {}, option = 'song-2m') => {
    const heard = (await heardOf(songs)).map(({ takeId }) => takeId);
    return (await songs.make({ option, song, heard })) as MadeSong;
  };
  const files = () =>
    readdirSync(dir, { recursive: true, withFileTypes: true })
      .flatMap((entry) => (entry.isFile() ? entry.name : []))
      .sort();
  return {
    ...{ songs, make, client, end, noteFetched, made, music, addLibraryFiles, reveal, session, start },
    ...{ kept, files },
  };
}

test('waits for a song for as long as the server makes it, and keeps the one before until then', async () => {
  const { make, client, files } = setUp();
  for (let asks = 0; asks < 20; asks += 1) client.create.mockResolvedValueOnce(RUNNING);
  expect((await make()).versions).toMatchObject([{ audioBase64: btoa('one'), seconds: 120 }, { index: 1 }]);

  client.create.mockResolvedValueOnce({ ...DONE, songs: [{ url: 'new' }, { url: 'broken' }] });
  expect(await make()).toEqual({ ok: false, reason: 'late' });
  expect(files()).toEqual(['1.mp3', '2.mp3', 'take.json']);
  client.create.mockResolvedValueOnce({ ...DONE, songs: [{ url: 'new' }] });
  expect((await make()).versions).toMatchObject([{ audioBase64: btoa('new') }]);
  expect(files()).toEqual(['1.mp3', 'take.json']);
});

test('a song that another one replaces goes into the library, except for what the user has deleted from it', async () => {
  const { songs, make, client, music, addLibraryFiles, files } = setUp();
  const makeNext = (jobId: string) => {
    client.create.mockResolvedValueOnce({ ...DONE, jobId });
    return make({ name: jobId });
  };
  const { takeId } = await makeNext('a');
  await songs.keep({ takeId, index: 1 });
  rmSync(join(music, 'a 주제가 2.mp3'));
  // A full disk takes nothing, so the song stays where it can be heard.
  addLibraryFiles.mockRejectedValueOnce(new Error('ENOSPC'));
  const second = await makeNext('b');
  expect(await heardOf(songs)).toMatchObject([{ takeId: second.takeId }, { takeId }]);
  const { takeId: third } = await makeNext('c');
  expect(await heardOf(songs)).toMatchObject([{ takeId: third }]);
  expect(readdirSync(music).sort()).toEqual(['a 주제가 1.mp3', 'b 주제가 1.mp3', 'b 주제가 2.mp3']);
  expect(files()).toEqual(['1.mp3', '2.mp3', 'take.json']);
});

test('a song that the server refuses is only ordered by another press', async () => {
  const { make, client } = setUp();
  client.create.mockResolvedValueOnce({ ok: false, reason: 'busy', limit: 'daily' });
  expect(await make()).toMatchObject({ reason: 'daily' });
  expect(client.create).toHaveBeenCalledOnce();
});

test('a version that can never be used costs only itself, and a song without another one ends', async () => {
  const { make, client, end } = setUp();
  const useless = { url: 'useless' };
  client.create.mockResolvedValueOnce({ ...DONE, songs: [useless, { url: 'two', seconds: 90 }] });
  const { versions, missed } = await make();
  expect([versions, missed]).toMatchObject([[{ index: 0, audioBase64: btoa('two'), seconds: 90 }], 1]);
  client.create.mockResolvedValueOnce({ ...DONE, songs: [useless, useless] });
  expect(await make()).toEqual({ ok: false, reason: 'unusable' });
  expect(end).toHaveBeenCalledExactlyOnceWith('job');
});

test('a song that was heard is there after a restart, for its user, until it is put away', async () => {
  const { songs, make, session, start, kept, files } = setUp();
  const { takeId } = await make();
  const { asset } = (await songs.keep({ takeId, index: 0 })) as { asset: object };
  mkdirSync(join(kept, 'left by a crash'));
  // Another program holds the record during one start.
  const record = join(kept, takeId, 'take.json');
  renameSync(record, `${record}.held`);
  mkdirSync(record);
  expect(await heardOf(start())).toEqual([]);
  rmSync(record, { recursive: true });
  renameSync(`${record}.held`, record);
  const next = start();
  const shown = await heardOf(next);
  expect(shown).toMatchObject([
    { takeId, versions: [{ kept: asset }, { audioBase64: btoa('two'), index: 1 }] },
  ]);
  session.user = 'other';
  expect(await heardOf(next)).toEqual([]);
  await next.make({ option: 'song-2m', song: {} });
  await next.drop({ takeId });
  session.user = 'one';
  expect(await heardOf(next)).toEqual(shown);
  await next.drop({ takeId });
  expect([await heardOf(start()), readdirSync(kept).length, files().length]).toEqual([[], 1, 3]);
});

test('on a full disk, a song can be heard and kept, and is stored once there is room', async () => {
  const { songs, make, client, noteFetched, start, kept, files } = setUp();
  writeFileSync(kept, 'no folder can be made here');
  const { takeId } = await make();
  expect([files(), (await songs.keep({ takeId, index: 1 })).ok]).toEqual([['kept', 'one', 'two'], true]);
  // After a power cut, only the server would still have the other version.
  expect(client.ack).not.toHaveBeenCalled();
  expect([songs.hasUnstored(), await heardOf(songs)]).toMatchObject([true, [{ isUnstored: true }]]);
  expect(await songs.make({ option: 'song-2m', song: {}, heard: [takeId] })).toEqual({
    ok: false,
    reason: 'space',
  });
  expect([client.create.mock.calls.length, client.ack.mock.calls.length]).toEqual([1, 0]);
  // Whoever closes the application now and comes back after days is told of the song.
  expect(noteFetched).not.toHaveBeenCalled();
  rmSync(kept);
  await vi.waitUntil(() => !songs.hasUnstored());
  expect(noteFetched).toHaveBeenCalledExactlyOnceWith('job');
  expect(files()).toEqual(['1.mp3', '2.mp3', 'take.json']);
  expect(await heardOf(start())).toMatchObject([{ takeId, versions: [{}, { kept: { kind: 'music' } }] }]);
});

test('a song is neither ordered again by nor handed to a user who signs in meanwhile', async () => {
  const { make, client, session, songs } = setUp();
  const switchUser = async (answer: object) => {
    session.user = 'other';
    return answer;
  };
  for (const answer of [RUNNING, DONE]) {
    session.user = 'one';
    client.create.mockImplementationOnce(() => switchUser(answer));
    expect(await make()).toEqual({ ok: false, reason: 'account' });
  }
  expect([client.create.mock.calls.length, await heardOf(songs)]).toEqual([2, []]);
  session.user = 'one';
  expect(await heardOf(songs)).toHaveLength(1);
});

test('a song is paid for once, whatever comes between the press and the library', async () => {
  const against = await clientAgainstStandIn();
  const { standIn, session } = against;
  let looks = 0;
  const kept: string[] = [];
  const dir = testFolder();
  let quit = () => {};
  function open({ client, ledger }: ReturnType<typeof against.restart>) {
    quit();
    const quitting = new AbortController();
    quit = () => quitting.abort();
    return createSongHandlers({
      quitting: quitting.signal,
      reveal() {},
      dir,
      account() {
        looks += 1;
        return session.token;
      },
      patience: { firstMs: 1, longestMs: 1, attempts: 4 },
      parts: () =>
        ({
          client,
          ledger,
          made: { put: async () => true },
          async addLibraryFiles([path = '']: string[]) {
            kept.push(path);
            return { added: [{ kind: 'music', file: basename(path), path }] };
          },
        }) as unknown as ReturnType<ChurchDeps['aiParts']>,
    });
  }
  const SONG = {
    kind: 'theme',
    event: 'motto',
    mood: 'ccm',
    voice: 'mixed',
    length: '2m',
    name: '새벽',
    theme: '새 노래',
  };
  const lyrics = { verse1: ['가', '나'], chorus: ['다', '라'], verse2: ['마', '바'] };
  const request = { option: 'song-2m', song: { ...SONG, lyrics } };
  const ids = () =>
    new Set(standIn.requests('POST /api/ai-create').flatMap(({ json }) => (json.song ? json.requestId : [])));

  let songs = open(against);
  const troubles: Reply[] = ['drop', 'drop', 403, 401, 404, { status: 503, json: { error: 'off' } }];
  for (const trouble of troubles) standIn.fail('POST /api/ai-create', trouble, 1);
  standIn.fail('GET /results/*', 'cut', 6);
  let presses = 1;
  while (presses < 9 && !(await songs.make(request)).ok) presses += 1;
  expect([presses > 3, ids().size]).toEqual([true, 1]);

  // The application was closed before a version was saved.
  songs = open(against.restart());
  await songs.make(request);
  // The page was reloaded.
  const again = (await songs.make(request)) as MadeSong;
  await songs.keep({ takeId: again.takeId, index: 0 });
  expect([kept.length, ids().size]).toEqual([1, 1]);
  const { takeId } = (await songs.make(request)) as MadeSong;
  await songs.make({ ...request, heard: [takeId] });
  expect(ids().size).toBe(3);

  // What the server may never have taken isn't ordered at the next start.
  const themed = (theme: string) => ({ ...request, song: { ...request.song, theme } });
  const mend = standIn.fail('POST /api/ai-create', 'drop');
  expect(await songs.make(themed('여름 노래'))).toEqual({ ok: false, reason: 'late' });
  songs = open(against.restart());
  mend();
  songs.fetchLost();
  await songs.idle();
  expect([await songs.heard(), ids().size]).toMatchObject([{ isComing: false }, 4]);

  // The application is closed while the server makes another song, and somebody else signs in first.
  const queued = async ({ json }: Asked) => ({
    status: 202,
    json: { jobId: json.requestId, status: 'queued' },
  });
  standIn.fail('POST /api/ai-create', queued, 4);
  expect(await songs.make(themed('다른 노래'))).toMatchObject({ ok: false });
  const user = session.token;
  session.token = 'other';
  songs = open(against.restart());
  songs.fetchLost();
  looks = 0;
  await vi.waitUntil(() => looks > 20, PATIENCE_MS);
  expect(await songs.heard()).toMatchObject({ songs: [], isComing: false });
  session.token = user;
  // The page says so, since the user would order another one with other words.
  expect(await songs.heard()).toMatchObject({ isComing: true });
  await songs.idle();
  const [arrived, ...heard] = await heardOf(songs);
  // A song that no page has shown yet outlives the next one.
  await songs.make({ ...themed('또 다른 노래'), heard: heard.map((song) => song.takeId) });
  expect(await heardOf(songs)).toMatchObject([{}, { takeId: arrived!.takeId }]);
  expect([arrived!.takeId === takeId, ids().size]).toEqual([false, 6]);
});

test.each([
  [{ name: '../새벽:이슬' }, 'song-2m', '새벽이슬 주제가 2.mp3'],
  [{ name: ' /? ' }, 'song-3m', '우리 교회 주제가 2.mp3'],
  [{ kind: 'free', name: '새벽' }, 'song-mr', '찬양 반주 2.mp3'],
])('keeps %j, %s as %s', async (song, option, file) => {
  const { songs, make, made, music, files } = setUp();
  const { takeId } = await make(song, option);
  expect(await songs.keep({ takeId, index: 1 })).toMatchObject({ asset: { file } });
  expect(made.put).toHaveBeenCalledWith(join(music, file), expect.objectContaining({ kind: 'music' }));
  expect(files()).toEqual(['1.mp3', '2.mp3', 'take.json']);
});

test('keeps only what it holds, and shows only what it has kept', async () => {
  const { songs, make, music, reveal, files } = setUp();
  const { takeId } = await make();
  for (const index of [2, -1, 0.5, 'length'])
    expect(await songs.keep({ takeId, index })).toMatchObject({ reason: 'missing' });
  const path = join(music, '우리 교회 주제가 1.mp3');
  await songs.showFolder({ path });
  expect(reveal).not.toHaveBeenCalled();
  for (const _ of ['put away', 'deleted from the library, and put away again']) {
    await songs.keep({ takeId, index: 0 });
    expect((await heardOf(songs))[0]!.versions[0]!.kept).toBeDefined();
    rmSync(path);
    expect((await heardOf(songs))[0]!.versions[0]!.kept).toBeUndefined();
  }
  await songs.drop({ takeId });
  expect(await songs.showFolder({ path })).toEqual({ ok: true });
  expect(await songs.keep({ takeId, index: 0 })).toMatchObject({ reason: 'missing' });
  expect(files()).toEqual([]);
});
