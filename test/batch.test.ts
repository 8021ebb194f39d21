import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { openEditor } from './sea-editor.ts';
import { soon } from './soon.ts';
import { makeSmallVideo, THREE_CLIPS, TITLES } from './three-clips.ts';

const FILES = TITLES.map((title, place) => `0${place + 1}-${title}.mp4`);

function filmsIn(saved: string): string[] {
  const names = existsSync(saved) ? readdirSync(saved) : [];
  return names.filter((name) => name.endsWith('.mp4')).sort();
}

type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Starts the application, which saves films in the folder `saved`. */
async function startWalk(saved: string, userDataDir?: string) {
  const app = await startApp({ args: [`--qx-smoke-output-dir=${saved}`], userDataDir });
  const { page } = app;
  const thumbs = (count: number) =>
    page.waitForFunction(
      (wanted) =>
        [...document.querySelectorAll<HTMLImageElement>('main img')].filter((img) => img.naturalWidth === 360)
          .length === wanted,
      soon,
      count,
    );
  return {
    app,
    page,
    saved,
    voice: join(app.userDataDir, 'tts', 'voice.wav'),
    ...handsOn(app),
    thumbs,
    text: () => page.evaluate(() => document.body.textContent),
  };
}

/**
 * Makes three clips at once. The second lacks its narration, and the third lacks files that a film can do without.
 */
async function makeWithGaps({ app, saved, voice, sees, press, picture }: Walk, folder: string) {
  await openEditor(
    app,
    makeSmallVideo(folder),
    ...THREE_CLIPS,
    { type: 'set-design', clipId: 'c1', design: { narration: { path: voice, from: 0, volume: 1 } } },
    {
      type: 'set-design',
      clipId: 'c2',
      design: {
        outro: { enabled: true, videoPath: join(folder, 'gone.mp4') },
        thumbnail: { enabled: true, imagePath: join(folder, 'gone.png') },
        brand: { markPath: join(folder, 'gone.png') },
      },
    },
  );
  await sizeWindow(app);
  await press('다르게 내보내기');
  await picture('menu');
  await press('모든 클립을 영상으로', 'menuitem');
  await sees('2편을 만들었고, 1편은 만들지 못했어요');
  await sees('나레이션 소리가 지워졌어요');
  for (const lost of ['뒤 영상을', '썸네일 이미지를', '로고를'])
    await sees(`${lost} 읽을 수 없어서 빠졌어요`);
  await picture('one failed');
  expect(filmsIn(saved)).toEqual([FILES[0], FILES[2]]);
}

/** The batch survives leaving the editor. Its project is then read from the disk. */
async function makeRest({ app, saved, voice, keyboard, sees, press, picture }: Walk) {
  await keyboard.press('Escape');
  await picture('put away');
  await press('홈으로');
  await sees('만든 영상');
  await picture('home');
  await press('못 만든 영상 1편');
  mkdirSync(join(app.userDataDir, 'tts'), { recursive: true });
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=0.5', voice]);
  await press('모래성 다시 하기');
  await sees('영상 3편을 다 만들었어요');
  expect(filmsIn(saved)).toEqual(FILES);
}

/** Finds a film that was moved meanwhile. */
async function findMoved({ thumbs, sees, press, picture }: Walk) {
  await press('만든 영상');
  await sees('파일이 옮겨졌거나 지워졌어요');
  await thumbs(2);
  await picture('gone');
  await press('다시 찾기');
  await sees('파일을 다시 찾았어요');
  await thumbs(3);
}

/** Looks at a film, and hides it from the list, which leaves its file alone. */
async function hideOne({ page, saved, thumbs, press, picture }: Walk) {
  await press('모래성 자세히');
  await press('만든 영상');
  await press('모래성 자세히');
  await picture('detail');
  await press('목록으로');
  await page.waitForFunction(() => document.activeElement?.ariaLabel === '모래성 자세히');
  await press('목록에서 숨기기');
  await thumbs(2);
  await press('되돌리기');
  await thumbs(3);
  await press('목록에서 숨기기');
  await thumbs(2);
  expect(existsSync(join(saved, FILES[1]!))).toBe(true);
}

/** The mark of an exported clip survives a restart, until the clip is edited. */
async function findMarks({ page, press, text }: Walk) {
  await press('작업 열기');
  await press('클립');
  await page.waitForFunction(() => document.querySelectorAll('svg[aria-label]').length >= 3);
  expect(await text()).not.toContain('만든 뒤 고침');
  await page.keyboard.press('Escape');
  await press('홈으로');
}

/** Fills a broken list again from a folder of films, and keeps the old file. */
async function importFilms({ app, saved, thumbs, sees, press, picture, text }: Walk) {
  const list = join(app.userDataDir, 'export-library.json');
  writeFileSync(list, '{"version":1,"entr');
  await press('만든 영상');
  await sees('목록 파일이 망가져서');
  // This run has no server, so nothing may offer a review link.
  expect(await text()).not.toContain('공유 링크');
  await picture('broken');
  renameSync(join(saved, 'library-relink'), join(saved, 'library-import'));
  writeFileSync(join(saved, 'library-import', 'no video.mp4'), 'text');
  await press('폴더에서 가져오기');
  await sees('2개 가져오기');
  await picture('import');
  await press('2개 가져오기');
  await sees('1개를 가져왔고, 1개는 가져오지 못했어요');
  await thumbs(1);
  const backup = readdirSync(app.userDataDir).find((name) => /^export-library\.json\..+\.bak$/.test(name));
  expect(readFileSync(join(app.userDataDir, backup!), 'utf8')).toBe('{"version":1,"entr');
}

test('three clips with one press, the second fails and is made again; the library has them after a restart', async () => {
  const folder = newFolder('batch');
  const saved = join(folder, 'saved');
  const walk = await startWalk(saved);
  await makeWithGaps(walk, folder);
  await makeRest(walk);
  await walk.app.quit();

  mkdirSync(join(saved, 'library-relink'));
  renameSync(join(saved, FILES[0]!), join(saved, 'library-relink', 'moved.mp4'));
  const again = await startWalk(saved, walk.app.userDataDir);
  await sizeWindow(again.app);
  await findMoved(again);
  await hideOne(again);
  await findMarks(again);
  await importFilms(again);
  await again.app.quit();
}, 240_000);

test('a batch that is killed with the application offers the rest, and writes no film twice', async () => {
  const folder = newFolder('killed-batch');
  const saved = join(folder, 'saved');
  const { app, press, sees } = await startWalk(saved);
  await openEditor(app, makeSmallVideo(folder), ...THREE_CLIPS);
  await sizeWindow(app);
  await press('다르게 내보내기');
  await press('모든 클립을 영상으로', 'menuitem');
  await sees('영상 만드는 중 2/3');
  app.child.kill('SIGKILL');
  await app.ended;

  const again = await startWalk(saved, app.userDataDir);
  await sizeWindow(again.app);
  const left = TITLES.length - filmsIn(saved).length;
  await again.press(`못 만든 영상 ${left}편`);
  await again.picture('offered');
  await again.press(left > 1 ? `남은 ${left}편 다시 하기` : `${TITLES[2]} 다시 하기`);
  await again.sees('영상 3편을 다 만들었어요');
  expect(filmsIn(saved)).toEqual(FILES);
  await again.app.quit();
}, 240_000);
