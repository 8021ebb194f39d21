import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectDir } from '#projects/project-id.ts';
import { readPersonMaskMetas } from '#vision/masks/mask-files.ts';
import { hasFrameTimes, MASK_DIR } from '#vision/masks/person-mask.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { openEditor, storedProject } from './sea-editor.ts';
import { soon } from './soon.ts';

/** A man between black bars, with a subtitle burned in. The video has few frames, at an uneven rate. */
function makeSource(path: string): string {
  const subtitle = `drawtext=fontfile=build/assets/fonts/Pretendard-Bold.otf:text='오늘은 세 가지를 알려 드릴게요':fontsize=48:fontcolor=white:borderw=3:x=(w-tw)/2:y=540`;
  const filter = `fps=5,select='not(eq(n,3))',scale=1280:720,crop=1280:560,pad=1280:720:0:80,${subtitle}`;
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-t', '6', '-i', 'assets/sample/ko-info.mp4', '-vf', filter],
    ...['-fps_mode', 'vfr', '-preset', 'ultrafast', path],
  ]);
  return path;
}

test('masks are begun for the look, stopped, and finished for a film; bars and subtitles are found', async () => {
  const folder = newFolder('masks');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${folder}`] });
  const { page } = app;
  const { id } = await openEditor(
    app,
    makeSource(join(folder, 'source.mp4')),
    {
      type: 'add-clip',
      clipId: 'clip',
      title: 'clip',
      segments: [
        { id: 'first', sourceStart: 0, sourceEnd: 1 },
        { id: 'second', sourceStart: 4, sourceEnd: 5 },
      ],
    },
    {
      type: 'set-design',
      clipId: 'clip',
      design: { renderQuality: 'hd', layout: 'original-fit', endFade: false },
    },
  );
  await sizeWindow(app);
  const { sees, press, picture } = handsOn(app);
  const dir = join(projectDir(join(app.userDataDir, 'projects'), id), MASK_DIR);
  const design = async () => (await storedProject(app, id)).clips[0]!.design;

  await press('화면', 'tab');
  await press('찾아서 잘라내기');
  await expect
    .poll(design, soon)
    .toMatchObject({ sourceCrop: { y: expect.closeTo(0.11), h: expect.closeTo(0.78) } });

  // Clicks the stop button as soon as it appears. On a fast machine a later click would miss it.
  const stopped = page.waitForFunction(
    () => {
      const stop = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === '그만');
      stop?.click();
      return stop;
    },
    { ...soon, polling: 'mutation' },
  );
  await press('흑백', 'radio');
  await stopped;
  await sees('사람 찾기를 멈췄어요');
  await picture('stopped');

  await press('영상 만들기');
  await expect.poll(() => readdirSync(folder), { timeout: 120_000 }).toContain('clip.mp4');
  expect(await page.evaluate(() => document.body.textContent)).not.toMatch(/멈췄어요|찾아 두지 않은/);
  await picture('grey behind');
  const masks = await readPersonMaskMetas(dir);
  expect(readdirSync(dir)).toHaveLength(4);
  expect(masks.map(hasFrameTimes)).toEqual([true, true]);
  const { path, frames } = masks.find(({ start }) => start === 0)!;
  const coarse = [
    '-v',
    'error',
    '-f',
    'image2pipe',
    '-i',
    path,
    '-vf',
    'scale=5:3:flags=area',
    '-f',
    'rawvideo',
    '-',
  ];
  const levels = execFileSync('ffmpeg', coarse);
  expect(levels).toHaveLength(frames * 15);
  expect([levels[5], levels[7], levels[9]].map((level) => level! > 128)).toEqual([false, true, false]);

  await press('요소', 'tab');
  await press('자막 가림');
  // The cover found the subtitle. If it hadn't, it would lie at the default place.
  await expect.poll(design, soon).toMatchObject({
    layers: [
      { kind: 'blur', x: expect.closeTo(0.22, 1), y: expect.closeTo(0.56, 1), w: expect.closeTo(0.56, 1) },
    ],
  });
  await picture('covered');
  // A new layout moves the picture, and the cover moves with it.
  await press('화면', 'tab');
  await press('꽉 차게');
  await expect.poll(design, soon).toMatchObject({
    layers: [{ x: expect.closeTo(0, 2), w: expect.closeTo(1, 2), y: expect.closeTo(0.74, 1) }],
  });
  await picture('covered full');
  await app.quit();
}, 300_000);
