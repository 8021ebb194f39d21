// From a new video in a feed to scheduled posts, with the real yt-dlp and ffmpeg. The stand-in hears the speech;
// with `QX_TRANSCRIBE_PROVIDER=whisper` the real whisper-cli does, which takes much longer.
// `QX_PICTURES=folder` keeps a picture of each step.
import { execFileSync } from 'node:child_process';
import { existsSync, linkSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, test as always, beforeAll, expect, vi } from 'vitest';
import { readFeed } from '#channel/watch/feed-reader.ts';
import { WHISPER_MODELS } from '#transcribe/whisper/whisper-models.ts';
import { feedXml } from './fixtures/stand-in/feeds.ts';
import { type StandIn, startStandIn } from './fixtures/stand-in/stand-in.ts';
import { writeToyModel } from './fixtures/toy-whisper-model.mjs';
import { startVideoSite } from './fixtures/video-site/video-site.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, lacksYtDlp, newFolder, processesOn } from './harness.ts';
import { useAllCores } from './own-cores.ts';
import { signIn, startAgainst } from './sign-in.ts';

const test = always.skipIf(lacksYtDlp());
const SECONDS = 61;
const PATIENCE = { timeout: 180_000, interval: 100 };
const HEARD = ['할 일이 줄지 않는 이유', '목록을 잘못 적었어요', '동사로 끝내세요', '하루에 세 개만'];
const SCORES = [70, 95, 60, 80];
const VIDEOS = ['끊긴 영상', '책상 정리', '냉장고 정리', '옷장 정리', '신발장 정리'].map((title, place) => ({
  videoId: `newVideo00${place}`,
  title,
}));

const [files, temp, models, saved] = ['site', 'drafts', 'model', 'saved'].map(newFolder) as string[];
let site: Awaited<ReturnType<typeof startVideoSite>>;
let standIn: StandIn;
let app: App;
let hands: ReturnType<typeof handsOn>;

async function start(userDataDir?: string) {
  app = await startAgainst(standIn, {
    userDataDir,
    args: [`--qx-smoke-output-dir=${saved}`],
    env: {
      ...site.env,
      TMPDIR: temp!,
      QX_WHISPER_MODEL_DIR: models!,
      QX_TEST_WATCH_EVERY_MS: '1500',
    },
  });
  await sizeWindow(app);
  // A single wait may take as long as three films need.
  app.page.setDefaultTimeout(PATIENCE.timeout);
  hands = handsOn(app);
}

async function signInAnew() {
  await signIn(app, standIn);
  await app.page.reload();
}

beforeAll(async () => {
  useAllCores();
  const ffmpeg = (...args: string[]) => execFileSync('ffmpeg', ['-v', 'error', ...args], { cwd: files });
  const pieces = ['-t', `${SECONDS}`, '-movflags', '+dash+global_sidx', '-frag_duration', '5000000'];
  const still = ['-loop', '1', '-r', '2', '-i', join(process.cwd(), 'src/ui/public/samples/ko-info.jpg')];
  ffmpeg(
    ...still,
    '-s',
    '1280x720',
    '-pix_fmt',
    'yuv420p',
    '-preset',
    'ultrafast',
    '-g',
    '10',
    ...pieces,
    'all.mp4',
  );
  ffmpeg('-f', 'lavfi', '-i', 'sine=r=16000', ...pieces, 'sound.m4a');
  site = await startVideoSite(files!);
  for (const { videoId, title } of VIDEOS) {
    linkSync(join(files!, 'all.mp4'), join(files!, `${videoId}.mp4`));
    const formats = site.formats(`file/${videoId}.mp4`, 'file/sound.m4a');
    site.videos.set(videoId, { title, channel: '정리하는 사람', duration: SECONDS, formats });
  }

  const sentences = HEARD.map((text, place) => ({
    text: `${text}.`,
    start: 1 + 7 * place,
    end: 4 + 7 * place,
  }));
  // Only a run with the real whisper-cli gets speech models. With a model, the editor would transcribe every draft
  // again.
  for (const { fileName, sizeBytes } of process.env.QX_TRANSCRIBE_PROVIDER
    ? Object.values(WHISPER_MODELS)
    : [])
    writeToyModel(join(models!, fileName), sentences, { sizeBytes });
  standIn = await startStandIn();
  standIn.speech.answer = ({ seconds }) => ({ segments: sentences.filter(({ end }) => end < seconds) });
  // The scenes last only a few seconds, so that their films are made quickly.
  const candidates = sentences.map(({ start: startSeconds, end: endSeconds }, place) => ({
    ...{ id: `c${place}`, title: HEARD[place], hook: '', reason: '짧아요', score: SCORES[place] },
    ...{ startSeconds, endSeconds, emphasisKeywords: [] },
  }));
  standIn.fail('/api/recommend', { json: { candidates } });
  await start();
});

afterAll(async () => {
  await app.quit();
  site.close();
  standIn.close();
});

/** Pauses the download of a video halfway. `reached` resolves at that point, and `goOn` resumes it. */
function holdBack({ videoId }: { videoId: string }) {
  let goOn = () => {};
  const held = new Promise<void>((done) => {
    goOn = done;
  });
  const reached = new Promise<void>((done) =>
    site.halfway.set(`${videoId}.mp4`, () => {
      done();
      return held;
    }),
  );
  return { reached, goOn };
}

const pendingNow = async () =>
  (await app.page.evaluate(() => qxDesktop!.shorts.channelWatch.get())).pending.map(({ title }) => title);
const clipRows = (state: string) =>
  app.page.$$eval(`[data-draft-state="${state}"] strong`, (all) => all.map((one) => one.textContent));

async function openWatch() {
  await hands.press('내 채널');
  await hands.press('새 영상', 'tab');
}

always("the feed reader agrees with the browser's XML parser", async () => {
  const letters = [...'가a &<>"\';#😀\n\t', '&amp;', '&lt;', '</title>', '<entry>', ']]>'];
  const textOf = (seed: number) =>
    `글${Array.from({ length: 12 }, (_, at) => letters[(seed * (at + 3) + at * at) % letters.length]).join('')}`;
  const documents = Array.from({ length: 60 }, (_, seed) => {
    const videos = Array.from({ length: seed % 16 }, (_, at) => ({
      videoId: `video${`${seed * 100 + at}`.padStart(6, '0')}`,
      title: textOf(seed + at),
      publishedAt: `2026-03-${28 - at}T09:00:00+09:00`,
    }));
    const xml = feedXml({ id: standIn.feeds.channel.id, title: textOf(seed), videos });
    return [xml, xml.replace(/>\s+</g, '><'), xml.replace(/\n/g, '\r\n')][seed % 3]!.replace(
      /😀/u,
      '&#x1F600;',
    );
  });
  const parsed = await app.page.evaluate(
    (all) =>
      all.map((xml) => {
        const feed = new DOMParser().parseFromString(xml, 'text/xml').documentElement;
        const text = (within: Element, name: string) =>
          within.getElementsByTagName(name)[0]!.textContent.replace(/\s+/g, ' ').trim();
        const items = [...feed.getElementsByTagName('entry')].map((entry) => ({
          videoId: text(entry, 'yt:videoId'),
          title: text(entry, 'title'),
          publishedAt: new Date(text(entry, 'published')).toISOString(),
        }));
        return { title: text(feed, 'title'), items };
      }),
    documents,
  );
  expect(documents.map(readFeed)).toEqual(parsed);
});

test('a window that is closed in the middle of a draft leaves no program, and its video is offered at the next start', async () => {
  await openWatch();
  await hands.sees('아직 만든 초안이 없어요');
  await hands.picture('empty');
  await app.page.locator('::-p-aria(채널 주소나 @핸들)').fill(standIn.feeds.channel.handle);
  await hands.press('추가');
  await hands.sees('편집과 영상 만들기는 로그인 없이도 돼요');
  await app.page.keyboard.press('Escape');
  await hands.sees('@핸들로 찾으려면 로그인해 주세요');
  await hands.picture('signed out');
  await signIn(app, standIn);
  await hands.press('추가');
  await hands.press('정리하는 사람 자동 초안', 'switch');
  // The core must know of the switch first. It only offers videos that appear earlier, and never downloads them by
  // itself.
  const isDrafted = () =>
    app.page.evaluate(async () => (await qxDesktop!.shorts.channelWatch.get()).channels[0]?.autoDraft);
  await expect.poll(isDrafted, PATIENCE).toBe(true);

  const download = holdBack(VIDEOS[0]!);
  standIn.feeds.upload([VIDEOS[0]!]);
  await download.reached;
  await app.page.evaluate(() => void setTimeout(() => window.close()));
  await app.ended;
  await vi.waitFor(() => expect(processesOn(temp!)).toEqual([]), PATIENCE);
  download.goOn();

  await start(app.userDataDir);
  await hands.sees('끊긴 영상 · 정리하는 사람');
  await hands.picture('cut off');
  await hands.press('쇼츠 만들기');
});

type Account = ReturnType<StandIn['social']['connect']>;

/** Waits until nothing is being scheduled. Until then, the sheet shows that run, also when it is opened again. */
const runEnds = () =>
  app.page.waitForFunction(() => !/예약하는 중|창을 닫지 마세요/.test(document.body.textContent));

/** Uploads four videos. The first gets its drafts in the look that the user keeps, while the second is held back. */
async function makeDrafts() {
  const { sees, press } = hands;
  const { social } = standIn;
  social.connect('tiktok');
  const account = social.connect('youtube');
  const look = { captionColor: 'cyan', captionUnderline: true } as const;
  await app.page.evaluate((kept) => qxDesktop!.shorts.keep.setLook({ look: kept }), look);
  const second = holdBack(VIDEOS[2]!);
  standIn.feeds.upload(VIDEOS.slice(1));
  await second.reached;
  await sees('쇼츠 초안 1개를 만들어 두었어요책상 정리');
  const projects = join(app.userDataDir, 'projects');
  const clips = readdirSync(projects)
    .map((id) => join(projects, id, 'project.json'))
    .flatMap((path) => (existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).clips : []));
  expect(clips).toMatchObject(Array(3).fill({ design: look }));
  // Who then opens the same video isn't charged for its scenes again without a press.
  const kept = join(app.userDataDir, 'browser', 'kept-values.json');
  await expect.poll(() => readFileSync(kept, 'utf8')).toContain('"recommend-asked:');
  await press('보기');
  return { account, second };
}

/** Opens the sheet, which sends nothing before everything is chosen. */
async function fillSheet(account: Account) {
  const { sees, press, picture } = hands;
  const { social } = standIn;
  await press('예약 올리기');
  await sees('올릴 곳을 골라 주세요');
  await picture('sheet');
  expect(await clipRows('ready')).toEqual([HEARD[1], HEARD[3], HEARD[0]]);
  await app.page.select('select[aria-label="올릴 곳"]', account.id);
  await press('일부 공개', 'radio');
  await press('내가 올려도 되는 영상이에요', 'checkbox');
  await app.page.$eval('dialog footer button', (button) => button.click());
  expect([social.jobs, readdirSync(saved!)]).toEqual([[], []]);
}

/** The server refuses the first post, which succeeds at the second try. Its answer to the next post is lost. */
async function schedule(second: ReturnType<typeof holdBack>) {
  const { press, picture } = hands;
  const { social } = standIn;
  social.lostAnswers.push('drop');
  standIn.fail('POST /api/social/publish', 400, 1);
  await app.page.locator('::-p-aria(3개 예약하기)').click({ count: 2 });
  await picture('running');
  await press('동의하고 계속');
  second.goOn();
  await app.page.waitForSelector('[data-draft-retry]:not([aria-disabled])');
  await picture('one failed');
  await press('다시 하기');
  await vi.waitFor(async () => expect(await clipRows('scheduled')).toEqual([HEARD[1], HEARD[0]]), PATIENCE);
  expect(await app.page.$$('[data-draft-retry]')).toEqual([]);
  await picture('scheduled');
  expect(social.jobs.map(({ title, privacy }) => [title, privacy]).sort()).toEqual(
    [HEARD[0], HEARD[1], HEARD[3]].sort().map((title) => [title, 'unlisted']),
  );
}

/**
 * Clips that were already sent start unticked. Posting one again needs a confirmation, which a double click doesn't
 * give.
 */
async function postAgain(account: Account) {
  const { keyboard, sees, press, picture } = hands;
  const { social } = standIn;
  await keyboard.press('Escape');
  await press('예약 올리기');
  await sees('예약이 남아 있는 클립이에요');
  expect(await app.page.$$('[data-draft-clip] :checked')).toEqual([]);
  await picture('sent before');

  // Posting a clip again needs a confirmation, which a double click doesn't give.
  await app.page.select('select[aria-label="올릴 곳"]', account.id);
  await press('비공개', 'radio');
  await press('내가 올려도 되는 영상이에요', 'checkbox');
  await app.page.locator('[data-draft-clip]:nth-child(2) input').click();
  await sees('올라갔는지 플랫폼에서 확인해 주세요');
  await app.page.locator('::-p-aria(1개 예약하기)').click({ count: 2 });
  await sees('그래도 또 올릴까요?');
  await picture('again');
  expect(social.jobs).toHaveLength(3);
  const goOn = standIn.fail('PUT /posts/*', 'stall');
  const uploads = standIn.requests('PUT /posts/*').length;
  await press('그래도 예약하기');
  await vi.waitFor(() => expect(standIn.requests('PUT /posts/*').length).toBeGreaterThan(uploads), PATIENCE);
  await press('그만 예약하기');
  await sees('멈춰서 예약하지 않았어요');
  await picture('stopped');
  goOn();
  await press('다시 하기');
  await app.page.waitForSelector('[data-draft-state="scheduled"]');
  await runEnds();
}

/** Without the library file, the application can't know which clips were sent. */
async function loseLibrary() {
  const { keyboard, sees, press } = hands;
  await keyboard.press('Escape');
  rmSync(join(app.userDataDir, 'export-library.json'));
  await press('예약 올리기');
  await sees('전에 올렸는지 알 수 없어요');
  expect(await app.page.$$('[data-draft-clip] :checked')).toEqual([]);
  await keyboard.press('Escape');
  await app.page.waitForSelector('dialog[open]', { hidden: true });
  await press('홈으로');
}

/** The other videos got their drafts, until a cap was reached. */
async function readRuns() {
  const { sees, picture } = hands;
  await sees('신발장 정리 · 정리하는 사람');
  expect(await pendingNow()).toEqual(['신발장 정리']);
  await picture('home');
  await openWatch();
  await sees('「냉장고 정리」 · 만들었어요');
  await picture('run log');
  const runs = await app.page.evaluate(() => qxDesktop!.shorts.autoDraft.runs());
  expect(runs.map(({ clips, reason }) => reason ?? clips)).toEqual(['cap', 3, 3, 3, 'stopped']);
}

/** Only three posts a day come from drafts. */
async function refuseFourth() {
  const { sees, press, picture } = hands;
  const { social } = standIn;
  await press('보기');
  await press('예약 올리기');
  await sees('초안은 하루에 3개까지 예약해요');
  await picture('fourth');
  expect(social.jobs).toHaveLength(4);
}

test('four new videos give three drafts; one gives way while the sheet schedules three posts, and a fourth is refused', async () => {
  await signInAnew();
  const { account, second } = await makeDrafts();
  await fillSheet(account);
  await schedule(second);
  await runEnds();
  await postAgain(account);
  await loseLibrary();
  await readRuns();
  await refuseFourth();
  const logs = join(app.userDataDir, 'logs');
  const log = readdirSync(logs).map((name) => readFileSync(join(logs, name), 'utf8'));
  // Closing the application cancelled one download. At least one more gave way to the user's own work.
  expect(log.join().match(/download .*"cancelled":true/g)?.length).toBeGreaterThan(1);
  expect(log.join()).not.toMatch(/정리|newVideo/);
});
