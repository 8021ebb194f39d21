import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { addDays } from '#channel/publish/rules/calendar-days.ts';
import { localDay } from '#shared/local-time.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { LIBRARY } from '#ui/features/export-library/ko-export-library.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder } from './harness.ts';
import { openEditor } from './sea-editor.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';
import { makeSmallVideo, THREE_CLIPS, TITLES } from './three-clips.ts';

type StandIn = Awaited<ReturnType<typeof startStandIn>>;
type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Starts the application, which saves films in the folder `saved`. */
async function startWalk(standIn: StandIn, saved: string, userDataDir?: string) {
  const args = [`--qx-smoke-output-dir=${saved}`];
  const app = await startAgainst(standIn, { args, userDataDir });
  const { page } = app;
  const click = (selector: string) => page.locator(selector).click();
  return {
    app,
    page,
    standIn,
    social: standIn.social,
    saved,
    ...handsOn(app),
    click,
    nav: (name: string) => click(`nav ::-p-text(${name})`),
    until: (holds: () => unknown) => vi.waitUntil(holds, soon),
  };
}

/** Connects two accounts, for which the calendar is still empty. */
async function connectAccounts({ sees, press, picture, click, nav }: Walk) {
  await press('계정 연결하기');
  await press('유튜브 연결');
  await press('동의하고 계속');
  await sees('유튜브 계정을 연결했어요');
  await press('페이스북 연결');
  await sees('바닷가 부엌의 새 소식이에요');
  await click('::-p-text(주말 산책)');
  await sees('주말 산책의 새 소식이에요');
  await picture('connections');
  await nav('예약 달력');
  await sees('올린 것도, 올릴 것도 없어요');
  await picture('empty calendar');
}

/** Sends three films to both accounts. The first try is stopped while it uploads. */
async function scheduleFilms({
  page,
  standIn,
  social,
  saved,
  sees,
  press,
  picture,
  click,
  nav,
  until,
}: Walk) {
  await nav('만든 영상');
  for (const title of TITLES) await press(LIBRARY.pick(title), 'checkbox');
  await click('[data-publish-picked]');
  await page.locator('[data-account=facebook][aria-pressed=true]').wait();
  await page.locator('::-p-aria(함께 쓰는 설명[role="textbox"])').fill('바다에서 <하루>');
  await sees('유튜브 < > 못 씀');
  await page.locator('::-p-aria(함께 쓰는 설명[role="textbox"])').fill('바다에서 보낸 하루');
  await press('예약해서 올리기', 'switch');
  await click('::-p-text(내가 올려도 되는 영상이에요)');
  await page.locator('[data-send]:not([aria-disabled])').wait();
  await picture('form');
  expect(standIn.requests('/api/upload/intent')).toEqual([]);

  const goOn = standIn.fail('PUT /posts/*', 'stall');
  const { x, y } = await (await page.waitForSelector('[data-send]'))!.clickablePoint();
  await page.mouse.click(x, y);
  await page.locator('::-p-aria(그만 보내기)').wait();
  // The second click of a double click meets the button that stops the post.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await until(() => standIn.requests('PUT /posts/*').length > 0);
  await press('그만 보내기');
  await sees('보내던 영상은 올라가지 않았어요');
  await picture('stopped');
  goOn();
  await click('::-p-text(내가 올려도 되는 영상이에요)');
  await page.locator('[data-send]:not([aria-disabled])').wait();
  await page.$eval('[data-send]', (button) => {
    for (const _press of [1, 2]) (button as HTMLElement).click();
  });
  await page.locator('[data-results=facebook]').wait();
  await picture('scheduled');
  expect(social.jobs).toHaveLength(6);
  const jobOf = (title: string, platform: string) =>
    social.jobs.find((job) => job.title === title && job.platform === platform)!;
  const bytes = readFileSync(join(saved, `02-${TITLES[1]}.mp4`));
  expect(jobOf(TITLES[1]!, 'youtube')).toMatchObject({
    sha256: createHash('sha256').update(bytes).digest('hex'),
    description: '바다에서 보낸 하루',
  });
}

/** Sends a failed post again, moves one, edits one, and takes one back to post it by hand. */
async function tidyCalendar({ page, social, sees, press, picture, click, until }: Walk) {
  // Two jobs fail today. For one of them nobody knows whether the video was posted.
  const [failed, unsure, moved, edited, byHand, posted] = social.jobs;
  const today = new Date().toISOString();
  social.failures.push('yt_media', 'internal');
  for (const job of [failed!, unsure!, posted!]) job.scheduledAt = today;
  // Moves the other jobs into the middle of a month, so that one page of the calendar shows them all.
  const first = new Date(new Date().getFullYear(), new Date().getMonth() + 2, 10, 18);
  for (const job of [moved!, edited!, byHand!]) job.scheduledAt = first.toISOString();
  await press('예약 달력 보기');
  await sees('올라갔을 수 있어요');
  await picture('calendar');
  expect(await page.$$(`[data-job="${unsure!.id}"] button`)).toEqual([]);
  await click(`[data-job="${failed!.id}"] [data-again]`);
  await sees('다시 보냈어요');
  await until(() => failed!.status === 'done');

  await press('다음');
  await press('다음');
  const target = addDays(first, 3);
  const chip = await page.waitForSelector(`[data-chip="${moved!.id}"]`);
  await chip!.drag((await page.$(`[data-day="${localDay(target)}"]`))!);
  // The browser drops only what the page has accepted.
  await page.locator(`[data-day="${localDay(target)}"][data-over]`).wait();
  await page.mouse.up();
  await sees('옮겼어요');
  expect(moved!.scheduledAt).toBe(target.toISOString());
  await click(`[data-job="${edited!.id}"] ::-p-text(글 고치기)`);
  await page.locator('::-p-aria(제목[role="textbox"])').fill('고친 제목');
  await picture('edit');
  await press('저장');
  await sees('글을 고쳤어요');
  expect(edited).toMatchObject({ title: '고친 제목', description: '바다에서 보낸 하루', status: 'queued' });
  await click(`[data-job="${byHand!.id}"] [data-hand-upload]`);
  expect(byHand!.status).toBe('queued');
  // The button must be pressed twice within a short time. On a slow machine that may need several tries.
  await until(async () => {
    await page.$$eval(`[data-job="${byHand!.id}"] [data-hand-upload]`, ([button]) =>
      (button as HTMLElement)?.click(),
    );
    return byHand!.status === 'canceled';
  });
  await press('주', 'radio');
  await press('오늘');
  await picture('week');
}

/** Posts the existing film from the editor. The core is killed while the server works on the job. */
async function postUntilKilled({ app, page, social, sees, press, picture, click, until }: Walk) {
  social.connect('tiktok');
  await press(LIBRARY.openProject);
  await press('다르게 내보내기');
  await click('::-p-text(영상 올리기)');
  await page.locator('[data-account=tiktok][aria-pressed=true]').wait();
  await click('::-p-text(내가 올려도 되는 영상이에요)');
  await sees('틱톡에서 누가 볼지 골라 주세요');
  await picture('tiktok');
  await page.select('select[aria-label="누가 볼 수 있나요"]', 'SELF_ONLY');
  await page.locator('::-p-aria(설명[role="textbox"])').fill('남아야 하는 글');
  social.lostAnswers.push('stall');
  await click('[data-send]:not([aria-disabled])');
  await until(() => social.jobs.length === 7);
  await sees('끝날 때까지 창을 닫지 마세요');
  await picture('sending');
  expect(social.jobs[6]).toMatchObject({ privacy: 'private', options: { tiktokPrivacy: 'SELF_ONLY' } });
  const { title } = social.jobs[6]!;
  app.child.kill('SIGKILL');
  await app.ended;
  return title!;
}

/** After the restart the list of posts tells that the last film was posted, and it isn't sent again by itself. */
async function comeBack({ app: { userDataDir }, standIn, saved }: Walk, title: string) {
  const again = await startWalk(standIn, saved, userDataDir);
  await signIn(again.app, standIn);
  await again.page.reload();
  await sizeWindow(again.app);
  await again.nav('만든 영상');
  await again.press(LIBRARY.pick(title), 'checkbox');
  await again.page.locator('[data-publish-picked]').click();
  await again.page.locator('[data-account=tiktok][aria-pressed=false] ::-p-text(에 보냈어요)').wait();
  await again.picture('z after the kill');

  // Scheduled posts keep the film from before a correction, and the user is told.
  const openClip = () => again.click(`li:has([title="${TITLES[1]}"]) [aria-label="${LIBRARY.openProject}"]`);
  const waiting = standIn.social.jobs.filter(({ status }) => status === 'queued');
  await again.nav('만든 영상');
  await openClip();
  await again.click('::-p-text(제목)');
  await again.page.locator('::-p-aria(첫째 줄[role="textbox"])').fill(TITLES[1]!);
  await again.sees('에 고치기 전 영상이 올라가요');
  await again.press('영상 만들기');
  await again.sees(MAKE_TEXTS.postOlder);
  await again.picture('z newer film');
  await again.press('홈으로');
  await again.nav('만든 영상');
  await again.sees(LIBRARY.olderPost(''));
  expect(waiting.map(({ status }) => status)).toEqual(['queued', 'queued']);

  writeFileSync(join(userDataDir, 'publish-ledger.json'), '{');
  standIn.fail('/api/*', 'drop');
  await again.nav('예약 달력');
  await again.sees('서버에 닿지 않아');
  await again.nav('올리기');
  await again.sees('인터넷 연결을 확인하고');
  await again.picture('z dead server');
  await again.app.quit();
}

test('three films go to two accounts by the calendar, and one that was cut off by a kill is not sent again', async () => {
  const folder = newFolder('publish');
  const saved = join(folder, 'saved');
  const source = makeSmallVideo(folder);
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const walk = await startWalk(standIn, saved);
  const { app, page, social, sees, press, picture, click } = walk;

  await signIn(app, standIn);
  await openEditor(app, source, ...THREE_CLIPS);
  await sizeWindow(app);
  await press('다르게 내보내기');
  await click('::-p-text(모든 클립을 영상으로)');
  await sees('영상 3편을 다 만들었어요');
  await press('영상 올리기');
  await sees('연결한 계정이 없어요');
  await picture('no accounts');

  await connectAccounts(walk);
  await scheduleFilms(walk);
  await tidyCalendar(walk);
  await walk.nav('만든 영상');
  await sees('2곳 중 1곳에 올렸어요');
  await picture('library');
  await click('nav [aria-label^=알림]');
  await sees(`「${social.jobs[0]!.title}」 유튜브에 올렸어요`);
  await picture('inbox');
  await page.keyboard.press('Escape');
  const title = await postUntilKilled(walk);
  await comeBack(walk, title);

  social.runDue(Number.POSITIVE_INFINITY);
  expect(new Set(social.posts.map((post) => JSON.stringify(post))).size).toBe(social.posts.length);
  expect(social.jobs).toHaveLength(7);
  const logs = join(app.userDataDir, 'logs');
  const log = readdirSync(logs)
    .map((name) => readFileSync(join(logs, name), 'utf8'))
    .join();
  for (const secret of [...TITLES, 'stand-in.test', folder]) expect(log).not.toContain(secret);
}, 360_000);
