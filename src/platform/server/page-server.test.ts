/*
 * Starts a real page server beside a symbolic link that points to itself, closes it at once, and
 * checks that the link is still there.
 */
import { mkdtempSync, readlinkSync, symlinkSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { posixTest } from '../../../test/posix.ts';
import { startPageServer } from './page-server.ts';

posixTest("a list of ports that can't be read now stays for the next start", async () => {
  const appDir = mkdtempSync(join(tmpdir(), 'ports-'));
  onTestFinished(() => rm(appDir, { recursive: true, force: true, maxRetries: 9 }));
  const portsFile = join(appDir, 'ports');
  // A link to itself can't be read, like a file that another program holds.
  symlinkSync('ports', portsFile);
  (await startPageServer({ appDir, portsFile, lanes: [], media: () => null })).close();
  // `readlinkSync` doesn't follow the link, and it throws if a regular file has taken its place.
  expect(readlinkSync(portsFile)).toBe('ports');
});
