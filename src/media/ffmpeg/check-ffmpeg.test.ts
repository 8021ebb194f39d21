import { chmodSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../test/fixtures/ai-client.ts';
import { posixTest } from '../../../test/posix.ts';
import { checkFfmpeg } from './check-ffmpeg.ts';

const HOMEBREW = '--enable-gpl --enable-libx264 --enable-libmp3lame --enable-libopus --enable-libvpx';
const WHOLE = `${HOMEBREW} --enable-libass --enable-libfreetype`;

posixTest.each([
  ['4.4.2-0ubuntu0.22.04.1', WHOLE, { kind: 'newer', oldest: '5.1' }],
  ['n5.0.3', WHOLE, { kind: 'newer', oldest: '5.1' }],
  ['5.1.6-0+deb12u1', WHOLE, null],
  ['10.0', WHOLE, null],
  ['2021-05-02-git-5baf8a1a3d-full_build', WHOLE, null],
  ['9.0', HOMEBREW, { kind: 'libraries', names: ['libass', 'libfreetype'] }],
])('ffmpeg %s, built with %s', async (version, built, need) => {
  const path = join(testFolder(), 'ffmpeg');
  writeFileSync(
    path,
    `#!/bin/sh\necho "ffmpeg version ${version} Copyright"\necho "configuration: ${built}"\n`,
  );
  chmodSync(path, 0o755);
  expect(await checkFfmpeg(() => path)).toMatchObject({ need });
});

test("this machine's ffmpeg has all, and one without ffprobe is not whole", async () => {
  expect(await checkFfmpeg((program) => program)).toMatchObject({ ffmpeg: { available: true }, need: null });
  const withoutProbe = await checkFfmpeg((program) => (program === 'ffprobe' ? '/no/such/program' : program));
  expect(withoutProbe.need).toEqual({ kind: 'install' });
  expect((await checkFfmpeg((program) => program, '/no/such/whisper-cli')).need).toEqual({ kind: 'speech' });
});
