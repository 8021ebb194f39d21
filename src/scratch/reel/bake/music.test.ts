/*
 * Runs `pickMusic` on a temporary folder that holds one flow and then two. The number of folders
 * can change the choice, yet both must give the same track here.
 */
import { mkdirSync, mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pickMusic } from './music.ts';

test('no calm film gets a detective’s music', async () => {
  const root = mkdtempSync(join(tmpdir(), 'flows-'));
  onTestFinished(() => rm(root, { recursive: true, force: true, maxRetries: 9 }));
  for (const flow of ['first', 'second']) {
    mkdirSync(join(root, flow));
    expect(await pickMusic('차분한', root, false)).toMatchObject({ file: 'qx-emotional-way-home.ogg' });
  }
});
