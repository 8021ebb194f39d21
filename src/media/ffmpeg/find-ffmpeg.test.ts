import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { testFolder } from '../../../test/fixtures/ai-client.ts';
import { posixTest } from '../../../test/posix.ts';
import { findFfmpeg } from './find-ffmpeg.ts';

const BASE = '--enable-gpl --enable-libx264 --enable-libmp3lame --enable-libopus --enable-libvpx';

posixTest('of several ffmpegs the complete one is taken, also where only winget knows it', async () => {
  const dir = testFolder();
  const put = (folder: string, built: string) => {
    mkdirSync(join(dir, folder), { recursive: true });
    for (const name of ['ffmpeg.exe', 'ffprobe.exe'])
      writeFileSync(
        join(dir, folder, name),
        `#!/bin/sh\necho "${name} version 9.0\nconfiguration: ${built}"\n`,
        {
          mode: 0o755,
        },
      );
    return join(dir, folder);
  };
  const find = (...folders: string[]) =>
    findFfmpeg({ platform: 'win32', env: { PATH: folders.join(';'), LOCALAPPDATA: dir } });

  expect(await find('/no/such/folder')).toBeNull();
  const plain = put('plain', BASE);
  expect(await find('/no/such/folder', plain)).toBe(plain);
  const whole = put(
    'Microsoft/WinGet/Packages/Gyan.FFmpeg_Source/ffmpeg-9.0-full_build/bin',
    `${BASE} --enable-libass --enable-libfreetype`,
  );
  expect(await find(plain)).toBe(whole);
});
