// `QX_PICTURES=folder` keeps pictures, `QX_WINDOW=1280x680` sets the window's size.
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { delimiter, join, resolve } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { heldUpright } from '#media/testing/held-upright.ts';
import { distanceToFilm } from './film-frame.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';
import { streamsOf } from './short.ts';
import { soon } from './soon.ts';

const BESIDE_THE_STAGE = { x: 40, y: 200 };

/** Creates a file of every supported kind and an unsupported one. Moving pictures change colour five times a second. */
async function makeFiles(folder: string) {
  const at = (name: string) => join(folder, name);
  const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', ...args]);
  const drawn = (shapes: string) => sharp(Buffer.from(`<svg width="320" height="240">${shapes}</svg>`));
  const halves = '<path d="M0 0h320v240H0z" fill="#246"/><path d="M0 0h120v240H0z" fill="#fc8"/>';
  await drawn(halves).blur(4).withMetadata({ orientation: 6 }).toFile(at('turned.jpg'));
  const discs = ['red', 'lime', 'blue', 'white', 'black', 'cyan', 'yellow'].map((colour) =>
    drawn(`<circle cx="160" cy="120" r="110" fill="${colour}"/>`).png().toBuffer(),
  );
  const frames = await Promise.all(discs);
  const moving = () => sharp(frames, { join: { animated: true } });
  await moving()
    .gif({ delay: frames.map(() => 200) })
    .toFile(at('moving.gif'));
  frames.reverse();
  await moving()
    .webp({ delay: frames.map(() => 200) })
    .toFile(at('moving.webp'));
  ffmpeg(
    'smptehdbars=s=320x180:r=30:d=2',
    '-vf',
    'gblur=sigma=3',
    '-colorspace',
    'bt709',
    '-pix_fmt',
    'yuv420p',
    at('phone.mp4'),
  );
  heldUpright(at('phone.mp4'));
  ffmpeg('sine=f=880:d=3', at('봄 노래.mp3'));
  writeFileSync(at('notes.txt'), 'text');
  const font = resolve('node_modules/pretendard/dist/web/static/woff2-subset/Pretendard-Thin.subset.woff2');
  return [
    ...['turned.jpg', 'moving.gif', 'moving.webp', 'phone.mp4', '봄 노래.mp3', 'notes.txt'].map(at),
    font,
  ];
}

type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Opens a clip of three seconds. The system's file dialog always picks the photo. */
async function startWalk() {
  const folder = newFolder('library');
  const files = await makeFiles(folder);
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${files[0]}'\n`, { mode: 0o755 });
  const app = await startApp({
    args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`],
    env: { PATH: folder + delimiter + process.env.PATH },
  });
  const { page } = app;
  const { goTo } = handsOn(app);
  await openEditor(
    app,
    makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast', '-crf', '12'),
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '바다',
      segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 3 }],
    },
    { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd', layout: 'original-fit' } },
  );
  await sizeWindow(app);
  const design = async () => (await storedProject(app)).clips[0]!.design;
  const inRow = (name: string, button: string) =>
    page.locator(`li[aria-label="${name}"] ::-p-aria(${button}[role="button"])`).click();
  const home = async () => {
    await page.evaluate(() => (document.activeElement as HTMLElement).blur());
    await goTo(0);
  };
  return { app, page, folder, files, design, inRow, home, ...handsOn(app) };
}

/** Drops files of all kinds beside the stage. */
async function fillShelf({ files, drop, sees, press, picture }: Walk) {
  await press('보관함', 'tab');
  await sees('아직 넣은 파일이 없어요');
  await picture('empty');
  await press('대본', 'tab');
  await drop(files, BESIDE_THE_STAGE);
  await sees('글꼴 1개 · 보관함에 5개 · 1개 못 넣음 — 이미지, 영상, 음악, 글꼴 파일만');
  await sees('240×320');
  await sees('0:02 · 180×320');
  await picture('shelf');
}

/** Uses each file from its row, and one by dropping it on the stage. */
async function useEach({ page, files, design, inRow, home, drop, sees, press, picture }: Walk) {
  await inRow('봄 노래', '들어 보기');
  await inRow('봄 노래', '배경음으로');
  await inRow('Pretendard Thin', '제목 글꼴로');
  await inRow('Pretendard Thin', '자막 글꼴로');
  await inRow('phone', '앞에 붙이기');
  await inRow('phone', '뒤에 붙이기');
  await inRow('turned', '배경');
  await inRow('turned', '로고');
  await sees('로고로 넣었어요');
  await picture('in use');
  for (const name of ['phone', 'moving']) {
    await home();
    await press('보관함', 'tab');
    await inRow(name, '화면에 넣기');
  }
  await press('요소 목록으로');
  await press('이미지');
  await picture('picker');
  await home();
  const frame = (await (await page.$('[data-stage-frame]'))!.boundingBox())!;
  await drop(files[1]!, { x: frame.x + frame.width / 4, y: frame.y + frame.height * 0.8 });
  await sees('넣었어요 · 화면에 1개');
  await picture('dropped on the stage');
  await expect.poll(design, soon).toMatchObject({
    bgm: { id: 'user:봄 노래.mp3' },
    title: { fontFamily: 'Pretendard Thin' },
    captionFontFamily: 'Pretendard Thin',
    brand: { markPath: expect.stringContaining('brand-mark') },
    layers: [
      { kind: 'video', to: 2 },
      { animated: { frames: 35 } },
      { animated: { frames: 35 }, x: expect.closeTo(0.08, 1) },
    ],
  });
}

/** Finds in the film what the stage shows, with the cards before and after it. */
async function compareWithFilm({ page, folder, home, sees, press, chord, goTo }: Walk) {
  await press('요소 목록으로');
  await chord('e');
  await sees('영상을 다 만들었어요');
  const film = join(folder, 'saved', readdirSync(join(folder, 'saved'))[0]!);
  expect(Number(streamsOf(film)[0]!.duration)).toBeCloseTo(2 + 3 + 2, 1);
  await home();
  await goTo(1);
  const others = async () => (await distanceToFilm(page, createMediaProtocolUrl(film), 60 + 30)).others;
  // Percent. The edges of the thin letters differ slightly; a disc of the wrong colour would make 3.
  await expect.poll(others, soon).toBeLessThan(1.5);
}

/** Chooses a thumbnail by the system's file dialog, which the test can only replace on Linux. */
async function chooseThumbnail({ sees, press, picture }: Walk) {
  await press('마무리', 'tab');
  if (process.platform === 'linux') {
    await press('이미지 고르기');
    await sees('썸네일로 골랐어요');
  }
  await picture('finish');
}

/**
 * A removed video stays on the disk while a clip uses it. A removed font goes to the trash, and the clip gets the
 * default one.
 */
async function removeUsed({ design, inRow, sees, press, picture }: Walk) {
  await press('보관함', 'tab');
  for (const name of ['phone', 'Pretendard Thin']) {
    await inRow(name, `${name} 지우기`);
    await picture('armed');
    await press('정말 지우기');
  }
  await sees('기본 글꼴로 바뀌었어요');
  await expect.poll(design, soon).not.toHaveProperty('captionFontFamily');
  expect(existsSync((await design()).intro!.videoPath)).toBe(true);
  await press('보관함에 되돌리기');
  await inRow('phone', '앞에 붙이기');
}

test('dropped files land on the shelf, each is used from there, and the film shows what the stage does', async () => {
  const walk = await startWalk();
  await fillShelf(walk);
  await useEach(walk);
  await compareWithFilm(walk);
  await chooseThumbnail(walk);
  await removeUsed(walk);
  await walk.app.quit();
});
