import { readdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { ImageLayer } from '#shared/project/project-types.ts';
import { CORNER, elementsTab, PICKED } from './elements-tab.ts';
import { distanceToFilm } from './film-frame.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder, startApp } from './harness.ts';
import { layerCases } from './layer-frames.ts';
import { makeVideo, openEditor, storedProject, storeProject } from './sea-editor.ts';
import { soon } from './soon.ts';

/** Returns the clips as they are stored on the disk. */
const savedClips = async (app: App) => (await storedProject(app)).clips;

type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Opens a clip of four seconds. `files` are a picture and a video that aren't in the library yet. */
async function startWalk() {
  const folder = newFolder('elements');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`] });
  const { kinds } = layerCases(folder);
  const files = [kinds.picture, kinds.video].map((layer) => (layer as ImageLayer).path);
  await openEditor(
    app,
    makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast', '-crf', '12'),
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '바다',
      segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 4 }],
    },
    { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd' } },
  );
  await sizeWindow(app);
  const byKind = async () => {
    const [clip] = await savedClips(app);
    return Object.fromEntries(clip!.design.layers!.map((layer) => [layer.kind, layer]));
  };
  const saved = () => expect.poll(byKind, soon);
  const { field, done } = elementsTab(app);
  return { app, page: app.page, folder, files, saved, field, done, ...handsOn(app) };
}

/** Drops a picture and a video on the library, and puts both into the clip. */
async function addFiles({ page, files, field, done, drop, sees, press, drag }: Walk) {
  const pick = async (card: string, size: string) => {
    await press(card);
    await page.locator(`[role="tabpanel"] button[aria-label*="${size}"]`).click();
  };
  await press('보관함', 'tab');
  await sees('아직 넣은 파일이 없어요');
  await drop(files, { x: 40, y: 200 });
  await sees('보관함에 2개');
  await press('요소', 'tab');
  await pick('이미지', '300×200');
  await press('동그랗게', 'switch');
  await drag(PICKED, -50, 90);
  await done('picture');
  await pick('영상', '320×180');
  // The playhead followed the new picture to a place between two frames.
  await drag(CORNER, -50, -28);
  await drag(PICKED, 40, 90);
  await field('시작 위치').fill('0.2');
  await done('video');
}

/** Adds a text, and keeps its style. */
async function addText({ page, saved, done, keyboard, sees, press, drag }: Walk) {
  // Typing replaces the sample text of a new text element.
  await press('글자');
  await press('시선 끌기');
  await page.locator('textarea:focus').wait();
  await keyboard.type('바다 보러 가요');
  // Waits for the box to grow. While it is as small as one letter, the corner handle covers its middle.
  await saved().toMatchObject({ text: { text: '바다 보러 가요' } });
  await page.waitForFunction(
    (picked) => {
      const { width, height } = document.querySelector(picked)!.getBoundingClientRect();
      return width > 3 * height;
    },
    soon,
    PICKED,
  );
  await drag(PICKED, 0, -40);
  await press('저장');
  await sees('글자 스타일을 저장했어요');
  await done('text');
}

/** Hides a part of the picture, and lays a prism over all of it. */
async function addEffects({ field, done, press, drag, picture }: Walk) {
  await press('모자이크');
  await drag(CORNER, 20, -20);
  await done('mosaic');

  await press('효과');
  await press('화면', 'radio');
  await picture('effects');
  await press('프리즘');
  await (await field('섞기').waitHandle()).select('screen');
  await done('effect');
}

/** Adds a ranking. By then everything is stored as it was set, and a trim can be taken back. */
async function addRanking({ saved, field, press, chord, drag, picture }: Walk) {
  await press('순위');
  await field('순위 항목').fill('바다: 9\n\n산: 4');
  await drag(PICKED, 0, 30);
  await saved().toMatchObject({
    image: { round: true, y: expect.toSatisfy((y) => y > 0.25) },
    video: { start: 0.2, w: expect.toSatisfy((w) => w < 0.6) },
    text: { text: '바다 보러 가요', box: '#e53935', align: 'center', y: expect.toSatisfy((y) => y < 0.22) },
    blur: { w: expect.toSatisfy((w) => w > 0.32), h: expect.toSatisfy((h) => h < 0.19) },
    effect: { effect: 'prism', blend: 'screen' },
    rank: {
      items: [{ value: 9 }, { label: '산', value: 4 }],
      y: expect.toSatisfy((y) => y > 0.22),
      from: 0,
      to: 3,
    },
  });
  await drag('[data-kind="rank"] [data-edge="end"]', -200, 0);
  await saved().toMatchObject({ rank: { to: expect.toSatisfy((to) => to < 2.8) } });
  await picture('trimmed');
  await chord('z');
  await saved().toMatchObject({ rank: { to: 3, y: expect.toSatisfy((y) => y > 0.22) } });
}

/** Opens the project again, finds in the film what the stage shows, and finds the kept style. */
async function compareWithFilm({ page, folder, sees, press, chord, goTo, picture }: Walk) {
  await page.reload();
  await page.locator('::-p-text(바다)').click();
  await press('요소', 'tab');
  await sees('6/20');
  await goTo(2);
  await picture('opened again');
  await chord('e');
  await sees('영상을 다 만들었어요');
  const film = createMediaProtocolUrl(join(folder, 'saved', readdirSync(join(folder, 'saved'))[0]!));
  // The mosaic lies on bars of pure colours, whose blur a browser can't draw exactly.
  await expect.poll(async () => (await distanceToFilm(page, film, 60)).others, soon).toBeLessThan(0.7);
  await press('글자');
  await page.locator('::-p-aria(바다 보러 가요 스타일 지우기)').wait();
}

test('layers of every kind are added, set, moved and trimmed; the project opens with them, and the film shows them', async () => {
  const walk = await startWalk();
  await addFiles(walk);
  await addText(walk);
  await addEffects(walk);
  await addRanking(walk);
  await compareWithFilm(walk);
  await walk.app.quit();
});

test('a ranking video is made from the proposed scenes, and gets comments on what it says', async () => {
  const sample = resolve('assets', 'sample', 'ko-info');
  const app = await startApp();
  const { page } = app;
  const { press, sees, picture } = handsOn(app);
  await sizeWindow(app);
  const transcript = JSON.parse(readFileSync(`${sample}-transcript.json`, 'utf8'));
  await storeProject(app, `${sample}.mp4`, [{ type: 'set-transcript', transcript }], { durationSeconds: 52 });
  await page.reload();
  await page.locator('::-p-text(바다)').click();

  await press('순위 영상');
  await press('3위까지', 'radio');
  await press('1위에 이 장면 넣기');
  await press('3위에 이 장면 넣기');
  await press('빈 자리 채우기');
  await sees('1위, 3위가 같은 장면이에요');
  await picture('ranking');
  await press('3위 다른 장면으로');
  await press('클립 만들기');

  await press('요소', 'tab');
  await press('댓글');
  await picture('comment picker');
  await press('댓글 4개 넣기');
  const atPlayhead = { template: 'comment', from: 0, hide: ['date', 'likes'] };
  await expect
    .poll(async () => (await savedClips(app))[0]?.design.layers, soon)
    .toContainEqual(expect.objectContaining(atPlayhead));
  await page.locator('[aria-label="이 클립의 요소"] li:nth-child(2) button').click();
  await page.locator('[aria-label="댓글 내용"]').fill('직접 쓴 댓글');
  await picture('comment');
  await press('이 카드처럼 모두 다시 만들기');
  await sees('댓글 카드 3개를 새로 만들었어요');
  await press('요소', 'tab');
  await press('댓글');
  await press('댓글 4개로 바꾸기');
  const texts = async () =>
    (await savedClips(app))[0]?.design.layers?.map((layer) =>
      'lines' in layer ? layer.lines[1] : 'text' in layer && layer.text,
    );
  await expect.poll(texts, soon).toHaveLength(8);
  expect(await texts()).toContain('직접 쓴 댓글');
  expect((await texts())?.slice(0, 3)).toEqual(['3위', '2위', '1위']);
  expect((await savedClips(app))[0]!.segments.at(-1)!.sourceStart).toBeLessThan(1);
  await app.quit();
});
