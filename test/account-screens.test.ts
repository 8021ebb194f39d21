import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { writeCrashMarker } from '#diagnostics/crash-marker.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn } from './hands.ts';
import { type App, newFolder, startApp } from './harness.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

const EMAIL = 'user@stand-in.test';

/**
 * The closing is registered at once, so the server also stops when the test fails halfway.
 */
async function start() {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  return standIn;
}

async function userOf(app: App) {
  const { page } = app;
  await page.setViewport({ width: 1280, height: 680 });
  const dialogs = () => page.$$eval('dialog[open]', (all) => all.map((dialog) => dialog.ariaLabel));
  return {
    ...handsOn(app),
    // Compares the labels of all open dialogs. Without arguments it waits until none is open, and
    // an unexpected second dialog makes it fail.
    dialogIs: (...titles: string[]) => expect.poll(dialogs, soon).toEqual(titles),
    // `textContent` also contains hidden text, so checks that something is absent cover elements
    // that are in the page but not displayed.
    text: () => page.evaluate(() => document.body.textContent),
    focused: () =>
      page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent),
  };
}

/**
 * Makes three seconds of plain colour with a 400 Hz tone, which is 15 frames at 5 per second. The
 * tests wait for '400 헤르츠' as the sign that its sound was transcribed.
 */
function toneVideo(): string {
  const file = join(newFolder('speech'), '설교 1.mp4');
  const inputs = ['color=s=320x180:r=5:d=3', 'sine=400:d=3'].flatMap((input) => ['-f', 'lavfi', '-i', input]);
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-preset', 'ultrafast', file]);
  return file;
}

test('a user signs in by mail, is heard by the server, writes to the makers, gets an answer and leaves', async () => {
  const standIn = await start();
  const app = await startAgainst(standIn);
  const { page } = app;
  const user = await userOf(app);
  const { keyboard } = user;

  // The first video asks for a sign-in. Everything here is done with the keyboard.
  await user.sees('끌어다');
  await user.drop(toneVideo());
  await user.dialogIs('로그인하고 시작할까요?');
  await user.picture('sign-in prompt');
  // Consent must come from the user, so no box may be ticked in advance. Space then acts on the
  // element that has the focus without any Tab.
  expect(await page.$$eval('dialog input:checked', (ticked) => ticked.length)).toBe(0);
  await keyboard.press('Space');
  // Tab is pressed until the field is reached, however many elements lie before it. If it never
  // gets the focus, only the test's time limit ends the loop.
  while ((await user.focused()) !== '이메일') await keyboard.press('Tab');
  await keyboard.type(`mistyped.${EMAIL}\n`);
  await user.press('다시 고르기');
  await page.waitForSelector('input[aria-label="이메일"]:focus');
  // The mistyped address has to be replaced and not extended, since the mail below is looked up by
  // exactly `EMAIL`.
  await user.chord('a');
  await keyboard.type(`${EMAIL}\n`);
  await user.sees('메일은 꼭 이 컴퓨터에서 열어 주세요');
  await user.picture('waiting for the mail');
  const mail = () => standIn.auth.mails.find(({ email }) => email === EMAIL);
  await fetch((await vi.waitUntil(mail, soon)).link);

  await user.dialogIs('만 18세 이상인가요?');
  await user.picture('age');
  await user.press('만 18세 이상이에요');
  await user.sees('400 헤르츠');
  // Until the scenes are found, reloading would ask first.
  await user.sees('AI와 함께 좋은 장면 1개');

  // A path in the home folder and a mail address go into the diagnostics. Further down, the
  // preview has to show them as `<path>` and `<mail>`, and the server has to receive the same text
  // as the preview.
  const planted = join(homedir(), 'Movies', '설교 1.mp4');
  await page.evaluate(
    (message) => qxDesktop!.shorts.diag.report({ message }),
    `open '${planted}' for ${EMAIL}`,
  );
  await page.reload();
  await user.press('설정');
  await user.sees('아직 보낸 문의가 없어요');
  await user.picture('account');
  await user.press('쓰기');
  await user.dialogIs('문의·의견');
  await keyboard.type('내보낸 영상에 소리가 없어요');
  await user.press('진단 기록 함께 보내기', 'switch');
  await page.locator('dialog button[aria-expanded]').click();
  const previewed = await page
    .locator('textarea[readonly]')
    .map((area) => area.value)
    .wait();

  // Only the first attempt is dropped. The text isn't typed again, so the second attempt also
  // shows that the form kept it.
  standIn.fail('POST /api/feedback', 'drop', 1);
  await user.press('보내기');
  await user.sees('서버에 닿지 못했어요');
  await user.picture('feedback');
  await user.press('보내기');
  await user.sees('답변은 「설정」에서');
  const { json } = standIn.requests('POST /api/feedback').at(-1)!;
  expect(json).toMatchObject({ text: '내보낸 영상에 소리가 없어요', diag: previewed });
  expect(previewed).toContain("open '<path>' for <mail>");
  // If the reply came while the list of inquiries loads, it would be announced before the page is loaded again.
  await user.sees(String(json.text));

  const inquiry = standIn.feedback.inquiries[0]!;
  standIn.feedback.answer(inquiry, '음소거된 컷이 있는지 봐 주시겠어요?');
  await page.reload();
  await page.waitForSelector('[data-inquiry-toast]');
  await user.press('알림 1개');
  await user.picture('toast and inbox');
  await page.locator('[data-unread]').click();
  await user.sees('음소거된 컷이');
  await keyboard.type('찾았어요. 고마워요');
  await user.press('보내기');
  await expect.poll(() => inquiry.messages.at(-1)?.body, soon).toBe('찾았어요. 고마워요');
  await page.waitForSelector('[data-author=staff] + [data-author=user]');
  await user.picture('thread');
  await keyboard.press('Escape');
  // The accessible name has to match exactly. '알림' without a count, instead of '알림 1개', means that
  // nothing is unread any more.
  await page.waitForSelector('::-p-aria(알림[role="button"])');

  await user.press('설정');
  // The first deletion fails with 502 and must leave the user able to try again. `null` lets the
  // second request through.
  for (const [reply, sentence] of [
    [502, '중간에 멈췄어요'],
    [null, '계정을 삭제했어요'],
  ] as const) {
    if (reply) standIn.fail('/api/account-delete', reply, 1);
    await user.press('계정 삭제');
    await user.picture('deletion');
    await user.press('삭제하기');
    await user.sees(sentence);
  }
  expect(standIn.accounts.has(EMAIL)).toBe(false);
  await user.sees('Google로 계속');
  expect(await user.text()).not.toContain('로그인이 풀렸어요');
  await app.quit();
});

test('every gate of an account has its way round', async () => {
  const standIn = await start();
  const app = await startAgainst(standIn);
  const { page } = app;
  const user = await userOf(app);

  // A user without an invitation signs in through the browser.
  standIn.app.hello.inviteOnly = true;
  standIn.accounts.of('google@stand-in.test').invited = false;
  await user.press('설정');
  await page.locator('input[type=checkbox]').click();
  await user.picture('account of a guest');
  await user.press('Google로 계속');
  // The file exists a moment before its first line is written.
  const opened = () => new URL(readFileSync(join(app.userDataDir, 'rehearsal-opened.txt'), 'utf8'));
  // `waitFor` retries while `opened` throws: `readFileSync` does so without the file, and `new
  // URL` does so for empty text.
  await fetch(await vi.waitFor(opened, soon));
  await user.dialogIs('아직 초대받은 분만 쓸 수 있어요');
  await user.keyboard.press('Escape');
  await user.picture('invite gate');
  await user.keyboard.press('Enter');
  await user.dialogIs();
  await user.sees('Google로 계속');

  // The server first can't return the account. Once it can, the account turns out not to have agreed to the terms.
  const mend = standIn.fail('GET /auth/v1/user', 500);
  await signIn(app, standIn, { consent: null });
  await page.reload();
  await user.dialogIs('계정을 확인하지 못했어요');
  await user.picture('unreadable');
  await user.keyboard.press('Escape');
  await user.dialogIs();

  // While the account is unknown, speech is transcribed on this computer and not on the server.
  await user.drop(toneVideo());
  await user.sees('이 컴퓨터에서 받아쓰기');
  mend();
  await user.press('다시 해 보기');
  await user.dialogIs('약관에 동의해 주세요');
  await user.sees('이 컴퓨터에서 받아쓰기');
  await user.picture('terms');
  // Neither the unknown account nor the missing consent may let speech reach the server, although
  // the server can return the account again by now.
  expect(standIn.speech.asked.chunks).toEqual([]);
  for (const key of ['Space', 'Tab', 'Space'] as const) await user.keyboard.press(key);
  await user.press('동의하고 계속');
  await user.sees('400 헤르츠');
  await app.quit();
});

test('notices come one at a time, and the demand for an update waits for running work', async () => {
  const standIn = await start();
  const link = { linkLabel: '자세히 보기', linkUrl: 'https://news.invalid/1' };
  // The critical notice is second in this list but has to be shown first. The other one waits in
  // the inbox.
  standIn.app.hello.notices = [
    { id: 'warn', title: '토요일 새벽에 점검해요', body: '2시부터 4시까지 AI 기능이 쉬어요.', level: 'warn' },
    {
      id: 'critical',
      title: '약관이 바뀌어요',
      body: '1월 1일부터 새 약관을 따라요.',
      level: 'critical',
      ...link,
    },
  ];
  const userDataDir = newFolder('app');
  // Written before the start, so the app finds it as the trace of an earlier run. The crash line
  // below depends on it.
  writeCrashMarker(userDataDir, 'render-gone');
  const app = await startAgainst(standIn, { userDataDir });
  const { page } = app;
  const user = await userOf(app);

  await user.dialogIs('약관이 바뀌어요');
  await user.keyboard.press('Escape');
  await user.picture('notice');
  // Neither Escape nor a click beside the dialog may close the critical notice: its button has the
  // focus here and can still be pressed after the click. The other notice does close with such a
  // click.
  expect(await user.focused()).toBe('확인');
  await page.mouse.click(5, 5);
  await user.press('확인');
  await user.dialogIs();
  await user.press('알림 1개');
  await page.locator('[data-unread]').click();
  await user.dialogIs('토요일 새벽에 점검해요');
  await page.mouse.click(5, 5);
  await user.dialogIs();

  await user.picture('crash line');
  await user.press('알리기');
  await user.sees('알려 주셔서 고마워요');

  const setBusy = (busy: boolean) =>
    page.evaluate((is) => qxDesktop!.shorts.updates.setActivity({ busy: is, reason: 'final-render' }), busy);
  await setBusy(true);
  standIn.app.hello.minVersion = '99.0.0';
  // The listener is registered before the request is sent, so the change can't be missed. Without
  // waiting for it, the check for no dialog could pass merely because the new minimum version
  // hadn't arrived yet.
  await page.evaluate(async () => {
    const { appHello, feedback } = qxDesktop!.shorts;
    const told = new Promise((pushed) => appHello.onChange(pushed));
    await Promise.all([feedback.rate({ score: 5, made: '1' }), told]);
  });
  await user.press('설정');
  await user.sees('글씨 크기');
  await user.dialogIs();
  await setBusy(false);
  await user.dialogIs('업데이트가 필요해요');
  await user.keyboard.press('Escape');
  await user.keyboard.press('Enter');
  await user.sees('새 버전을 받아 설치해 주세요');
  expect(await user.focused()).toBe('내려받기 페이지');
  await user.picture('version gate');
  await user.press('앱 끄기');
  // The app is ended by its own button, so the test waits for that and doesn't call `quit`.
  await app.ended;
});

test('a build without servers shows nothing of an account, and offers the diagnostics for copying', async () => {
  const userDataDir = newFolder('app');
  writeCrashMarker(userDataDir, 'uncaught');
  mkdirSync(join(userDataDir, 'sentry'));
  // Plants a leftover queue. At the end of the test, reading it has to fail, which shows that the
  // file was removed.
  writeFileSync(join(userDataDir, 'sentry', 'queue.json'), '{}');
  const app = await startApp({ userDataDir });
  const user = await userOf(app);
  await user.press('진단 기록 복사');
  await user.sees('줄을 복사했어요');
  // A feature that needs a server still opens its page, which says that there is none. Nothing explains how to use it.
  await user.press('영상 없이 만들기');
  await user.sees('이 버전에는 연결된 서버가 없어요');
  await user.picture('no scripts');
  await user.press('가이드');
  await user.sees('링크로 시작하기');
  expect(await user.text()).not.toContain('찍어 둔 영상 없이 만들기');
  await user.press('설정');
  await user.sees('이 앱은 계정 없이 써요');
  await user.sees('오픈소스 라이선스');
  expect(await user.text()).not.toMatch(/로그인|계정 삭제|AI 사용|사용 기록|보낸 문의|알리기/);
  await user.picture('no account');
  await user.press('쓰기');
  await user.sees('진단 기록을 복사해 전해 주세요');
  await user.picture('feedback without a server');
  await user.keyboard.press('Escape');

  // After a dialog that was opened with the keyboard closes, its button has the focus again.
  await user.press('보기');
  await user.keyboard.down('Shift');
  while ((await user.focused()) !== '쓰기') await user.keyboard.press('Tab');
  // Shift made Tab go backwards. It is released before Enter, so that the button gets a plain key
  // press.
  await user.keyboard.up('Shift');
  await user.keyboard.press('Enter');
  await user.dialogIs('문의·의견');
  await user.keyboard.press('Escape');
  await expect.poll(user.focused, soon).toBe('쓰기');
  expect(() => readFileSync(join(userDataDir, 'sentry', 'queue.json'))).toThrow();
  await app.quit();
});
