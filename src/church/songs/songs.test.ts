import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ChurchDeps } from '../hub/church-deps.ts';
import type { MadeSong } from './requests.ts';
import { createSongHandlers } from './songs.ts';

const RUNNING = { ok: true, jobId: 'job', status: 'running' };
const DONE = { ...RUNNING, status: 'done', songs: [{ url: 'one', seconds: 120 }, { url: 'two' }] };

function setUp() {
  const dir = mkdtempSync(join(tmpdir(), 'songs-'));
  onTestFinished(() => rmSync(dir, { recursive: true }));
  const client = {
    create: vi.fn(async (_asked: unknown, _given: { requestId: string }): Promise<object> => DONE),
    async fetchResult(url: string) {
      if (url === 'broken') return { ok: false, reason: 'failed' };
      writeFileSync(join(dir, url), url);
      return { ok: true, path: join(dir, url) };
    },
    ack: vi.fn(),
    discard: async (path: string) => rmSync(path),
  };
  const made = { put: vi.fn(async () => true) };
  const addLibraryFiles = async ([path = '']: string[]) => ({
    added: [{ kind: 'music', file: basename(path), path: `/music/${basename(path)}` }],
  });
  const reveal = vi.fn();
  const parts = (() => ({ client, made, addLibraryFiles })) as unknown as ChurchDeps['aiParts'];
  const songs = createSongHandlers({ parts, reveal, wait: async () => {} });
  const make = async (song = {}, option = 'song-2m') => (await songs.make({ option, song })) as MadeSong;
  return { songs, make, client, made, reveal, files: () => readdirSync(dir) };
}

test('asks under one id until the song is done, and gives up without losing the song before', async () => {
  const { make, client, files } = setUp();
  client.create.mockResolvedValueOnce(RUNNING).mockResolvedValueOnce(RUNNING);
  expect((await make()).versions).toMatchObject([{ audioBase64: btoa('one'), seconds: 120 }, { index: 1 }]);
  expect(new Set(client.create.mock.calls.map(([, { requestId }]) => requestId)).size).toBe(1);

  client.create.mockClear().mockResolvedValue(RUNNING);
  expect(await make()).toEqual({ ok: false, reason: 'upstream' });
  expect(client.create).toHaveBeenCalledTimes(13);
  expect(files()).toEqual(['one', 'two']);
});

test('a song that could not be fetched is not paid for again, and does not cost the one before', async () => {
  const { make, client, files } = setUp();
  await make({ theme: 'before' });
  client.ack.mockClear();
  client.create.mockResolvedValueOnce({ ...DONE, songs: [{ url: 'new' }, { url: 'broken' }] });
  expect(await make()).toEqual({ ok: false, reason: 'download' });
  expect(files()).toEqual(['one', 'two']);
  expect(client.ack).not.toHaveBeenCalled();

  client.create.mockResolvedValueOnce({ ok: false, reason: 'unavailable' });
  await make();
  client.create.mockResolvedValueOnce({ ...DONE, songs: [{ url: 'new' }] });
  expect((await make()).versions).toMatchObject([{ audioBase64: btoa('new') }]);
  expect(files()).toEqual(['new']);
  await make();
  const ids = client.create.mock.calls.map(([, { requestId }]) => requestId);
  expect(ids.slice(1, 4)).toEqual(Array(3).fill(ids[1]));
  expect(new Set(ids).size).toBe(3);
});

test.each([
  [{ name: '../새벽:이슬' }, 'song-2m', '새벽이슬 주제가 2.mp3'],
  [{ name: ' /? ' }, 'song-3m', '우리 교회 주제가 2.mp3'],
  [{ kind: 'free', name: '새벽' }, 'song-mr', '찬양 반주 2.mp3'],
])('keeps %j, %s as %s', async (song, option, file) => {
  const { songs, make, made, files } = setUp();
  const { takeId } = await make(song, option);
  expect(await songs.keep({ takeId, index: 1 })).toMatchObject({ asset: { file } });
  expect(made.put).toHaveBeenCalledWith(`/music/${file}`, expect.objectContaining({ kind: 'music' }));
  expect(files()).toEqual(['one', 'two']);
});

test('keeps only what it holds, and shows only what it has kept', async () => {
  const { songs, make, reveal, files } = setUp();
  const { takeId } = await make();
  for (const index of [2, -1, 0.5, 'length'])
    expect(await songs.keep({ takeId, index })).toMatchObject({ reason: 'missing' });
  const path = '/music/우리 교회 주제가 1.mp3';
  await songs.showFolder({ path });
  expect(reveal).not.toHaveBeenCalled();
  await songs.keep({ takeId, index: 0 });
  await songs.drop({ takeId });
  expect(await songs.showFolder({ path })).toEqual({ ok: true });
  expect(await songs.keep({ takeId, index: 0 })).toMatchObject({ reason: 'missing' });
  expect(files()).toEqual([]);
});
