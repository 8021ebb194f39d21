import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { fingerprintFile } from '#projects/fingerprint.ts';
import { projectDir } from '#projects/project-id.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Design } from '#shared/project/project-types.ts';
import { MASK_DIR } from '#vision/masks/person-mask.ts';
import { writeDiscMask } from '#vision/testing/disc-mask.ts';
import { distanceToFilm, filmAndStopAt, filmOf } from './film-frame.ts';
import { handsOn } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';

const clipOf = (clipId: string, design: Design): EditCommand[] => [
  {
    type: 'add-clip',
    clipId,
    title: clipId,
    segments: [{ id: `${clipId} 1`, sourceStart: 1, sourceEnd: 1.6 }],
  },
  { type: 'set-design', clipId, design: { renderQuality: 'hd', endFade: false, ...design } },
];

const LOOKS: Record<string, Design> = {
  'round, bordered, blurred behind': {
    layout: 'square-title',
    background: { kind: 'color', color: 'ivory' },
    videoCard: { round: true, border: 'auto' },
    personBlur: { mode: 'blur', amount: 100 },
  },
  'soft, grey behind': {
    layout: 'original-fit',
    aspect: '16:9',
    mirror: true,
    videoCard: { soft: true },
    personBlur: { mode: 'mono', amount: 100 },
  },
  'in glass, dim behind': {
    layout: 'square-title',
    background: { kind: 'color', color: 'navy' },
    videoCard: { frame: 'glass' },
    personBlur: { mode: 'dim', amount: 80 },
  },
  'in a phone, after a face': {
    layout: 'bottom-info',
    background: { kind: 'color', color: 'white' },
    videoCard: { frame: 'phone' },
    faceFollow: 'track',
    // The brand mark must be drawn above this text.
    layers: [
      {
        id: 'cover',
        kind: 'text',
        text: '가나다라',
        x: 0.6,
        y: 0.02,
        size: 120,
        color: 'ink',
        box: 'green',
        from: 0,
        to: 1,
      },
    ],
  },
};

test('cards, person looks and the mark stand on the stage as in the film', async () => {
  const folder = newFolder('place');
  const video = makeVideo(join(folder, 'sea.mp4'), '-t', '2', '-preset', 'ultrafast', '-crf', '12');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`] });
  const { page, userDataDir } = app;
  const markPath = join(userDataDir, 'assets', 'brand-mark', 'mark.png');
  mkdirSync(join(markPath, '..'), { recursive: true });
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'color=magenta:s=90x60',
    '-frames:v',
    '1',
    markPath,
  ]);
  const faced = 'in a phone, after a face';
  const face = { cx: 0.2, cy: 0.7, h: 0.12, aspect: 1.7778 };
  const project = await openEditor(
    app,
    video,
    // Opens a clip without a person mask first. Otherwise the application would make a mask before the test has written
    // its own.
    ...Object.entries(LOOKS)
      .toReversed()
      .flatMap(([name, design]) => clipOf(name, design)),
    { type: 'set-segment-faces', clipId: faced, faces: { [`${faced} 1`]: face } },
    { type: 'set-brand', clipId: faced, brand: { markPath, markPx: 200 } },
  );
  const { picture } = handsOn(app);
  expect(await filmOf(page, project, 'soft, grey behind')).toMatchObject({
    warnings: ['person-mask-missing'],
  });
  const fingerprint = await fingerprintFile(project.source!.path);
  writeDiscMask(
    join(projectDir(join(userDataDir, 'projects'), project.id), MASK_DIR),
    { fingerprint, start: 0, end: 2, fps: 30, frames: 60, width: 640, height: 360 },
    '8*N',
  );

  const frame = 6;
  for (const name of Object.keys(LOOKS).reverse()) {
    const film = await filmAndStopAt(page, project, name, frame);
    expect(film).not.toHaveProperty('warnings');
    await picture(name);
    await expect
      .poll(() => distanceToFilm(page, film.outputUrl, frame), { message: name })
      .toMatchObject({
        mean: expect.toSatisfy((levels) => levels < 4),
        others: expect.toSatisfy((percent) => percent < 0.8),
      });
  }
  await app.quit();
});

test('the free box and two frames are set on the stage, each drag as one step', async () => {
  const video = makeVideo(join(newFolder('place'), 'sea.mp4'), '-t', '2', '-preset', 'ultrafast');
  const app = await startApp();
  const { page } = app;
  const { id } = await openEditor(app, video, ...clipOf('free', { layout: 'original-fit' }));
  const { press, sees, picture } = handsOn(app);
  const saved = () =>
    expect.poll(async () => (await storedProject(app, id)).clips[0]!.design, { timeout: 15_000 });
  /** Drags the middle of an element by these shares of the frame. */
  const drag = async (selector: string, across: number, down: number) => {
    const frame = (await (await page.$('main canvas'))!.boundingBox())!;
    const { x, y, width, height } = (await (await page.waitForSelector(selector))!.boundingBox())!;
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2 + across * frame.width, y + height / 2 + down * frame.height, {
      steps: 4,
    });
    await page.mouse.up();
  };
  await page.setViewport({ width: 1440, height: 900 });
  await press('화면', 'tab');
  await press('자유 배치', 'switch');
  await press('소리 파형', 'switch');

  // The left edge of the video snaps to the edge of the frame.
  await drag('[aria-label^="영상 상자"]', -0.09, -0.2);
  await saved().toMatchObject({ videoPlace: { x: 0.4, y: expect.closeTo(0.3, 1), size: 0.8 } });
  await page.keyboard.press('ArrowRight');
  await saved().toMatchObject({ videoPlace: { x: 0.41 } });
  await drag('[data-corner="se"]', -0.2, -0.06);
  await saved().toMatchObject({ videoPlace: { size: expect.closeTo(0.36, 1) } });
  await picture('free box');
  await press('되돌리기');
  await saved().toMatchObject({ videoPlace: { x: 0.41, size: 0.8 } });

  await press('위아래 두 화면', 'switch');
  await sees('두 화면일 때는 자유 배치를 쓸 수 없어요');
  await drag('[aria-label^="위 화면"]', -0.3, 0);
  await drag('[title="끌어서 위아래 비율 바꾸기"]', 0, 0.1);
  await saved().toMatchObject({
    dualFrame: { split: 0.6, top: { alignX: expect.closeTo(31, -1) }, bottom: { alignX: 100 } },
  });
  await page.setViewport({ width: 1280, height: 680 });
  await picture('two frames');

  await press('위아래 두 화면', 'switch');
  await press('정사각형');
  for (const option of ['부드럽게', '유리 틀', '둥근 모서리']) await press(option);
  await saved().toHaveProperty('videoCard', { round: true, soft: true });
  await picture('card');
  await page.locator('::-p-aria(확대[role="slider"])').hover();
  await drag('[title^="원본에서 보이는 곳"]', -0.5, 0);
  await saved().toMatchObject({ videoAlignX: 0 });
  await picture('window on the source');
  await app.quit();
});
