// Tours, news, the list of steps, the clip menu and what the editor remembers. `QX_PICTURES=folder` keeps pictures.
import { mkdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder, startApp } from './harness.ts';
import { PATIENCE_MS, soon } from './soon.ts';

async function editSample({ page }: App): Promise<void> {
  // Clicks by script, since the cards move once the list of projects above them has loaded.
  const sample = await page.waitForSelector('button:has(img[src*="samples/"])');
  await sample!.evaluate((card) => card.click());
  await page.locator('[data-candidate] [aria-pressed]').setTimeout(PATIENCE_MS).click();
  await page.locator('::-p-aria(고른 1개 편집하기)').click();
  await page.waitForSelector('[data-token]');
}

/**
 * Returns the texts under the balloon. It measures them itself instead of trusting the rule that placed the balloon.
 */
function textsUnderBalloon({ page }: App): Promise<string[]> {
  return page.$eval('[data-balloon]', (balloon) => {
    const { top, left, right, bottom } = balloon.getBoundingClientRect();
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const covered: string[] = [];
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      const range = new Range();
      range.selectNode(text);
      const isUnder = (line: DOMRect) =>
        line.left < right && line.right > left && line.top < bottom && line.bottom > top;
      if (!balloon.contains(text) && [...range.getClientRects()].some(isUnder))
        covered.push(text.textContent!);
    }
    return covered;
  });
}

test('a newcomer is shown around once, and finds his steps, scenes, look and place again', async () => {
  const app = await startApp({ tours: true });
  const { page } = app;
  await sizeWindow(app);
  const { keyboard, sees, press, picture, goTo, chord } = handsOn(app);
  const openTab = () => page.$eval('[role="tabpanel"]', (panel) => panel.ariaLabel);
  const clock = () => page.$eval('main', (main) => /\d+:\d\d\.\d/.exec(main.textContent)?.[0]);
  const balloonSays = async (text: string) => {
    await page.waitForSelector(`[data-balloon]:not([hidden]) ::-p-text(${text})`);
    await expect.poll(() => textsUnderBalloon(app)).toEqual([]);
    await picture(`tour ${text}`);
  };
  await editSample(app);
  for (const tip of ['대본에서 낱말을', '말로 시키면']) {
    await balloonSays(tip);
    await keyboard.press('Enter');
  }
  await press('자막', 'tab');
  await balloonSays('모든 자막이');
  await keyboard.press('Escape');
  await page.waitForSelector('[data-balloon]', { hidden: true });

  // A paused preview shows a moment when its words are visible, not its empty first frame.
  const looks = () =>
    page.$$eval('video[src*="looks/captions"]', (all) => all.map((look) => look.currentTime));
  await expect.poll(looks).toEqual(Array(9).fill(1.2));
  await press('밑줄');
  await press('기울이기');
  await press('편집 기록');
  await page.locator('[data-state="past"] button').click();
  await picture('history');
  await keyboard.press('Escape');
  const marks = () =>
    page.$$eval('[aria-label="기울이기"], [aria-label="밑줄"]', (all) =>
      all.map(({ ariaPressed }) => ariaPressed),
    );
  expect(await marks()).toEqual(['false', 'true']);

  await press('꾸미기', 'tab');
  await press('늘 이 모양으로 시작하기');
  await page.waitForSelector('[aria-pressed="true"]::-p-text(늘 이 모양으로)');
  await picture('kept look');
  await press('클립');
  await page.locator('::-p-text(부터)').click();
  await page.waitForSelector('header ::-p-text(2 · )');
  await press('자막', 'tab');
  await expect.poll(marks).toEqual(['false', 'true']);
  await press('클립');
  await press('복제하기', 'menuitem');
  await press('클립');
  await press('긴 순', 'radio');
  await picture('clips');
  await keyboard.press('Escape');

  await chord('KeyF');
  await page.waitForSelector('input[aria-label="대본에서 찾기"]:focus');
  await press('할 일 찾기');
  await keyboard.type('잡음');
  await keyboard.press('Enter');
  await sees('잡음을 줄일게요');
  await press('속도', 'tab');
  await goTo(3);
  await press('홈으로');
  await picture('home');
  // Picks the project in the list. The sample below the projects has the same name.
  await page.locator('ul ::-p-text(환불하려던 텀블러)').click();
  await expect.poll(() => Promise.all([openTab(), clock()])).toEqual(['속도', '0:03.0']);
  await press('홈으로');

  // Simulates an update: the user has seen the tour, and last ran an older version.
  await page.evaluate(() => localStorage.setItem('news-seen-version', '0.0.1'));
  await page.reload();
  await page.waitForSelector('dialog');
  await picture('news');
  await press('보러 가기');
  await balloonSays('이 작은 그림');
  expect(await openTab()).toBe('마무리');
  expect(await page.evaluate(() => localStorage.getItem('news-seen-version'))).not.toBe('0.0.1');
  expect(await page.evaluate(() => qxDesktop!.shorts.onboarding.coach())).toMatchObject({
    seen: ['script', 'caption'],
  });
  await press('홈으로');
  await press('새로워진 점');
  await picture('news list');
  await app.quit();
});

test('with an unreadable record of tours, the editor works and only forgets', async () => {
  const userDataDir = newFolder('forgetful');
  mkdirSync(join(userDataDir, 'onboarding.json'));
  const app = await startApp({ userDataDir, tours: true });
  const { page } = app;
  const { press, sees } = handsOn(app);
  await editSample(app);
  await press('마무리', 'tab');
  await press('끝 화면', 'switch');
  await page.waitForSelector('[data-still="ending"] img', soon);
  await sees('저장됐어요');
  expect(await page.$('[data-balloon], dialog')).toBeNull();
  await app.quit();
});

test('a video that is gone while it is edited is asked for, and shown when it is back', async () => {
  const userDataDir = newFolder('gone');
  const app = await startApp({ userDataDir });
  const { page } = app;
  const { sees } = handsOn(app);
  await editSample(app);
  await page.waitForSelector('main canvas');
  const media = join(userDataDir, 'shorts-source-media');
  const comeBack = () => page.evaluate(() => void window.dispatchEvent(new Event('focus')));
  renameSync(media, `${media} away`);
  await comeBack();
  await sees('옮기거나 이름을 바꿨다면 다시 골라 주세요');
  expect(await page.$('main canvas')).toBeNull();
  renameSync(`${media} away`, media);
  await comeBack();
  await page.waitForSelector('main canvas');
  await app.quit();
});
