/*
 * Runs jobs in a real worker process and checks that values survive being sent in parts, and that
 * a thrown error, an early exit and an abort each reject the call.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { nodeProgram } from '../../../test/node-program.ts';
import { runInWorker } from './worker-job.ts';

const WORKER = `
  import { serveJobs } from './worker-job.ts';
  serveJobs({
    echo: (input) => input,
    fail: async () => { throw new Error('못 읽어요'); },
    leave: () => process.exit(3),
    sleep: () => new Promise((end) => setTimeout(end, 60_000)),
  });`;

let dir: string;
let module: string;
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'jobs-'));
  module = join(dir, 'worker.mjs');
  await writeFile(module, await nodeProgram(WORKER, import.meta.dirname));
});
afterAll(() => rm(dir, { recursive: true }));

test('long lists reach the worker and come back whole', async () => {
  const words = Array.from({ length: 5000 }, (_, index) => ({ index, text: `말${index}` }));
  // A list of over 2000 items is sent in parts, here 2000, 2000 and 1000. The short list `few`
  // goes as one value, however long the list inside it.
  const input = { transcript: { words, language: 'ko', none: null }, empty: [], few: [[1], { deep: words }] };
  expect(await runInWorker(module, 'echo', input)).toEqual(input);
  expect(await runInWorker(module, 'echo', null)).toBeNull();
});

test('a failure, an end and a stop are told', async () => {
  await expect(runInWorker(module, 'fail', {})).rejects.toThrow('못 읽어요');
  // The worker exits without an answer, so the message can only carry its exit code.
  await expect(runInWorker(module, 'leave', {})).rejects.toThrow('3');
  const stop = AbortSignal.timeout(300);
  await expect(runInWorker(module, 'sleep', {}, stop)).rejects.toThrow('timeout');
  // The signal has already fired, so this call fails before a worker is started.
  await expect(runInWorker(module, 'echo', {}, stop)).rejects.toThrow('timeout');
});
