// One short with most of what the application can do, from a link to a post. It takes two minutes, so it only runs with
// `QX_LONG_WALK=1`; `QX_PICTURES=folder` keeps pictures.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { env } from 'node:process';
import type { Page } from 'puppeteer-core';
import { test as always, expect, onTestFinished } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { Project } from '#shared/project/project-types.ts';
import { LIBRARY } from '#ui/features/export-library/ko-export-library.ts';
import { lacksRealFaces, makeWalk, REAL_MODEL } from '#vision/testing/real-faces.ts';
import { PICKED } from './elements-tab.ts';
import { distanceToFilm } from './film-frame.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { translationOf } from './fixtures/stand-in/texts.ts';
import { startVideoSite } from './fixtures/video-site/video-site.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { lacksYtDlp, newFolder } from './harness.ts';
import { makeVideo } from './sea-editor.ts';
import { streamsOf } from './short.ts';
import { signIn, startAgainst } from './sign-in.ts';

const test = always.skipIf(!env.QX_LONG_WALK || lacksYtDlp());
const SECONDS = 8;
const SAID = ['오늘은 바다에 왔어요.', '파도가 생각보다 높아요.', '그래도 들어가 볼게요.'];
const TITLE = '오늘은 바다에 왔어요';
/** Viewers of the English film read its title, which has two lines. */
const ENGLISH_TITLE = [TITLE, '파도가 생각보다 높아요'].map((line) => translationOf('en', line)).join(' ');
/** The length of the short, from just before the first sentence to just after the last. */
const FRAMES = 228;

async function storedClips(page: Page) {
  const { project } = await page.evaluate(async () => {
    const [row] = await qxDesktop!.project.list();
    return (await qxDesktop!.project.load({ id: row!.id })) as unknown as { project: Project };
  });
  return project.clips;
}

type Walk = Awaited<ReturnType<typeof startWalk>>;

/** Starts the application with a video site that has one video, whose speech the server hears. */
async function startWalk() {
  const folder = newFolder('together');
  const video = join(folder, 'sea.mp4');
  if (lacksRealFaces) makeVideo(video, '-t', `${SECONDS}`, '-preset', 'ultrafast', '-crf', '12');
  else makeWalk(video, { seconds: SECONDS });
  // Writes fragmented files with an index at the front, as the video site does.
  const pieces = ['-c', 'copy', '-movflags', '+dash+global_sidx', '-frag_duration', '5000000'];
  const streams = ['-map', '0:v', ...pieces, join(folder, 'picture.mp4'), '-map', '0:a', ...pieces];
  execFileSync('ffmpeg', ['-v', 'error', '-i', video, ...streams, join(folder, 'sound.m4a')]);
  const [site, standIn] = await Promise.all([startVideoSite(folder), startStandIn()]);
  onTestFinished(() => {
    site.close();
    standIn.close();
  });
  const formats = site.formats('file/picture.mp4', 'file/sound.m4a');
  site.videos.set('sea', { title: '바다', channel: '바닷가 부엌', duration: SECONDS, formats });
  standIn.speech.answer = () => ({
    segments: SAID.map((text, place) => ({ text, start: 2.5 * place + 0.3, end: 2.5 * (place + 1) })),
  });
  standIn.social.connect('youtube');

  const saved = join(folder, 'saved');
  const app = await startAgainst(standIn, {
    args: [`--qx-smoke-output-dir=${saved}`],
    env: { ...site.env, ...(!lacksRealFaces && { QX_FACE_MODEL: REAL_MODEL }) },
  });
  const { page } = app;
  const click = (selector: string) => page.locator(selector).click();
  await sizeWindow(app);
  await signIn(app, standIn);
  await page.reload();
  return { app, page, standIn, saved, click, ...handsOn(app) };
}

/** Loads the video by its link, and opens the proposed scene. */
async function openLink({ page, click, keyboard, sees, press, picture }: Walk) {
  await page.locator('form input').fill('https://youtu.be/sea');
  await keyboard.press('Enter');
  await press('전체로 시작');
  await sees('AI와 함께 좋은 장면');
  await picture('proposal');
  await click('[data-candidate] [aria-pressed]');
  await press('고른 1개 편집하기');
}

/** Follows the speaker, and adds a chart, a text and a sticker. */
async function addElements({ page, click, keyboard, sees, press, drag, goTo, picture }: Walk) {
  if (!lacksRealFaces) {
    await press('화면', 'tab');
    await press('말하는 사람');
    await sees('얼굴을 따라 세로로');
  }
  await press('요소', 'tab');
  await press('모션');
  await page.locator('[aria-label="모션 찾기"]').fill('막대 그래프');
  await keyboard.press('Enter');
  await page.locator('[role="tabpanel"] [aria-label="제목"]').wait();
  await press('요소 목록으로');
  await goTo(4);
  await press('글자');
  await press('시선 끌기');
  await page.locator('textarea:focus').wait();
  await keyboard.type('풍덩');
  await press('요소', 'tab');
  await goTo(4);
  await press('스티커');
  await click('[data-sticker-grid] [aria-label="구독"]');
  await page.waitForSelector('[data-sticker-grid]', { hidden: true });
  await drag(PICKED, 0, 60);
  await picture('elements');
}

/** Adds music and a narration. */
async function addSound({ page, click, sees, press, picture }: Walk) {
  await press('소리', 'tab');
  await click('[aria-label="모든 곡"] [aria-label="미러볼"]');
  await press('나레이션', 'radio');
  await press('남성 1');
  await page.locator('textarea[aria-label="읽을 글"]').fill('안녕하세요.');
  await press('처음부터 이어 읽기');
  await sees('나레이션을 넣었어요');
  await picture('sound');
}

/** Translates the captions, and makes a copy of the clip that is all English. */
async function translate({ keyboard, sees, press, picture }: Walk) {
  await press('자막', 'tab');
  await press('자막 번역하기');
  await sees('자막을 영어로 번역했어요');
  await press('다르게 내보내기');
  await press('720p 작게', 'radio');
  // Closes the menu, which covers the tabs.
  await keyboard.press('Escape');
  await press('번역한 클립 만들기');
  await sees('영어 클립을 만들었어요');
  await picture('translated');
}

/** Makes both clips at once, with everything in them. */
async function makeBoth({ page, saved, click, keyboard, sees, press, picture }: Walk) {
  await press('다르게 내보내기');
  await click('::-p-text(모든 클립을 영상으로)');
  await sees('영상 2편을 다 만들었어요');
  await picture('batch');
  await keyboard.press('Escape');
  const files = [`01-${TITLE}.mp4`, `02-${TITLE} · 영어.mp4`].map((name) => join(saved, name));
  expect(readdirSync(saved)).toHaveLength(2);
  for (const file of files) {
    const [shown, heard] = streamsOf(file);
    expect([shown!.nb_read_packets, Number(heard!.duration)]).toEqual([`${FRAMES}`, FRAMES / 30]);
  }
  const [{ design, segments }, copy] = (await storedClips(page)) as [
    Project['clips'][0],
    Project['clips'][0],
  ];
  expect(design).toMatchObject({
    ...(!lacksRealFaces && { faceFollow: 'smooth' }),
    bgm: { id: 'qx-disco-mirror-ball.ogg' },
    narration: { lines: [{ text: '안녕하세요.' }] },
    captionBilingual: 'below',
    layers: [{ kind: 'motion' }, { kind: 'text', text: '풍덩' }, { kind: 'image' }],
  });
  expect(segments[0]!.faceTrack === undefined).toBe(lacksRealFaces);
  expect(copy.design).toMatchObject({
    captionBilingual: 'only',
    layers: design.layers!.map(({ kind }) => ({ kind })),
  });
  return files;
}

/** Finds in the film what the stage shows. */
async function compareWithFilm({ page, goTo, picture }: Walk, file: string) {
  const distanceAt = async (second: number) =>
    (await distanceToFilm(page, createMediaProtocolUrl(file), 30 * second)).others;
  // Fast movement makes a few pixels differ. A missing or misplaced element makes many.
  for (const second of [2, 5]) {
    await goTo(second);
    await expect.poll(() => distanceAt(second), { interval: 1000 }).toBeLessThan(4);
    await picture('as the film');
  }
}

/** Posts the English film from the library. */
async function postCopy({ page, standIn, click, press, picture }: Walk, file: string) {
  await press('홈으로');
  await click('nav ::-p-text(만든 영상)');
  await press(LIBRARY.pick(ENGLISH_TITLE), 'checkbox');
  await picture('library');
  await click('[data-publish-picked]');
  await page.locator('[data-account=youtube][aria-pressed=true]').wait();
  await click('::-p-text(내가 올려도 되는 영상이에요)');
  await click('[data-send]:not([aria-disabled])');
  await press('동의하고 계속');
  await page.locator('[data-results=youtube]').wait();
  await picture('posted');
  const sha256 = createHash('sha256').update(readFileSync(file)).digest('hex');
  expect(standIn.social.jobs).toMatchObject([{ platform: 'youtube', title: ENGLISH_TITLE, sha256 }]);
}

test('a link becomes a short with everything on it, which is translated, made in a batch and posted', async () => {
  const walk = await startWalk();
  await openLink(walk);
  await addElements(walk);
  await addSound(walk);
  await translate(walk);
  const files = await makeBoth(walk);
  await compareWithFilm(walk, files[0]!);
  await postCopy(walk, files[1]!);
  await walk.app.quit();
}, 300_000);
