import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { soundIdOf } from './sound-id.ts';

test('a part keeps the name of earlier versions only where it means the same place of the sound', async () => {
  const tempDir = mkdtempSync(join(tmpdir(), 'sound-id-'));
  onTestFinished(() => rm(tempDir, { recursive: true, force: true, maxRetries: 9 }));
  const videoPath = join(tempDir, 'a.wav');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=0.1', videoPath]);
  const nameOf = async (second: number, startMs: number) => {
    const part = { cutFrom: { videoPath, second }, startMs };
    const { signal } = new AbortController();
    const ids = await soundIdOf({ ffmpegPath: 'ffmpeg', videoPath, tempDir, signal, ...part });
    return ids!.soundId.replace(ids!.wholeId, '');
  };
  expect([await nameOf(30, 30_000), await nameOf(2, 0)]).toEqual(['@30', '+0']);
});
