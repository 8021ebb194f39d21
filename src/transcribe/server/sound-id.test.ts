import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createAnswerCache } from './answer-cache.ts';
import { createSoundNames } from './sound-id.ts';

test('a part keeps the name of earlier versions only where it means the same place of the sound', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'sound-id-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const videoPath = join(dir, 'a.wav');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=0.1', videoPath]);
  const { signal } = new AbortController();
  const nameOf = async (second: number, delay: number) => {
    const cache = createAnswerCache(join(dir, 'cache'));
    const names = createSoundNames({ ffmpegPath: 'ffmpeg', soundStart: async () => delay, cache });
    const { soundId, wholeId } = (await names.nameOf({ videoPath, cutFrom: { videoPath, second }, signal }))!;
    return soundId.replace(wholeId, '');
  };
  expect([await nameOf(30, 0), await nameOf(2, 2)]).toEqual(['@30', '+0']);
});
