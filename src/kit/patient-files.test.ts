/*
 * Renames and removes real files in a fresh temporary folder while something still has them open.
 * Before each test the folder gets two files that contain their own names, so the text of `old`
 * tells which file has that name now. The clean-up calls Node's own `rm`, not the function under
 * test.
 */
import { closeSync, constants, createReadStream, openSync, readFileSync, writeFileSync } from 'node:fs';
import { mkdtemp, rm as removeNow } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { rename, rm, yieldRead } from './patient-files.ts';

let dir: string;
const at = (name: string) => join(dir, name);
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), 'patient-'));
  for (const name of ['old', 'new']) writeFileSync(at(name), name);
});
afterEach(() => removeNow(dir, { recursive: true }));

// Only Windows refuses these calls, so elsewhere they succeed at once.
test('files that a virus scanner holds for a moment are replaced and removed', async () => {
  /** The flag with which Windows lets nobody else open the file. */
  const alone = process.platform === 'win32' ? 0x10000000 : 0;
  // Returns with the file still open. The timer closes it after 300 ms, well within the 5000 ms
  // for which the functions try again.
  const holdBriefly = (name: string) => {
    const file = openSync(at(name), constants.O_RDWR | alone);
    setTimeout(() => closeSync(file), 300);
  };
  holdBriefly('old');
  await rename(at('new'), at('old'));
  expect(readFileSync(at('old'), 'utf8')).toBe('new');
  holdBriefly('old');
  await rm(at('old'));
  expect(() => readFileSync(at('old'))).toThrow('ENOENT');
});

test('a film that our own player still reads is replaced', async () => {
  // The unread first byte fills the buffer, so the stream stops there and keeps the file open.
  const read = createReadStream(at('old'), { highWaterMark: 1 });
  read.on('error', () => {});
  yieldRead(at('old'), read);
  // Waits for the first byte, because the stream opens its file later than it is created.
  await new Promise<void>((opened) => read.once('readable', opened));
  await rename(at('new'), at('old'));
  expect(readFileSync(at('old'), 'utf8')).toBe('new');
  read.destroy();
});
