/*
 * Claims real folders under a temporary base, one case after the other. The order matters: the
 * loop leaves `open` private, and the link and owner checks build on that.
 */
import { chmodSync, chownSync, mkdirSync, mkdtempSync, statSync, symlinkSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { claimPrivateFolder } from './private-folder.ts';

test.runIf(process.getuid)('a folder is closed to others; a link or a foreign one is refused', () => {
  const base = mkdtempSync(join(tmpdir(), 'private-'));
  onTestFinished(() => rm(base, { recursive: true, force: true, maxRetries: 9 }));
  const at = (name: string) => join(base, name);
  mkdirSync(at('open'));
  // Sets the mode apart from `mkdirSync`, whose result depends on the umask.
  chmodSync(at('open'), 0o755);
  for (const name of ['new', 'open']) {
    // `new` is created with 0o700. `open` exists already, so its 0o755 has to be narrowed.
    expect([claimPrivateFolder(at(name)), statSync(at(name)).mode & 0o777]).toEqual([true, 0o700]);
  }
  // The target would be accepted by now, so the refusal comes from the link itself, which
  // `lstatSync` doesn't follow.
  symlinkSync(at('open'), at('link'));
  expect(claimPrivateFolder(at('link'))).toBe(false);
  // Only the superuser can give a folder to another account. Other users test with a folder that belongs to the system.
  if (process.getuid!() === 0) chownSync(at('open'), 12345, 12345);
  expect(claimPrivateFolder(process.getuid!() === 0 ? at('open') : '/usr')).toBe(false);
});
