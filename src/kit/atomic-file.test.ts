import { mkdtemp, open, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import {
  copyThrough,
  replaceFile,
  sweepKilledCopies,
  sweepTemporaryFiles,
  temporaryPathOf,
} from './atomic-file.ts';
import { createSerialQueue } from './serial-queue.ts';

let dir: string;
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), 'kit-'));
});
afterEach(() => rm(dir, { recursive: true }));

test('a failed replacement leaves the old file and no litter', async () => {
  const path = join(dir, 'store.json');
  await writeFile(path, 'old');
  await expect(replaceFile(path, { not: 'text' } as never)).rejects.toThrow();
  expect(await readFile(path, 'utf8')).toBe('old');
  await replaceFile(path, 'new');
  expect(await readFile(path, 'utf8')).toBe('new');
  expect(await readdir(dir)).toEqual(['store.json']);
});

test('a copy gets its name only when it lies on the disk itself, and then the name does', async () => {
  const [from, part] = [join(dir, 'server.mp3'), join(dir, 'part')];
  await writeFile(from, 'paid for');
  const file = await open(from);
  const sync = vi.spyOn(Object.getPrototypeOf(file), 'sync');
  onTestFinished(() => sync.mockRestore());
  await file.close();
  const seen: string[][] = [];
  sync.mockImplementation(async () => {
    const names = await readdir(dir);
    seen.push([...names, await readFile(join(dir, names.find((name) => name !== 'server.mp3')!), 'utf8')]);
  });
  await copyThrough(from, join(dir, 'voice.mp3'), part);
  const [flushed, ...renamed] = seen;
  expect(flushed).toEqual(['part', 'server.mp3', 'paid for']);
  // Windows can't flush a folder.
  if (process.platform !== 'win32') expect(renamed).toEqual([['server.mp3', 'voice.mp3', 'paid for']]);
});

test('writes that overlap never mix, and what killed ones left goes only beside a whole record', async () => {
  const path = join(dir, 'store.json');
  const records = ['a', 'b', 'c'].map((letter) => JSON.stringify({ text: letter.repeat(100_000) }));
  await Promise.all(records.map((record) => replaceFile(path, record)));
  expect(records).toContain(await readFile(path, 'utf8'));

  const stays = [
    'broken.json',
    'broken.json.1.ab.tmp',
    'lost.json.1.ab.tmp',
    `store.json.${process.pid}.ab.tmp`,
  ];
  for (const name of [...stays, 'store.json.1.ab.tmp', 'store.json.tmp'])
    await writeFile(join(dir, name), '{');
  await sweepTemporaryFiles(dir);
  expect((await readdir(dir)).sort()).toEqual([...stays, 'store.json'].sort());
});

test("of the copies beside a file, only another run's are swept", async () => {
  const stays = ['song.mp3', 'song.1.tmp', temporaryPathOf('song.mp3')];
  for (const name of [...stays, 'song.mp3.1.0123456789ab.tmp']) await writeFile(join(dir, name), 'half');
  await sweepKilledCopies(dir);
  expect((await readdir(dir)).sort()).toEqual(stays.sort());
});

test('a queue keeps its order and survives a failing job', async () => {
  const queue = createSerialQueue();
  const seen: number[] = [];
  const slow = queue(async () => {
    await new Promise((done) => setTimeout(done, 20));
    seen.push(1);
  });
  const failing = queue(() => Promise.reject(new Error('no')));
  const last = queue(() => seen.push(2));
  await expect(failing).rejects.toThrow('no');
  await Promise.all([slow, last]);
  expect(seen).toEqual([1, 2]);
});
