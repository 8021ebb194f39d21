import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { MotionLayer } from '#shared/project/project-types.ts';
import { elementsTab, PICKED } from './elements-tab.ts';
import { distanceToFilm } from './film-frame.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';
import { soon } from './soon.ts';

type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Opens a clip in which a face stands on the left, and after a cut on the right. */
async function startWalk() {
  const folder = newFolder('motions');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`] });
  const { page } = app;
  const { keyboard, press, chord } = handsOn(app);
  const face = (cx: number) => ({ cx, cy: 0.4, h: 0.2, aspect: 1.7778 });
  await openEditor(
    app,
    makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast', '-crf', '12'),
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '바다',
      segments: [
        { id: 'one', sourceStart: 0, sourceEnd: 1 },
        { id: 'two', sourceStart: 2, sourceEnd: 9 },
      ],
    },
    { type: 'set-segment-faces', clipId: 'clip', faces: { one: face(0.3), two: face(0.7) } },
    { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd', layout: 'original-fit' } },
  );
  await sizeWindow(app);
  const saved = () =>
    expect.poll(
      async () => ((await storedProject(app)).clips[0]!.design.layers ?? []) as MotionLayer[],
      soon,
    );
  const { field, done, boxOf } = elementsTab(app);
  const retype = async (name: string, text: string) => {
    await field(name).click();
    await chord('a');
    await keyboard.press('Backspace');
    await keyboard.sendCharacter(text);
  };
  const find = async (word: string) => {
    await press('모션');
    await retype('모션 찾기', word);
  };
  return { app, page, folder, saved, retype, find, field, done, boxOf, ...handsOn(app) };
}

/** Finds a chart by its name, and fills it in. */
async function fillChart({ page, saved, retype, field, boxOf, keyboard, press, chord, picture }: Walk) {
  await press('요소', 'tab');
  await press('모션');
  await field('모션 찾기').wait();
  await picture('picker');
  await retype('모션 찾기', '막대 그래프');
  await keyboard.press('ArrowDown');
  await page.locator('button:focus video').wait();
  await picture('found');
  await keyboard.press('Enter');
  await retype('제목', '');
  await field('항목 1').click();
  await chord('a');
  // An unfinished Korean syllable is saved without ending its composition.
  const session = await page.createCDPSession();
  const compose = (text: string) =>
    session.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
  await compose('서');
  await saved().toMatchObject([{ template: 'bars', lines: expect.arrayContaining(['서']) }]);
  await compose('섬');
  await keyboard.sendCharacter('섬 920');
  await retype('항목 2', '');
  await press('파랑');
  const chart = { theme: 'blue', from: 0, lines: ['', '섬 920', '3월 750', '4월 610'] };
  await saved().toMatchObject([chart]);
  const untitled = await boxOf(PICKED);
  await retype('제목', '월별 새 구독자');
  chart.lines[0] = '월별 새 구독자';
  // The card gets higher when its title is drawn.
  await expect.poll(async () => (await boxOf(PICKED)).height).toBeGreaterThan(untitled.height + 5);
  return chart;
}

/** Drags the chart past two corners of the picture, where it stays whole, and takes the second drag back. */
async function dragToEdges({ page, saved, done, boxOf, chord, drag, picture }: Walk, chart: object) {
  const [frame, whole] = [await boxOf('[data-stage-frame]'), await boxOf(PICKED)];
  for (const [dx, dy] of [
    [-1, -1],
    [1, 1],
  ] as const) {
    await drag(PICKED, dx * frame.width, dy * 0.55 * frame.height);
    await page.waitForFunction(
      () => document.querySelectorAll('[data-stage-frame] [style*="hidden"]').length === 0,
    );
    await picture('at the edge');
    const { y, height } = await boxOf(PICKED);
    expect(Math.abs(height - whole.height)).toBeLessThan(3);
    if (dy < 0) expect(y - frame.y).toBeLessThan(0.08 * frame.height);
  }
  await chord('z');
  await saved().toMatchObject([{ ...chart, y: expect.toSatisfy((y) => y < 0.3) }]);
  await done('chart');
}

/** Gives all faces their names at once. */
async function nameEverybody({ retype, find, sees, press, picture }: Walk) {
  await find('이름');
  await press('사람마다 이름표');
  await retype('1번째 사람 이름', '바다');
  await retype('2번째 사람 이름', '산들');
  await retype('2번째 사람 하는 일', '손님');
  await press('말풍선 이름표');
  await picture('people');
  await press('이름표 2개 넣기');
  await sees('이름표 2개를 넣었어요');
  await picture('name tags');
}

/** Adds an intro in the middle, where the panel tells which word is said. */
async function addIntro({ boxOf, retype, done, keyboard, sees, press, drag, goTo, picture }: Walk) {
  await goTo(4);
  await press('모션');
  await sees('지금 나온 말 「다음」');
  await picture('followed');
  await retype('모션 찾기', '칠판 인트로');
  await keyboard.press('Enter');
  await retype('머리말', '첫 수업');
  const frame = await boxOf('[data-stage-frame]');
  await drag(PICKED, 0, 0.4 * frame.height);
  await done('set');
}

/** Adds a comment that hides its writer and its date. */
async function addComment({ boxOf, retype, find, done, keyboard, press, drag, goTo }: Walk) {
  await goTo(4);
  await find('댓글 카드');
  await keyboard.press('Enter');
  await retype('닉네임', '');
  await retype('댓글 내용', '바다 보고 싶어요');
  await press('닉네임 가리기', 'switch');
  await press('날짜 보이기', 'switch');
  const frame = await boxOf('[data-stage-frame]');
  await drag(PICKED, 0, -0.18 * frame.height);
  await done('comment');
}

/** Adds a chat. By then everything is stored as it was set. */
async function addChat({ saved, retype, find, done, keyboard, goTo }: Walk, chart: object) {
  await goTo(4);
  await find('채팅');
  await keyboard.press('Enter');
  await retype('말 2', '나: 같이 가자');
  await saved().toMatchObject([
    chart,
    { template: 'nt-tail', lines: ['바다'], from: 0, x: expect.closeTo(0.25, 1) },
    { template: 'nt-tail', lines: ['산들', '손님'], from: 1, x: expect.closeTo(0.65, 1) },
    { template: 'intro-chalk', kicker: '첫 수업', from: 4 },
    { masked: true, hide: ['date'], lines: ['', '바다 보고 싶어요', '1.2천', '3일 전'] },
    { template: 'chat', lines: expect.arrayContaining(['나: 같이 가자']) },
  ]);
  await done('chat');
}

/** Opens the project again, and finds in the film what the stage shows. */
async function compareWithFilm({ page, folder, sees, press, chord, goTo, picture }: Walk) {
  // On a small stage the edges of letters make up too many of the pixels.
  await page.setViewport({ width: 1440, height: 900 });
  await page.reload();
  await page.locator('::-p-text(바다)').click();
  await press('요소', 'tab');
  await sees('6/20');
  await chord('e');
  await page.locator('::-p-text(영상을 다 만들었어요)').setTimeout(120_000).wait();
  const film = createMediaProtocolUrl(join(folder, 'saved', readdirSync(join(folder, 'saved'))[0]!));
  for (const second of [2, 6]) {
    await goTo(second);
    await expect
      .poll(async () => (await distanceToFilm(page, film, 30 * second)).others, soon)
      .toBeLessThan(0.5);
    await picture('as the film');
  }
}

test('motions are found, filled in, coloured and dragged; they outlast a restart, and the film shows them', async () => {
  const walk = await startWalk();
  const chart = await fillChart(walk);
  await dragToEdges(walk, chart);
  await nameEverybody(walk);
  await addIntro(walk);
  await addComment(walk);
  await addChat(walk, chart);
  await compareWithFilm(walk);
  await walk.app.quit();
});
