import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { nodeProgram } from '../../../test/node-program.ts';
import { createWordJobs } from './word-jobs.ts';

test('long transcripts get the same words and times in the worker as here', async () => {
  const dir = await mkdtemp(join(tmpdir(), 'words-'));
  const workerPath = join(dir, 'worker.mjs');
  await writeFile(workerPath, await nodeProgram(`import './word-worker.ts';`, import.meta.dirname));
  const path = join(dir, 'heard.json');
  const transcription = Array.from({ length: 5000 }, (_, place) => ({
    text: ` 말${place}${place % 9 ? '' : '.'}`,
    offsets: { from: place * 400, to: place * 400 + 300 },
    tokens: [{ text: ` 말${place}`, p: 0.9, t_dtw: place * 40 }],
  }));
  await writeFile(path, JSON.stringify({ result: { language: 'ko' }, transcription }));

  const results = [createWordJobs(workerPath), createWordJobs()].map(async (run) => {
    const sound = { seconds: 2000 };
    const { transcript, measured } = await run('readHearing', { path }, sound);
    const finished = await run('finishHearing', { transcript, measured, prompt: '말말말말' }, sound);
    // A missing end from the page becomes NaN.
    const words = finished.transcript.words.map((word) => ({ ...word, end: Number.NaN }));
    const timed = transcript.words.filter((_, place) => place % 100 > 10);
    const patches = await run('findRepairWindows', { words, timed }, sound);
    const patched = patches.map((window) => ({
      ...window,
      timed: transcript.words.slice(window.from, window.to),
    }));
    return {
      finished,
      patches,
      retimed: await run('retimeWords', { words, timed, patches: patched }, sound),
    };
  });
  const [there, here] = await Promise.all(results);
  expect(there).toEqual(here);
  expect(here?.retimed).toMatchObject({ total: 5000, repaired: expect.any(Number) });
  expect(here?.retimed.repaired).toBeGreaterThan(100);
  await rm(dir, { recursive: true });
});
