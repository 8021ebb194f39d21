import { closeSync, mkdtempSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { saveFinishedFile } from './place-file.ts';

test('a film that has taken the chosen name meanwhile stays, and the new one gets the next name', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'place-'));
  const at = (name: string) => join(dir, name);
  for (const name of ['film.mp4', '봄.mp4']) writeFileSync(at(name), name);
  expect(await saveFinishedFile(at('film.mp4'), at('봄.mp4'), true)).toBe(at('봄 (2).mp4'));
  expect(readFileSync(at('봄.mp4'), 'utf8')).toBe('봄.mp4');
  rmSync(dir, { recursive: true });
});

// Only Windows lets a player keep its film.
test.runIf(process.platform === 'win32')(
  'a film that another program keeps open stays, and the new one gets the next name',
  async () => {
    const dir = mkdtempSync(join(tmpdir(), 'place-'));
    const at = (name: string) => join(dir, name);
    for (const name of ['film.mp4', '봄.mp4', '봄 (2).mp4']) writeFileSync(at(name), name);
    const player = openSync(at('봄 (2).mp4'), 'r');
    expect(await saveFinishedFile(at('film.mp4'), at('봄 (2).mp4'))).toBe(at('봄 (3).mp4'));
    expect(readFileSync(at('봄 (2).mp4'), 'utf8')).toBe('봄 (2).mp4');
    expect(readFileSync(at('봄 (3).mp4'), 'utf8')).toBe('film.mp4');
    closeSync(player);
    rmSync(dir, { recursive: true });
  },
);
