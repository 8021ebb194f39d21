import { mkdtempSync, readlinkSync, symlinkSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { posixTest } from '../../../test/posix.ts';
import { createFileNames } from './file-names.ts';
import { createHiddenList } from './hidden-list.ts';

posixTest("names and hidden files that can't be read now aren't replaced by new ones", async () => {
  const dir = mkdtempSync(join(tmpdir(), 'lists-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  // A link to itself can't be read, like a file that another program holds.
  for (const name of ['names.json', 'hidden.json']) symlinkSync(name, join(dir, name));
  await expect(createFileNames(dir).nameFiles([])).rejects.toThrow('ELOOP');
  expect(createHiddenList(dir).setHidden('layers', 'a.png', true)).toBe(false);
  for (const name of ['names.json', 'hidden.json']) expect(readlinkSync(join(dir, name))).toBe(name);
});
