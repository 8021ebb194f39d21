import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { distanceToFilm, filmOf } from './film-frame.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';
import { soon } from './soon.ts';

const folder = newFolder('fonts');
/** The path of a font file that holds a part of one family's letters. The last part has the Latin letters. */
const webFont = (part: number) =>
  resolve(
    `node_modules/pretendard/dist/web/variable/woff2-dynamic-subset/PretendardVariable.subset.${part}.woff2`,
  );

test('a downloaded and a dropped font are on the stage at once, as in the film, and a look is kept', async () => {
  const standIn = await startStandIn();
  const app = await startApp({
    args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`],
    env: { QX_DEV_ASSET_HOST: standIn.baseUrl },
  });
  const { page } = app;
  const { press, sees, picture, goTo, chord, drop, keyboard } = handsOn(app);
  // The title mixes Latin and Korean letters, so a font that holds only some of them shows. At 30
  // frames a second the clip has 45 frames, enough for frame 30, which `isAsInFilm` compares.
  const { id } = await openEditor(
    app,
    makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast', '-crf', '12'),
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '첫째',
      segments: [{ id: 'a', sourceStart: 0, sourceEnd: 1.5 }],
    },
    { type: 'set-title', clipId: 'clip', title: { line1: 'Wavy Mood', line2: '뷁 바다 하루', scale: 150 } },
    { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd', endFade: false } },
  );
  await sizeWindow(app);
  // Saves by the keyboard before reading, so each round of a poll stores the current state again
  // instead of rereading an old one.
  const saved = async () => {
    await chord('s');
    return storedProject(app, id);
  };
  const savedDesign = () => expect.poll(async () => (await saved()).clips[0]!.design, soon);
  // The order matters: the film is made from the stored project, so the font must have arrived
  // there first. The film is made once, while the stage is polled, as it may still be loading the
  // font.
  const isAsInFilm = async (fontFamily: string) => {
    await savedDesign().toMatchObject({ title: { fontFamily } });
    const film = await filmOf(page, await saved(), 'clip');
    await expect
      .poll(async () => (await distanceToFilm(page, film.outputUrl, 30)).others, soon)
      .toBeLessThan(0.35);
  };
  /** Clicks by script, since the panel may still be scrolling. */
  const pressCard = async (name: string) =>
    (await page.locator(`::-p-aria(${name}[role="button"])`).waitHandle()).evaluate((card) =>
      (card as HTMLElement).click(),
    );
  // Measures the list anew at each drop and aims at a point inside it, 100 to the right of and 200
  // below its corner.
  const dropOnList = async (path: string) => {
    const { x, y } = (await (await page.locator('[aria-label="글꼴 목록"]').waitHandle()).boundingBox())!;
    await drop(path, { x: x + 100, y: y + 200 });
  };

  // Second 1 is the moment that frame 30 of the film shows.
  await goTo(1);
  await press('제목', 'tab');
  await page.locator('button[aria-label^="글꼴:"]').click();
  await picture('choices');
  await press('글꼴 더 보기');
  await picture('list');
  await keyboard.type('pretendard thin');
  // Only one request fails, so the first press reports the error and the second press on the same
  // card succeeds.
  standIn.fail('/npm/*', { body: 'no font' }, 1);
  await press('프리텐다드 실처럼');
  await sees('글꼴을 받지 못했어요');
  await picture('failed');
  await press('프리텐다드 실처럼');
  await isAsInFilm('Pretendard Thin');

  await dropOnList(resolve('package.json'));
  await sees('파일만 넣을 수 있어요');
  await dropOnList(webFont(91));
  await sees('글꼴을 넣었어요');
  await press('Pretendard Variable');
  await isAsInFilm('Pretendard Variable');
  await picture('mine');
  // The new file replaces the first one, whose letters the stage must no longer use.
  await dropOnList(webFont(0));
  await sees('한글이 없는 글꼴');
  // Both files give the same family name, so the stored design can't tell them apart. Only the
  // comparison with the film notices letters left over from the first file.
  await isAsInFilm('Pretendard Variable');
  await picture('replaced');
  await keyboard.press('Escape');

  await press('☆ 내 스타일로 담기');
  await page.locator('li img[src^="data:image/png"]').wait();
  await press('9개 더 보기');
  await pressCard('낙서');
  await sees('글꼴을 받지 못했어요');
  // A look whose font can't be fetched must leave no `fontFamily` at all, neither its own nor the
  // Pretendard Variable from before.
  await savedDesign().toMatchObject({
    title: expect.not.objectContaining({ fontFamily: expect.anything() }),
  });
  await picture('looks');
  await pressCard('내 스타일 1');
  // The scale of 150 was set when the clip was made, so its return shows that the look kept more
  // than the font.
  await savedDesign().toMatchObject({ title: { fontFamily: 'Pretendard Variable', scale: 150 } });
  await picture('kept');
  // The first press only asks; the second one removes the look.
  await pressCard('내 스타일 1 빼기');
  await sees('정말');
  await pressCard('내 스타일 1 빼기');
  await sees('☆ 내 스타일로 담기');
  await app.quit();
  await standIn.close();
});
