import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createModelWorker } from './model-worker.ts';
import { buildWorker } from './testing/build-worker.ts';
import { onnxGraph } from './testing/onnx-graph.ts';
import type { TrialCalls } from './testing/trial-worker.ts';

const folder = await mkdtemp(join(tmpdir(), 'model-worker-'));
const worker = createModelWorker<TrialCalls>(
  await buildWorker(join(import.meta.dirname, 'testing/trial-worker.ts'), folder),
);
afterAll(async () => {
  worker.dispose();
  await rm(folder, { recursive: true });
});

test('a model answers from its process; a file that is none is unsupported, a wrong input only fails', async () => {
  // The runtime would store an id of this computer here before it reports to its maker.
  const home = join(folder, 'home');
  await mkdir(home);
  for (const name of ['HOME', 'XDG_CACHE_HOME', 'LOCALAPPDATA']) vi.stubEnv(name, home);
  const [path, broken] = [join(folder, 'sum.onnx'), join(folder, 'broken.onnx')];
  await writeFile(broken, 'no model');
  await writeFile(
    path,
    onnxGraph({
      inputs: { x: [1, 'N'] },
      outputs: { y: [1, 1] },
      constants: { weights: { floats: [1, 10] }, axes: { ints: [-1] } },
      nodes: [
        ['Mul', ['x', 'weights'], ['weighed']],
        ['ReduceSum', ['weighed', 'axes'], ['y'], { keepdims: 1 }],
      ],
    }),
  );
  const data = Float32Array.of(2, 3);
  expect([...(await worker.call('run', { path, data }))]).toEqual([32]);
  await expect(worker.call('run', { path: broken, data })).rejects.toMatchObject({ code: 'unsupported' });
  await expect(worker.call('run', { path, data: new Float32Array(3) })).rejects.toMatchObject({
    code: 'failed',
  });
  vi.unstubAllEnvs();
  expect(await readdir(home)).toEqual([]);
});

test('a killed or stopped worker fails what waits, and the next call gets a new one', async () => {
  const first = await worker.call('pid', undefined);
  const lost = worker.call('hang', undefined);
  process.kill(first, 'SIGKILL');
  await expect(lost).rejects.toMatchObject({ code: 'ended' });

  const second = await worker.call('pid', undefined);
  const hand = new AbortController();
  const stopped = worker.call('hang', undefined, hand.signal);
  hand.abort();
  await expect(stopped).rejects.toMatchObject({ code: 'aborted' });
  expect(await worker.call('pid', undefined)).not.toBe(second);
});
