import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { replaceFile } from './atomic-file.ts';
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
