import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createNarrationGate, type StitchInput } from '#audio/narration-gate.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { createNarrationFiles, createNarrationStitcher, type StitchRules } from './narration-files.ts';

/** Names a joined file after its length. */
const rules: StitchRules = {
  isStitchName: (name) => /^stitch-\d+\.m4a$/.test(name),
  recipeNameOf: (name) => name.replace('.m4a', '.json'),
  partNameOf: (name, pid) => `${name}.${pid}.part`,
  recipeFor: (name, recipe) => {
    const input = recipe as StitchInput | null;
    return input && name === `stitch-${input.totalSeconds}.m4a` ? input : null;
  },
  stitchArgs: ({ inputs, out }) => [
    ...inputs.flatMap(({ path }) => ['-i', path]),
    ...['-filter_complex', `amix=inputs=${inputs.length}`, '-f', 'mp4', out],
  ],
};

async function setUp() {
  const dir = await mkdtemp(join(tmpdir(), 'narration-'));
  onTestFinished(() => rm(dir, { recursive: true }));
  const sentences = ['a.mp3', 'b.mp3'].map((name, index) => ({ path: join(dir, name), at: index }));
  for (const { path } of sentences) {
    await runProcess('ffmpeg', ['-f', 'lavfi', '-i', 'sine=d=0.2', '-c:a', 'pcm_s16le', '-f', 'wav', path]);
  }
  const recorded: string[] = [];
  const stitchOnce = createNarrationStitcher({
    getTtsDir: () => dir,
    resolveMediaBinary: (program) => program,
    rules,
    recordStitch: async (stem) => recorded.push(stem),
  });
  const gate = createNarrationGate({
    getTtsDir: () => dir,
    stitchName: ({ totalSeconds }) => `stitch-${totalSeconds}.m4a`,
    stitchOnce,
  });
  return { dir, gate, recorded, sentences, files: createNarrationFiles(gate, rules) };
}

test('a joined narration that was cleared away is made again, while its sentences are there', async () => {
  const { dir, gate, recorded, sentences, files } = await setUp();
  const input = { inputs: sentences, totalSeconds: 3 };
  const path = join(dir, 'stitch-3.m4a');
  expect(await gate.runNarrationStitch(input)).toEqual({ ok: true, path, cached: false });
  expect(await gate.runNarrationStitch(input)).toEqual({ ok: true, path, cached: true });
  expect(recorded).toEqual(['stitch-3']);

  await rm(path);
  expect(await files.ensureNarrationFile(path)).toBe('ok');
  expect(files.normalizeNarration({ path, volume: 2, from: -1 })).toEqual({ path, volume: 1, from: 0 });

  await rm(path);
  await rm(sentences[1]!.path);
  expect(await files.ensureNarrationFile(path)).toBe('gone');
  expect(await files.ensureNarrationFile(sentences[1]!.path)).toBe('gone');
  expect(await files.ensureNarrationFile('/elsewhere/stitch-3.m4a')).toBe('outside');
});

test('a join that fails leaves its recipe and nothing else', async () => {
  const { dir, gate, sentences } = await setUp();
  await writeFile(sentences[0]!.path, 'no sound');
  const answer = await gate.runNarrationStitch({ inputs: sentences, totalSeconds: 5 });
  expect(answer).toEqual({ ok: false, reason: 'failed' });
  expect(await readdir(dir)).toEqual(['a.mp3', 'b.mp3', 'stitch-5.json']);
});
