import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { sampleProject } from '../src/shared/testing/sample-project.ts';
import { newFolder, startApp } from './harness.ts';
import { streamsOf } from './short.ts';

test('a clip is cut by keys, made into a film, and keeps an edit of the very last moment', async () => {
  const folder = newFolder('editor');
  const video = join(folder, 'sea.mp4');
  const sources = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:d=12', '-f', 'lavfi', '-i', 'sine=d=12'];
  execFileSync('ffmpeg', ['-v', 'error', ...sources, '-pix_fmt', 'yuv420p', video]);
  const saved = join(folder, 'saved');
  const options = { userDataDir: join(folder, 'data'), args: [`--qx-smoke-output-dir=${saved}`] };

  const first = await startApp(options);
  const { page } = first;
  const { keyboard } = page;
  await page.evaluate(
    async (sample, videoPath) => {
      const { path, playbackUrl } = await qxDesktop!.shorts.inspectVideo({ videoPath });
      const source = { ...sample.source!, path, playbackUrl, durationSeconds: 12, width: 320, height: 180 };
      await qxDesktop!.project.create({ id: sample.id, name: sample.name, project: { ...sample, source } });
    },
    sampleProject,
    video,
  );
  await page.reload();
  await page.locator('::-p-text(바다)').click();
  await page.locator('::-p-aria(재생)').wait();
  const second = async () => {
    await keyboard.down('Shift');
    await keyboard.press('ArrowRight');
    await keyboard.up('Shift');
  };

  // The first cut ends after two of its five seconds.
  await second();
  await second();
  await keyboard.press('KeyW');
  await keyboard.down('Control');
  await keyboard.press('KeyE');
  await keyboard.up('Control');
  await page.locator('::-p-text(영상을 다 만들었어요)').setTimeout(60_000).wait();
  const films = readdirSync(saved);
  expect(films).toEqual(['바다.mp4']);
  expect(Number(streamsOf(join(saved, films[0]!))[0]!.duration)).toBeCloseTo(7, 0);

  await second();
  await keyboard.press('KeyS');
  await first.quit();

  const again = await startApp(options);
  const answer = await again.page.evaluate(() => qxDesktop!.project.load({ id: 'project' }));
  const cuts = [
    [0, 2],
    [5, 6],
    [6, 10],
  ].map(([sourceStart, sourceEnd]) => expect.objectContaining({ sourceStart, sourceEnd }));
  expect(answer).toMatchObject({ project: { clips: [{ exportedAt: expect.any(String), segments: cuts }] } });
  await again.quit();
});
