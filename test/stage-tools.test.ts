import { join } from 'node:path';
import type { KeyInput, Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { transcriptOf } from '#shared/testing/sample-project.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor } from './sea-editor.ts';

/** Saves a picture of every step in both window sizes, in the folder that `QX_PICTURES` names. */
async function picture(page: Page, name: string): Promise<void> {
  const folder = process.env.QX_PICTURES;
  if (!folder) return;
  for (const [width, height] of [
    [1280, 680],
    [1440, 900],
  ] as const) {
    await page.setViewport({ width, height });
    await new Promise((drawn) => setTimeout(drawn, 700));
    await page.screenshot({ path: join(folder, `${name}-${width}.png`) });
  }
}

async function withControl(page: Page, key: KeyInput): Promise<void> {
  const held = process.platform === 'darwin' ? 'Meta' : 'Control';
  await page.keyboard.down(held);
  await page.keyboard.press(key);
  await page.keyboard.up(held);
}

const boxOf = (page: Page, selector: string) =>
  page.$eval(selector, (element) => element.getBoundingClientRect().toJSON() as DOMRect);

test('the stage is zoomed and panned and shows the platforms, and a cut is added without a transcript', async () => {
  const video = makeVideo(join(newFolder('stage-tools'), 'sea.mp4'), '-preset', 'ultrafast');
  const app = await startApp();
  const { page } = app;
  const segments = [{ id: 'first', sourceStart: 0, sourceEnd: 4 }];
  await openEditor(
    app,
    video,
    { type: 'set-transcript', transcript: transcriptOf() },
    { type: 'add-clip', clipId: 'clip', title: '바다', segments },
  );
  await picture(page, 'plain');

  const frame = () => boxOf(page, '[data-stage-frame]');
  const whole = await frame();
  await withControl(page, '=');
  await withControl(page, '=');
  await expect.poll(async () => (await frame()).height).toBeCloseTo(2 * whole.height, 0);
  await page.mouse.move(whole.x + 20, whole.y + 80);
  await page.mouse.wheel({ deltaY: -5000 });
  // The view can't be scrolled beyond the frame.
  await expect.poll(async () => (await frame()).top).toBeCloseTo(whole.top, 0);
  // Drags the view: first on an empty part of the picture, then with the space bar held, which must not start playback.
  const dragUp = async () => {
    await page.mouse.move(whole.x + 20, whole.y + 160);
    await page.mouse.down();
    await page.mouse.move(whole.x + 20, whole.y + 130, { steps: 3 });
    await page.mouse.up();
  };
  await dragUp();
  await page.keyboard.down('Space');
  await page.waitForSelector('[data-pan="space"]');
  await dragUp();
  await page.keyboard.up('Space');
  await expect.poll(async () => (await frame()).top).toBeCloseTo(whole.top - 60, 0);
  const clock = () => page.$eval('main .figures strong', (element) => element.textContent);
  expect(await clock()).toBe('0:00.0');
  // A short press of the space bar still plays. Going back stops playback, also after it has reached the end.
  await page.keyboard.press('Space');
  await expect.poll(clock).not.toBe('0:00.0');
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Home');
  await expect.poll(clock).toBe('0:00.0');
  // The pane around the map may have the same accessible name, since it contains no other text.
  const map = '::-p-aria(보는 곳[role="application"])';
  await page.locator(map).click();
  await expect.poll(async () => (await frame()).top).toBeCloseTo(whole.top - whole.height / 2, -1);
  await page.keyboard.press('ArrowDown');
  await expect.poll(async () => (await frame()).top).toBeLessThan(whole.top - whole.height / 2);
  // A drag may also begin outside the visible part on the map.
  const { x, top, bottom } = await boxOf(page, map);
  await page.mouse.move(x + 20, bottom - 5);
  await page.mouse.down();
  await page.mouse.move(x + 20, top + 5, { steps: 5 });
  await page.mouse.up();
  await expect.poll(async () => (await frame()).top).toBeCloseTo(whole.top, 0);
  await withControl(page, '0');
  await expect.poll(frame).toEqual(whole);
  await withControl(page, '=');
  await picture(page, 'zoomed');
  await withControl(page, '0');

  await page.locator('::-p-aria(올렸을 때 모습[role="button"])').click();
  await page.locator('::-p-aria(가려지는 곳[role="switch"])').click();
  for (const [platform, name] of Object.entries({
    youtube: '유튜브',
    instagram: '인스타그램',
    tiktok: '틱톡',
  })) {
    await page.locator(`[role="menuitemradio"]::-p-text(${name})`).click();
    await page.waitForSelector(`[data-chrome="${platform}"]`);
    await picture(page, platform);
    await page.locator('::-p-aria(안내선[role="switch"])').click();
  }
  await page.keyboard.press('Escape');

  await page.keyboard.press('a');
  await page.locator('::-p-aria(0:06 장면)').click();
  await page.locator('::-p-aria(재생 위치에)').click();
  await page.locator('::-p-aria(고른 곳 재생)').click();
  await page.waitForFunction(
    () => (document.querySelector<HTMLVideoElement>('dialog video')?.currentTime ?? 0) > 6.3,
  );
  await picture(page, 'untold');
  await page.locator('::-p-aria(더하기[role="button"])').click();
  const cuts = () => page.$$eval('[data-cut]', (all) => all.map((cut) => cut.getAttribute('data-cut')));
  await expect.poll(cuts).toEqual([expect.any(String), 'first']);

  // Without speech at the playhead, a new caption is typed directly on the picture.
  await page.keyboard.press('t');
  await page.waitForSelector('[data-caption-add-input]:focus');
  await page.keyboard.type('파도 소리');
  await page.keyboard.press('Enter');
  await page.waitForSelector('li > button[aria-label="파도 소리"]');
  await app.quit();
});

test('the timeline adds a hook and a cut, splits a caption and keeps its bookmarks', async () => {
  const video = makeVideo(join(newFolder('timeline-tools'), 'sea.mp4'), '-preset', 'ultrafast');
  const app = await startApp();
  const { page } = app;
  const { keyboard } = page;
  const transcript = transcriptOf('오늘은 바다에 왔어요', '그냥 말', '비밀은 3가지', '왜 그럴까요?');
  const segments = [{ id: 'first', sourceStart: 0, sourceEnd: 7 }];
  const plan = { sourceSeconds: 10, keptSeconds: 7, chapters: [{ title: '비밀', start: 4, end: 7 }] };
  await openEditor(
    app,
    video,
    { type: 'set-transcript', transcript },
    { type: 'add-clip', clipId: 'clip', title: '바다', segments, plan },
    { type: 'set-design', clipId: 'clip', design: { sfx: [{ sound: 'ding', at: 1, volume: 0.5 }] } },
  );
  const press = (name: string) => page.locator(`::-p-aria(${name}[role="button"])`).click();
  const sees = (text: string) =>
    page.waitForFunction((wanted) => document.body.textContent.includes(wanted), {}, text);
  const clock = () => page.$eval('main .figures strong', (element) => element.textContent);

  // Records that the sound effect is played once the playhead reaches it.
  await page.evaluate(() => {
    AudioBufferSourceNode.prototype.start = () => document.body.setAttribute('data-heard', '');
    AudioBufferSourceNode.prototype.stop = () => {};
  });
  await keyboard.press('Space');
  await page.waitForSelector('[data-heard]');
  await keyboard.press('ArrowLeft');

  await keyboard.press('g');
  await page.waitForSelector('input[aria-label="갈 시간"]:focus');
  await keyboard.type('0:01.2');
  await picture(page, 'jump');
  await keyboard.press('Enter');
  await expect.poll(clock).toBe('0:01.2');
  await keyboard.press('m');

  await keyboard.press('c');
  await press('‘오늘은’, ‘바다에’ 사이에서 나누기');
  await sees('위와 합치기');
  await picture(page, 'cues');
  await press('위와 합치기');
  await page.locator('::-p-aria(‘오늘은’, ‘바다에’ 사이에서 나누기)').wait();
  await keyboard.press('Escape');

  await press('첫마디 고르기');
  await sees('맨 앞에 둘 첫마디');
  await picture(page, 'hook');
  await press('맨 앞에');
  await sees('컷 2개 · 0:08');
  // The chapter opens at its place in the body, although the hook shows its first line earlier.
  await press('챕터 비밀');
  await expect.poll(clock).toBe('0:05.5');

  await press('원본 자리로 보기');
  await picture(page, 'source');
  await page.locator('button[title^="쓰지 않은 장면"]').click();
  await press('0:08 장면');
  await picture(page, 'add');
  await press('더하기');
  await sees('컷 3개');

  await press('컷 잠그기');
  await press('자막 줄 보기');
  await keyboard.press('a');
  await sees('컷이 잠겨 있어요');
  await press('원본 자리로 보기');
  await press('책갈피 0:01.2');
  await expect.poll(clock).toBe('0:02.7');
  await picture(page, 'locked');

  await press('홈으로');
  await page.locator('::-p-text(바다)').click();
  await page.locator('::-p-aria(책갈피 0:01.2)').wait();
  await expect.poll(clock).toBe('0:02.7');
  await press('되돌리기');
  await sees('컷 2개');
  await app.quit();
});
