import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { quietProfile } from './profile-settings.ts';

test('the browser never asks about passwords, also after its settings were damaged, and keeps the others', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const file = join(dir, 'Default', 'Preferences');
  mkdirSync(join(dir, 'Default'));
  for (const [text, others] of [
    ['\0\0', {}],
    ['{"zoom":2}', { zoom: 2 }],
  ] as const) {
    writeFileSync(file, text);
    await quietProfile(dir);
    expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
      credentials_enable_service: false,
      ...others,
    });
  }
});
