import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pickMusic } from './music.ts';

test('no calm film gets a detective’s music', async () => {
  const root = mkdtempSync(join(tmpdir(), 'flows-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  for (const flow of ['first', 'second']) {
    mkdirSync(join(root, flow));
    expect(await pickMusic('차분한', root, false)).toMatchObject({ file: 'qx-emotional-way-home.ogg' });
  }
});
