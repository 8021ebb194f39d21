/*
 * Drives the application through one long test and saves the pictures of the "titles" book. For
 * each entry of TITLED it opens a sample clip, fills in the titles in turn and pictures the stage.
 * The later steps carry on from there: the project opened last supplies the title panel, is
 * exported and has its upload fields filled in, and the test then goes home for the last picture.
 * Moving a step therefore changes what the following ones find on the screen.
 */
import { test } from 'vitest';
import { clipOf, openProject, sampleWith } from './sample-editor.ts';
import { shotWindow, startForShots } from './shots.ts';

/** The titles that each clip gets, one after another. */
const TITLED = [
  [
    'ko-review',
    12,
    19.2,
    {
      'words-before': '요즘 쓰는 물건 / 성능이 좋아요',
      'words-after': '아침에 담은 커피 / 저녁 6시에도 김이',
    },
  ],
  [
    'ko-talk',
    0,
    27.7,
    {
      'avoid-bait': '책방으로 월 천만 원 / 누구나 되는 비법',
      'avoid-honest': '첫 달 4만 2천 원 / 책방이 2년 버틴 법',
    },
  ],
  [
    'ko-info',
    0,
    4.3,
    {
      'first-before': '오늘은 여러분께 도움이 되는 / 이야기를 준비해 봤습니다',
      'first-after': '안 줄어드는 할 일 / 게으름 탓이 아니에요',
      'job-screen': '안 줄어드는 할 일 / 동사로 끝내 보세요',
    },
  ],
] as const;

test('titles', async () => {
  const { app, page, shot, boxOf, press, sees, chord, goTo } = await startForShots('titles');
  const field = (name: string) =>
    page.locator(`main [aria-label="${name}"], [role="tabpanel"] [aria-label="${name}"]`);
  const STAGE = '[data-stage-frame]';
  await shotWindow(page, 1280, 1000);

  for (const [id, from, to, titles] of TITLED) {
    const whole = { type: 'set-design', clipId: 'clip', design: { layout: 'blur-background' } } as const;
    await openProject(app, sampleWith(id, ...clipOf('할 일 적는 법', from, to), whole));
    await goTo(1);
    await press('제목', 'tab');
    for (const [name, title] of Object.entries(titles)) {
      // The slash only separates the two fields: "안 줄어드는 할 일 / 동사로 끝내 보세요" puts "안 줄어드는 할 일" in
      // the first line and the rest in the second.
      const [first, second] = title.split(' / ');
      await page.locator('::-p-aria(첫째 줄[role="textbox"])').fill(first!);
      await page.locator('::-p-aria(둘째 줄[role="textbox"])').fill(second!);
      await page.waitForSelector('[data-stage-text]');
      // A worker draws the text of the stage and doesn't report when it is done.
      await new Promise((drawn) => setTimeout(drawn, 5000));
      await shot(name, [STAGE], 0);
    }
  }

  const panel = (await (await page.$('[role="tabpanel"]'))!.boundingBox())!;
  async function panelShot(name: string, top: number, lastSelector: string) {
    const last = await boxOf(lastSelector);
    // Keeps the panel's left edge and width, and ends 14 pixels below the last element. With top
    // 100 and an element at 400 that is 40 high, the height is 400 + 40 + 14 - 100 = 354.
    await shot(name, { ...panel, y: top, height: last.y + last.height + 14 - top }, 0);
  }
  const ASK = '::-p-text(제목 5개 받기)';
  await panelShot('title-panel', panel.y, ASK);
  await page.select('select[aria-label="느낌"]', 'reason');
  await field('바라는 점 (적지 않아도 돼요)').fill('까닭은 밝히지 말고');
  // Measured once and used for both pictures below, so they start at the same height.
  const top = (await boxOf('::-p-text(AI가 써 줘요)')).y - 14;
  await panelShot('concept-chips', top, ASK);
  await page.locator(ASK).click();
  await panelShot('ai-titles', top, '[aria-label="AI가 쓴 제목"]');

  await chord('e');
  await sees('영상을 다 만들었어요');
  await press('다르게 내보내기');
  await page.locator('[role="menuitem"] ::-p-text(영상 올리기)').click();
  // Three clicks select the text already in the field, so typing replaces it.
  await field('제목 1').click({ count: 3 });
  await page.keyboard.type('할 일 목록 쓰는 법, 동사로 끝내면 시작이 쉬워요');
  await field('설명').fill('보고서 대신 보고서 첫 문단 쓰기라고 적어요.\n#할일목록 #시간관리');
  await shotWindow(page, 1140, 1000);
  await shot('upload-fields', ['main li:has(input[aria-label="제목 1"])', 'main section:has(textarea)']);

  await press('홈');
  await (await page.waitForSelector('button:has(img[src*="samples/"])'))!.evaluate((card) => card.click());
  await page.locator('::-p-text(추천받기)').click();
  await shotWindow(page, 720, 1000);
  await shot('genre-chips', ['section[aria-label="어떤 영상인가요"]']);
  await app.quit();
});
