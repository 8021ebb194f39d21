import { mkdtempSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { createShareCopy } from './share-copy.ts';

test('a share copy is made once of each film, and a failed one leaves the older copy alone', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'share-copy-'));
  onTestFinished(() => rm(dir, { recursive: true, force: true, maxRetries: 9 }));
  const [filePath, path] = [join(dir, 'a.b.mp4'), join(dir, 'a.b-카톡용.mp4')];
  writeFileSync(filePath, 'film');
  let runs = 0;
  let hangs = false;
  const shareCopy = createShareCopy({
    resolveOutput: async (asked) => (asked === filePath ? filePath : null),
    probeVideo: async () => ({ durationSeconds: 3600, hasAudio: true }) as MediaInfo,
    fileMarks: async () => ({}),
    reveal() {},
    async runFfmpeg(args, { signal, timeoutMs = 0 } = {}) {
      expect(timeoutMs).toBeGreaterThan(3 * 3_600_000);
      runs += 1;
      writeFileSync(args.at(-1)!, `copy ${runs}`);
      if (hangs) await new Promise((_, reject) => signal!.addEventListener('abort', reject));
      return { stdout: '', stderr: '' };
    },
  });
  const run = () => shareCopy.run({ filePath });

  expect([await run(), await run(), runs]).toEqual([...Array(2).fill({ ok: true, path, bytes: 6 }), 1]);
  expect(await shareCopy.run({ filePath: path })).toMatchObject({ reason: 'not-ours' });

  utimesSync(path, 1000, 1000);
  hangs = true;
  const running = run();
  await expect.poll(() => runs).toBe(2);
  expect(await run()).toMatchObject({ reason: 'busy' });
  shareCopy.cancel();
  expect([await running, await run()]).toMatchObject([{ reason: 'failed' }, { reason: 'failed' }]);
  expect([readdirSync(dir).length, readFileSync(path, 'utf8')]).toEqual([2, 'copy 1']);
});
