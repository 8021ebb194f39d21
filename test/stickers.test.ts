/** Adds stickers, emoji and backgrounds with their pickers, and checks them in the film. */
import { basename, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ImageLayer } from '#shared/project/project-types.ts';
import { distanceToFilm, filmOf } from './film-frame.ts';
import { FOUNTAIN } from './fixtures/stand-in/emoji.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';
import { soon } from './soon.ts';

type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Opens a clip without a network, until `reconnect` is called. */
async function startWalk() {
  const folder = newFolder('stickers');
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const reconnect = standIn.fail('/*', 'drop');
  const app = await startApp({
    args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`],
    env: { QX_DEV_ASSET_HOST: standIn.baseUrl },
  });
  const { page } = app;
  const { press, picture, chord } = handsOn(app);
  const { id } = await openEditor(
    app,
    makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast'),
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '클립',
      segments: [{ id: 'a', sourceStart: 0, sourceEnd: 2 }],
    },
    { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd' } },
  );
  await sizeWindow(app);
  const saved = async () => {
    await chord('s');
    return storedProject(app, id);
  };
  const layerFiles = async () =>
    ((await saved()).clips[0]!.design.layers ?? []).map((layer) => basename((layer as ImageLayer).path));
  const cell = (name: string) => page.locator(`[data-sticker-grid] [aria-label="${name}"]`);
  /** Adds a sticker, waits for its settings, and opens the picker again. */
  const put = async (name: string) => {
    await cell(name).click();
    await page.waitForSelector('[data-sticker-grid]', { hidden: true, ...soon });
    await picture(name);
    await press('요소 목록으로');
    await press('스티커');
  };
  const search = (text: string) => page.locator('::-p-aria(스티커와 이모지 찾기)').fill(text);
  return { app, page, standIn, reconnect, saved, layerFiles, cell, put, search, ...handsOn(app) };
}

/** Adds a background, music and two stickers, which need no network. Emoji do. */
async function useBuiltIn({ page, layerFiles, cell, put, sees, press, picture }: Walk) {
  await press('화면', 'tab');
  await picture('before a background');
  await press('노을');
  await picture('background');
  await press('소리', 'tab');
  await page.locator('[aria-label="모든 곡"] [aria-label="미러볼"]').click();
  await press('요소', 'tab');
  await press('스티커');
  await picture('built-in');
  await put('구독');
  await put('땀방울');

  await press('이모지', 'radio');
  await sees('인터넷에 연결돼야 이모지가 보여요');
  // The notice disappears after five seconds, so waiting for it begins before the click.
  await Promise.all([sees('이모지를 받지 못했어요'), cell('활짝 웃는 얼굴').click()]);
  await picture('offline');
  await expect.poll(layerFiles, soon).toEqual(['a001-subscribe.png', 'emoji_uqx-sweat.png']);
}

/** Finds emoji by their group and their name, of which one isn't there. */
async function addEmoji({
  page,
  standIn,
  reconnect,
  layerFiles,
  cell,
  put,
  search,
  sees,
  press,
  picture,
}: Walk) {
  reconnect();
  await press('다시');
  await page.waitForSelector('[data-sticker-grid] img', soon);
  await picture('emoji');
  await press('깃발');
  await cell('격자 무늬 깃발').wait();
  const cells = new Set(standIn.requests('/gh/*').map(({ path }) => path));
  expect(cells.size, 'only what is in sight').toBeLessThan(200);
  await search('고양이');
  await picture('search');
  await put('고양이 얼굴');
  await press('움직임', 'radio');
  await press('사람');
  await press('갈색 피부');
  await picture('tones');
  await Promise.all([sees('지금은 이 이모지를 받을 수 없어요'), cell('흔드는 손').click()]);
  expect(standIn.requests('/npm/*').at(-1)!.path).toMatch(/1f44b-1f3fd\.webp$/);
  await search(FOUNTAIN.name);
  await put(FOUNTAIN.name);
  await expect
    .poll(async () => (await layerFiles()).slice(2), soon)
    .toEqual(['emoji_u1f431.png', 'emoji_u26f2.png']);
}

/** Finds everything in the film, as the stage shows it. */
async function compareWithFilm({ page, saved, keyboard }: Walk) {
  const project = await saved();
  expect(project.clips[0]!.design).toMatchObject({
    layout: 'original-fit',
    background: { path: expect.stringMatching(/sunset\.png$/) },
    bgm: { id: 'qx-disco-mirror-ball.ogg' },
    layers: [{}, { animated: { frames: 25 } }, {}, { animated: { fps: 25 } }],
  });
  const film = await filmOf(page, project, 'clip');
  expect(film.warnings ?? []).toEqual([]);
  await keyboard.press('Home');
  for (let frame = 0; frame < 27; frame += 1) await keyboard.press('ArrowRight');
  await expect
    .poll(() => distanceToFilm(page, film.outputUrl, 27), soon)
    .toMatchObject({
      mean: expect.toSatisfy((levels) => levels < 6),
      // A film that is off by one frame would differ by more than one percent.
      others: expect.toSatisfy((percent) => percent < 0.8),
    });
}

test('without a network the built-in pictures make a film, and with one the emoji join them', async () => {
  const walk = await startWalk();
  await useBuiltIn(walk);
  await addEmoji(walk);
  await compareWithFilm(walk);
  await walk.app.quit();
});
