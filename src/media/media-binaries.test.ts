/*
 * Checks the order in which the resolver searches for programs, using real files in a temporary
 * folder. Both resolvers get the same places and differ only in `isPackaged`, so that flag alone
 * explains their different answers. The files can be empty because the resolver only asks whether
 * a path exists.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createMediaBinaryResolver } from './media-binaries.ts';

test('a program is taken from the first place that has it', async () => {
  const dir = await mkdtemp(join(tmpdir(), 'binaries-'));
  try {
    for (const path of ['res/bin/yt-dlp', 'own/ffmpeg', 'tools/ffmpeg', 'tools/ffprobe']) {
      await mkdir(join(dir, path, '..'), { recursive: true });
      await writeFile(join(dir, path), '');
    }
    // The spaces must be trimmed, or the joined path would match no file.
    const env = { QX_BIN_DIR: ` ${join(dir, 'own')} `, QX_YTDLP_BIN: '/no/such/yt-dlp' };
    const places = {
      resourcesDir: join(dir, 'res'),
      toolsDir: join(dir, 'tools'),
      env,
      platform: 'linux',
    } as const;
    const development = createMediaBinaryResolver({ ...places, isPackaged: false });
    expect(development('ffmpeg')).toBe(join(dir, 'own/ffmpeg'));
    expect(development('ffprobe')).toBe(join(dir, 'tools/ffprobe'));
    expect(development('yt-dlp')).toBe('/no/such/yt-dlp');

    // An installed application ignores environment variables and source checkouts.
    const packaged = createMediaBinaryResolver({ ...places, isPackaged: true });
    expect(packaged('yt-dlp')).toBe(join(dir, 'res/bin/yt-dlp'));
    // Both copies of ffmpeg lie in folders that a packaged run skips, so the bare name comes back.
    expect(packaged('ffmpeg')).toBe('ffmpeg');
  } finally {
    await rm(dir, { recursive: true });
  }
});
