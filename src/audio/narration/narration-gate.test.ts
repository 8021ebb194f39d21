import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createAngleFile } from '#render/cameras/segment-angle.ts';
import { createNarrationGate } from './narration-gate.ts';

test('only files of their own folder are read, wherever links lead', async () => {
  const dir = await mkdtemp(join(tmpdir(), 'gate-'));
  const [tts, secret] = [join(dir, 'tts'), join(dir, 'secret.m4a')];
  await mkdir(tts);
  await writeFile(secret, '');
  await writeFile(join(tts, 'own.m4a'), '');
  await symlink(secret, join(tts, 'link.m4a'));
  const gate = createNarrationGate({ getTtsDir: () => tts });
  const allowed = (name: string) => gate.isNarrationPathAllowed(join(tts, name));
  expect(['own.m4a', 'link.m4a', 'gone.m4a', '', '../secret.m4a'].map(allowed)).toEqual([
    ...[true, false, false],
    ...[false, false],
  ]);
  // A deleted narration is distinguished from a path that never was one.
  expect([gate.isInTtsDir(join(tts, 'gone.m4a')), gate.isInTtsDir(secret)]).toEqual([true, false]);

  const angle = createAngleFile(() => tts);
  const path = join(tts, 'own.m4a');
  expect(angle({ path: join(tts, 'x', '..', 'own.m4a'), offset: 1.23456 })).toEqual({ path, offset: 1.235 });
  const refused = [
    { path: secret, offset: 0 },
    { path: tts, offset: 0 },
  ];
  expect(refused.map(angle)).toEqual([null, null]);
  await rm(dir, { recursive: true });
});
