/*
 * Starts a real worker process through `forkNode` and follows it from its first message to its
 * end. The worker's source is built once into a temporary module, which all tests share. Each test
 * that waits for an end registers its listener through `endOf` before it causes that end, so the
 * event can't be missed.
 */
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { nodeProgram } from '../../../test/node-program.ts';
import { forkNode, type WorkerChild } from './fork-node.ts';
import { runProcess } from './run-process.ts';

/**
 * Answers each job with a copy of it, or ends with the code in `end`. The line on stderr shows
 * whether the module has a parent to talk to.
 */
const WORKER = `
  import { workerChannel } from './worker-channel.ts';
  const core = workerChannel();
  console.error('available ' + core.available);
  core.onDisconnect(() => process.exit());
  core.onMessage((job) => {
    if (job.end !== undefined) process.exit(job.end);
    core.send({ type: 'result', heard: job });
  });
  core.send({ type: 'started' });`;

let dir: string;
let module: string;
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'worker-'));
  module = join(dir, 'worker.mjs');
  await writeFile(module, await nodeProgram(WORKER, import.meta.dirname));
});
afterAll(() => rm(dir, { recursive: true }));

const endOf = (worker: WorkerChild) =>
  new Promise((ended) => worker.on('exit', (code, signal) => ended([code, signal])));

test('a job sent before the worker is up reaches it, and its answers come in order', async () => {
  const worker = forkNode(module, { stderr: true });
  const end = endOf(worker);
  const answers: unknown[] = [];
  worker.on('message', (answer) => answers.push(answer));
  // The process has only just been started, so this job has to wait until the module listens.
  worker.send({ words: ['안녕'] });
  const [said] = await once(worker.stderr!, 'data');
  expect(String(said)).toBe('available true\n');
  // `started` comes first, although the job was sent before the worker could say it.
  await expect
    .poll(() => answers)
    .toEqual([{ type: 'started' }, { type: 'result', heard: { words: ['안녕'] } }]);
  worker.send({ end: 3 });
  expect(await end).toEqual([3, null]);
  // The id is gone after the end, while the exit code stays readable.
  expect([worker.exited, worker.exitCode, worker.pid]).toEqual([true, 3, undefined]);
  // Neither call may throw: the message is dropped because the channel is closed, and the signal
  // because the exit code is set.
  worker.send('too late');
  worker.kill();
});

test('a killed worker tells its signal, a missing one its end, and neither harms the core', async () => {
  const worker = forkNode(module);
  const end = endOf(worker);
  worker.kill('SIGKILL');
  worker.kill();
  // Windows, which has no signals, names the last one.
  expect(await end).toEqual([null, process.platform === 'win32' ? 'SIGTERM' : 'SIGKILL']);
  expect(worker.exitCode).toBeNull();
  // Node itself starts and then fails to find the module, so this is an ordinary exit with code 1.
  expect(await endOf(forkNode(join(dir, 'missing.mjs')))).toEqual([1, null]);
});

test('a worker module that is started by hand has nobody to talk to', async () => {
  const { stderr } = await runProcess(process.execPath, [module]);
  expect(stderr).toBe('available false\n');
});
