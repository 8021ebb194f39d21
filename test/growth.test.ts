import { copyFileSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { hashFileWith } from '#kit/hash-file.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder } from './harness.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

/**
 * Besides naming the film, the title and the password are searched for in the logs at the end, so
 * they must be words that a log wouldn't have by chance.
 */
const TITLE = '아침밥 만들기';
const PASSWORD = 'open-sesame';
const EGG = '계란 하나로 끝내는 아침밥';

/** Creates a data folder whose library has a film that was posted to YouTube yesterday. */
async function withPostedFilm() {
  const userDataDir = newFolder('growth');
  const path = join(newFolder('films'), 'film.mp4');
  copyFileSync('assets/sample/ko-talk.mp4', path);
  const { size } = statSync(path);
  // The library entry and the ledger entry carry the same fingerprint, which ties the post to this
  // very file.
  const fingerprint = await quickFingerprint(path);
  // 86,400,000 milliseconds are 24 hours.
  const at = new Date(Date.now() - 86_400_000).toISOString();
  const write = (name: string, entry: object) =>
    writeFileSync(join(userDataDir, name), JSON.stringify({ version: 1, entries: [entry] }));
  write('export-library.json', {
    id: 'film',
    path,
    size,
    fingerprint,
    title: TITLE,
    origin: 'export',
    doneAt: at,
  });
  write('publish-ledger.json', {
    id: 'post',
    state: 'ok',
    jobId: '00000000-0000-4000-8000-000000000001',
    fingerprint,
    filePath: path,
    accountId: 'account',
    platform: 'youtube',
    payload: { title: TITLE, description: '', tags: [], privacy: 'public' },
    at,
    retryOf: null,
  });
  return { userDataDir, path };
}

type StandIn = Awaited<ReturnType<typeof startStandIn>>;
type Walk = Awaited<ReturnType<typeof userOf>>;

/**
 * Called once for each start of the app, because the helpers are bound to one window.
 */
async function userOf(app: App, standIn: StandIn) {
  await sizeWindow(app);
  const { page } = app;
  const field = (name: string) => page.locator(`input[aria-label="${name}"]`);
  return {
    app,
    page,
    standIn,
    ...handsOn(app),
    fill: (name: string, text: string) => field(name).fill(text),
    // Polls the field instead of reading it once, since a value may arrive after the field does.
    valueIs: (name: string, text: string) =>
      expect
        .poll(
          () =>
            field(name)
              .map((input) => input.value)
              .wait(),
          soon,
        )
        .toBe(text),
    // Looks only inside `main`, so the same words elsewhere in the window aren't clicked.
    clickText: (text: string) => page.locator(`main ::-p-text(${text})`).click(),
  };
}

/** Looks for videos by others, first without signing in, and keeps one. */
async function findReferences({ app, page, standIn, sees, press, picture, keyboard, fill }: Walk) {
  // Without signing in, a user sees popular videos, and reads what a search requires.
  await press('둘러보기');
  await page.waitForSelector('[data-disc-thumb] img');
  // Saved before signing in; the note that is added to it further down is looked for again after
  // the restart.
  await press(`${EGG} 저장`);
  await picture('popular');
  await press('검색', 'tab');
  await picture('search empty');
  await fill('검색어', '자취 요리');
  await press('찾기');
  await sees('로그인하면 검색할 수 있어요');
  await picture('search as a guest');
  await signIn(app, standIn);
  await press('로그인');
  await sees('관련 채널');
  await press('표', 'radio');
  await page.locator('[data-disc-sort="commentRate"]').click();
  // Compares the first three characters of each row, which is why '자취 ' ends with a space. It
  // polls because the rows may still be in their old order right after the click.
  await expect
    .poll(
      () => page.$$eval('[data-disc-row-open]', (rows) => rows.map((row) => row.textContent.slice(0, 3))),
      soon,
    )
    .toEqual(['설거지', '전자레', '자취 ', '라면에', '계란 ', '만 원']);
  await picture('found');
  await press('검색', 'tab');
  // With the focus on a tab, End moves to the last one. There the saved video has its field for a
  // note.
  await keyboard.press('End');
  await fill('메모', '첫 장면 참고');
  await keyboard.press('Enter');
  await picture('saved');
}

/** Opens the analysis of a channel from the search. Its sections arrive one by one. */
async function analyseChannel({ page, standIn, sees, press, picture, fill }: Walk) {
  await press('내 채널');
  await sees('예시');
  await picture('example');
  await fill('분석할 채널', '@nobody');
  await press('분석하기');
  await sees('그런 채널을 찾지 못했어요');
  await picture('no such channel');
  await press('기획', 'tab');
  await picture('no plans');

  let sendRest = () => {};
  // Holds the server back before the part "split". For other parts the function returns false and
  // nothing waits; for this one it returns a promise and puts its resolver into `sendRest`, which
  // does nothing until then.
  standIn.growth.beforePart = (part) => part === 'split' && new Promise<void>((go) => (sendRest = go));
  await press('둘러보기');
  await press('검색', 'tab');
  await press('채널 더 보기');
  await sees('2024. 3.');
  await picture('channels');
  await press('오늘의 부엌 내 채널에서 분석');
  const sections = () =>
    page.$$eval('[data-section]', (cards) => cards.map((card) => card.getAttribute('data-section')));
  // Exactly three sections may be there while the rest is held back. This proves that they are
  // shown as they arrive and not all at the end.
  await expect.poll(sections, soon).toEqual(['top', 'patterns', 'rhythm']);
  await picture('streaming');
  sendRest();
  await sees('이 채널로 기획하기');
  // Needs no poll, as the button awaited above has appeared by now. The first three were checked
  // before, so only the five after them are compared.
  expect((await sections()).slice(3)).toEqual(['split', 'comments', 'identity', 'roadmap', 'topics']);
  await page.$eval('[data-section="topics"]', (card) => card.scrollIntoView());
  await picture('analysis');
}

/** Plans videos from the analysed channel, and keeps a note with one of the plans. */
async function planVideos({ page, standIn, sees, press, picture, keyboard, fill, valueIs, clickText }: Walk) {
  await press('이 채널로 기획하기');
  // Picks one video of the channel and one saved video; they come back below as the sources "mine"
  // and "saved".
  await clickText('라면에 이것만');
  await clickText('저장한 영상 ·');
  await fill('생각해 둔 주제', '아침');
  // The connection breaks once. The user is told that the earlier order is awaited, the topic
  // stays in its field, and pressing again brings the plans.
  standIn.fail('/api/channel-plan', 'drop', 1);
  await press('기획 만들기');
  await sees('전에 맡긴 기획을 기다리고 있어요');
  await valueIs('생각해 둔 주제', '아침');
  await press('기획 만들기');
  await sees('기획 3개를 만들었어요');
  // Looks at the first request, the one whose answer was lost, so the chosen evidence must have
  // been in it already.
  expect(standIn.requests('/api/channel-plan')[0]!.json.evidence).toMatchObject([
    { source: 'mine' },
    { source: 'saved' },
  ]);
  await press('지우기');
  await press('정말 지우기');
  // The deleted plan takes the focused button with it, so the focus has to land on the leftover
  // material. The Enter that follows relies on this.
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.textContent), soon)
    .toContain('남은 재료');
  await keyboard.press('Enter');
  await fill('메모', '토요일에 찍기');
  await press('만들었어요', 'checkbox');
  await page.waitForSelector('footer input:checked');
  await picture('plans');
}

/** Shares a film by a link with a password. The store doesn't answer the first upload, which the user then cancels. */
async function shareFilm({ standIn, sees, press, picture, keyboard, fill, valueIs }: Walk, path: string) {
  // Uploads hang until `letThrough` is called. It is called only after the user has cancelled, so
  // the first upload can't finish early and the second one isn't held up.
  const letThrough = standIn.fail('PUT /share/*', 'stall');
  await press(`${TITLE} 공유 링크`);
  await press('비밀번호 걸기', 'switch');
  await press('링크 만들기');
  // The password is switched on but still empty, so no link may be made yet.
  await sees('비밀번호를 4자 이상');
  await fill('비밀번호', PASSWORD);
  await press('링크 만들기');
  await sees('올리고 있어요');
  await picture('uploading');
  await press('그만 올리기');
  await sees('올리기를 그만뒀어요');
  // A cancelled upload must leave no link behind on the server.
  expect(standIn.share.links).toEqual([]);
  letThrough();
  await press('링크 만들기');
  await sees('공유 링크를 만들었어요');
  const [link] = standIn.share.links;
  // The hash is taken from the film on the disk, so the server must have been told about exactly
  // these bytes.
  expect(link).toMatchObject({ password: PASSWORD, sha256: await hashFileWith('sha256', path) });
  await valueIs('링크 주소', link!.share.url);
  await picture('link');
  await keyboard.press('Escape');
  return link!;
}

/** Reads what others say about the film, and closes and opens the link. */
async function readComments(
  { standIn, sees, press, picture, clickText }: Walk,
  link: StandIn['share']['links'][number],
) {
  // The tags must appear as written and not as bold text. The 125 is shown as 0:12, so it counts
  // tenths of a second: 12.5 seconds, without the fraction.
  standIn.share.comment('<b>자막</b>이 조금 빨라요', 125, '민지');
  // Fails a single time, so the list shows its error first and the retry succeeds.
  standIn.fail('GET /api/share', 500, 1);
  await press('공유 링크');
  await sees('서버에 닿지 못했어요');
  await picture('links failed');
  await press('다시 하기');
  await picture('links');
  await clickText('새 댓글 1개');
  await sees('<b>자막</b>이 조금 빨라요');
  await sees('0:12');
  await press('내려받기 허용', 'switch');
  await sees('저장됐어요');
  await picture('comments');
  await press('링크 멈추기');
  await press('다시 열기');
  await sees('열려 있어요');
  await press('댓글 지우기');
  await press('정말 지우기');
  await sees('아직 댓글이 없어요');
  // `link` is the server's own object, so it shows what the presses above changed there, although
  // it was fetched before them.
  expect(link).toMatchObject({ comments: [], share: { state: 'live', allowDownload: true, newComments: 0 } });
}

/**
 * What was kept is there after a restart, even when the server is away. A note that can't be saved stays in its field.
 */
async function comeBack(standIn: StandIn, userDataDir: string) {
  // Without a count the failure lasts, so what the user sees of the saved videos after this comes
  // from the data folder.
  standIn.fail('/api/discover', 'drop');
  const again = await startAgainst(standIn, { userDataDir });
  const user = await userOf(again, standIn);
  await user.press('둘러보기');
  await user.sees('서버에 닿지 못했어요');
  await user.press('저장한 영상', 'tab');
  await user.valueIs('메모', '첫 장면 참고');
  await user.press('내 채널');
  await user.press('기획', 'tab');
  await user.clickText('남은 재료 살리기');
  await user.valueIs('메모', '토요일에 찍기');

  // Puts a folder where the file of plans belongs, so that writing to it fails with EISDIR. The
  // test looks for that word in the log afterwards.
  const plansFile = join(userDataDir, 'channel-plans.json');
  rmSync(plansFile);
  mkdirSync(plansFile);
  await user.fill('메모', '일요일');
  await user.keyboard.press('Enter');
  await user.sees('저장하지 못했어요');
  await user.valueIs('메모', '일요일');
  await user.picture('note not stored');
  await again.quit();
}

test('a film is reviewed by link, references are found, a channel is analysed, and its plans outlive a restart', async () => {
  const standIn = await startStandIn();
  // Registered before anything else starts, so the server is closed even when a later step fails.
  onTestFinished(standIn.close);
  const { userDataDir, path } = await withPostedFilm();
  const app = await startAgainst(standIn, { userDataDir });
  const walk = await userOf(app, standIn);
  const { page, press, picture } = walk;

  await findReferences(walk);
  await analyseChannel(walk);
  await planVideos(walk);

  await press('만든 영상');
  // Presses again if the refresh that begins at the start is still running.
  const afterRefresh = () =>
    press('조회수 새로 고침').then(() => page.$eval('main', (main) => main.textContent));
  // Each round presses the button again and reads the page, until the figures from the server are
  // there.
  await expect.poll(afterRefresh, soon).toContain('조회 1.3만 · 좋아요 356');
  await picture('figures');

  const link = await shareFilm(walk, path);
  await readComments(walk, link);
  // The first app has to quit before the second one starts, because both use the same data folder.
  await app.quit();
  await comeBack(standIn, userDataDir);

  const logs = join(userDataDir, 'logs');
  const log = readdirSync(logs)
    .map((name) => readFileSync(join(logs, name), 'utf8'))
    .join('');
  // The lines stem from the cancelled upload, from a success, and from the note that couldn't be
  // stored.
  for (const line of ['create -> cancelled', 'n=1 -> ok', 'note EISDIR']) expect(log).toContain(line);
  // Short pieces cover several texts: '요일' is in both notes, '토요일에 찍기' and '일요일', and '자취' is in
  // the search.
  for (const secret of [TITLE, PASSWORD, link.share.id, '자취', '요일']) expect(log).not.toContain(secret);
}, 240_000);
