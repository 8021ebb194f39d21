import { execFileSync } from 'node:child_process';
import { mkdtemp, readdir, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { rename } from '#kit/patient-files.ts';
import { createSpeech, registerNarrationChannels } from './narration-channels.ts';
import { createNarrationFiles } from './narration-files.ts';
import { recipeNameOf, stitchName } from './narration-stitch.ts';
import { silentWav } from './speech-sound.ts';

async function setUp() {
  const dir = await mkdtemp(join(tmpdir(), 'narration-'));
  onTestFinished(() => rm(dir, { recursive: true }));
  const inputs = ['a.mp3', 'b.mp3'].map((name, at) => ({ path: join(dir, name), at }));
  for (const { path } of inputs) await writeFile(path, silentWav());
  const resolveMediaBinary = vi.fn((program: string) => program);
  const files = createNarrationFiles({ getTtsDir: () => dir, resolveMediaBinary });
  const handlers = new Map<
    string,
    (event: null, payload: unknown) => Promise<{ ok: boolean; path: string }>
  >();
  const frame = { registerTrustedShortsHandle: handlers.set.bind(handlers) } as never;
  registerNarrationChannels(frame, { files, speech: createSpeech({} as never, () => {}) });
  const ask = async (name: string, payload: unknown) => handlers.get(`qx:shorts:tts:${name}`)!(null, payload);
  return { dir, inputs, files, ask, runs: () => resolveMediaBinary.mock.calls.length };
}

test('a track is joined once, and made again from its recipe while its sentences are there', async () => {
  const { dir, inputs, files, ask, runs } = await setUp();
  const recipe = { inputs, totalSeconds: 3 };
  const [{ path }, twin] = await Promise.all([ask('stitch', recipe), ask('stitch', recipe)]);
  expect([twin, runs()]).toEqual([{ ok: true, path, cached: false, seconds: 3 }, 1]);
  // Silence fills the gap between the sentences and the rest of the track.
  const length = execFileSync('ffprobe', [
    ...'-v error -show_entries format=duration -of csv=p=0'.split(' '),
    path,
  ]);
  expect(Number(length)).toBeCloseTo(3, 1);
  expect(await ask('stitch', { ...recipe, replaces: path })).toMatchObject({ path, cached: true });
  await ask('stitch', { inputs, totalSeconds: 4, replaces: inputs[0]!.path });
  expect(await ask('keep', { paths: [path, inputs[0]!.path, 7, '/etc/hosts'] })).toEqual({
    ok: true,
    kept: 2,
  });

  await ask('stitch', { inputs, totalSeconds: 4, replaces: path });
  expect(files.isNarrationPathAllowed(path)).toBe(false);
  // Recipes that were used last are cleaned away last.
  await utimes(recipeNameOf(path), 1, 1);
  expect(await ask('keep', { paths: [path] })).toEqual({ ok: true, kept: 0 });
  expect((await stat(recipeNameOf(path))).mtimeMs).toBeGreaterThan(1e12);
  expect(await ask('read', { path })).toMatchObject({ ok: true, mime: 'audio/mp4' });
  expect(await ask('read', { path: '/etc/hosts' })).toEqual({ ok: false });

  await rm(path);
  // After the user's data has moved, the recipe names the same sentences by other paths.
  const moved = { path: join(dir, 'moved.mp3'), at: 0 };
  await rename(inputs[0]!.path, moved.path);
  await writeFile(recipeNameOf(path), JSON.stringify({ inputs: [moved, inputs[1]], totalSeconds: 3 }));
  expect(await files.ensureNarrationFile(path)).toBe('ok');
  await rm(path);
  await rm(inputs[1]!.path);
  expect(await files.ensureNarrationFile(path)).toBe('gone');
  expect(await files.ensureNarrationFile(`/elsewhere/${basename(path)}`)).toBe('outside');
});

test('what breaks a limit is not joined, and a join that fails leaves its recipe and nothing else', async () => {
  const { dir, inputs, ask } = await setUp();
  const [first] = inputs;
  const refused = [
    ['invalid', [first], 3],
    ['invalid', Array(101).fill(first), 3],
    ['invalid', inputs, 0.4],
    ['invalid', inputs, 601],
    ['invalid', [first, { ...first, at: 600.5 }], 3],
    ['invalid-path', [first, { path: '/etc/hosts', at: 1 }], 3],
  ] as const;
  for (const [reason, asked, totalSeconds] of refused)
    expect(await ask('stitch', { inputs: asked, totalSeconds })).toEqual({ ok: false, reason });

  await writeFile(first!.path, 'no sound');
  const recipe = { inputs, totalSeconds: 5 };
  expect(await ask('stitch', recipe)).toEqual({ ok: false, reason: 'failed' });
  expect(await readdir(dir)).toEqual(['a.mp3', 'b.mp3', recipeNameOf(stitchName(recipe))]);
});
