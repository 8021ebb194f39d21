import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { nodeProgram } from '../../../test/node-program.ts';
import { PATIENCE_MS } from '../../../test/soon.ts';
import { createHeldStore, type HeldStore } from './held-results.ts';

let root: string;
let dir: string;
let held: HeldStore;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'held-'));
  dir = join(root, 'held-results');
  held = createHeldStore(dir);
});
afterEach(() => rm(root, { recursive: true }));

test('a value is given once, in the order of what happened', async () => {
  const key = { projectId: 'constructor', kind: 'transcript' };
  const answers = await Promise.all([
    held.put({ ...key, value: { words: ['첫'] } }),
    held.take(key),
    held.put({ ...key, value: { words: ['둘째'] } }),
    held.read(key),
    held.take(key),
    held.take(key),
  ]);
  expect([answers[1], answers[4], answers[5]]).toEqual([{ words: ['첫'] }, { words: ['둘째'] }, null]);

  await writeFile(join(dir, 'a.recommend.json'), '{"broken');
  expect(await held.read({ projectId: 'a', kind: 'recommend' })).toBeNull();
  expect(await held.take({ projectId: 'a', kind: 'recommend' })).toBeNull();
  expect(await held.list()).toEqual({});

  // Until the project is saved with it, a power cut or a reload brings the value back. A newer one isn't dropped in its
  // place.
  const restarted = createHeldStore(dir);
  let isOpen = true;
  const takeInPage = () => restarted.take(key, () => isOpen);
  expect([await takeInPage(), await takeInPage()]).toEqual([{ words: ['둘째'] }, null]);
  isOpen = false;
  expect(await restarted.list()).toEqual({ constructor: ['transcript'] });
  expect(await restarted.take(key)).toEqual({ words: ['둘째'] });
  await held.put({ ...key, value: 3 });
  expect(await held.drop({ ...key, isTaken: true })).toBe(false);
  expect(await held.take(key)).toBe(3);
  expect(await held.drop({ ...key, isTaken: true })).toBe(true);
  expect(await readdir(dir)).toEqual([]);
});

test('scenes that arrive while others wait are added to them', async () => {
  const key = { projectId: 'a', kind: 'recommend' };
  for (const value of [{ scenes: 1 }, { scenes: 2 }, [{ scenes: 3 }]]) await held.put({ ...key, value });
  expect(await held.take(key)).toEqual([{ scenes: 1 }, { scenes: 2 }, { scenes: 3 }]);
  await held.put({ ...key, value: { scenes: 4 } });
  expect(await held.take(key)).toEqual({ scenes: 4 });
});

test('what a full disk refuses is there all the same, and is written once there is room', async () => {
  await writeFile(dir, 'stands in the way');
  const key = { projectId: 'a', kind: 'transcript' };
  const [scenes, other] = [
    { ...key, kind: 'recommend' },
    { projectId: 'b', kind: 'recommend' },
  ];
  for (const each of [key, scenes, other])
    expect(await held.put({ ...each, value: 1 })).toEqual({ ok: true });
  await held.change(key, () => 2);
  expect([await held.read(key), await held.take(scenes), await held.take(scenes)]).toEqual([2, 1, null]);
  expect([await held.list(), held.hasUnwritten()]).toEqual([{ a: ['transcript'], b: ['recommend'] }, true]);

  await held.drop(scenes);
  await rm(dir);
  await vi.waitUntil(() => !held.hasUnwritten(), PATIENCE_MS);
  expect(await createHeldStore(dir).list()).toEqual({ a: ['transcript'], b: ['recommend'] });
});

test('only known pairs and sizes reach the disk', async () => {
  const long = '가'.repeat(1.5 * 1024 * 1024);
  const refused = [
    { projectId: '../a', kind: 'transcript', value: 1 },
    { projectId: 'a', kind: 'render', value: 1 },
    { projectId: 'a', kind: 'recommend' },
    { projectId: 'a', kind: 'recommend', value: 1n },
  ];
  for (const put of refused) expect(await held.put(put)).toEqual({ ok: false, reason: 'invalid' });
  expect(await held.put({ projectId: 'a', kind: 'recommend', value: long })).toEqual({
    ok: false,
    reason: 'too-big',
  });
  expect(await readdir(root)).toEqual([]);
  expect(await held.put({ projectId: 'a', kind: 'transcript', value: long })).toEqual({ ok: true });
});

test('what is held for a project is listed and goes with it', async () => {
  for (const kind of ['transcript', 'longform']) await held.put({ projectId: 'a', kind, value: 1 });
  await writeFile(join(dir, 'notes.txt'), '');
  await writeFile(join(dir, '.a.recommend.7.1.tmp'), '');
  expect(await held.list()).toEqual({ a: ['longform', 'transcript'] });
  expect(await held.peek('a')).toEqual(['transcript', 'longform']);
  expect(await held.peek('constructor')).toEqual([]);
  expect(await held.dropAll('a')).toBe(2);
  expect(await held.list()).toEqual({});
});

test('a core that is killed while it writes leaves the last whole value', async () => {
  const program = await nodeProgram(
    `import { createHeldStore } from './held-results.ts';
    const held = createHeldStore(${JSON.stringify(dir)});
    for (let n = 0; ; n++) {
      const words = Array(300_000).fill('단어' + n);
      await held.put({ projectId: 'a', kind: 'transcript', value: { words } });
      process.stdout.write('.');
    }`,
    import.meta.dirname,
  );
  for (let round = 0; round < 5; round++) {
    const core = spawn(process.execPath, ['--input-type=module', '-e', program]);
    await once(core.stdout, 'data');
    await new Promise((done) => setTimeout(done, Math.random() * 50));
    core.kill('SIGKILL');
    await once(core, 'exit');
    const { words } = (await held.read({ projectId: 'a', kind: 'transcript' })) as { words: string[] };
    expect(words).toHaveLength(300_000);
    expect(new Set(words).size).toBe(1);
  }
});
