// The church edition's songs and its video library. `QX_PICTURES=folder` keeps pictures.
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { StandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder } from './harness.ts';
import { signIn, startChurch } from './sign-in.ts';

const SLOW = { timeout: 120_000 };
const folder = newFolder('church-library');
const saved = join(folder, 'saved');
let standIn: StandIn;
let app: App;
let hands: ReturnType<typeof handsOn>;

const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', ...args], { maxBuffer: 1 << 26 });
const lengthOf = (path: string) =>
  Number(
    execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', path]),
  );
const fill = (name: string, text: string) =>
  app.page.locator(`::-p-aria(${name}[role="textbox"])`).fill(text);
const pressIn = (item: string, name: string) =>
  app.page.locator(`li[aria-label="${item}"] ::-p-aria(${name}[role="button"])`).click();

beforeAll(async () => {
  const source = join(folder, 'advent.MOV');
  ffmpeg(
    ...'-i assets/church/thumb-art/advent-a.webp -f lavfi -i sine=d=1 -vf scale=640:360,loop=29:1 -r 30'.split(
      ' ',
    ),
    source,
  );
  // Stands in for the system's file dialog, and always picks this file.
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${source}'\n`, { mode: 0o755 });
  ({ app, standIn } = await startChurch({
    args: [`--qx-smoke-output-dir=${saved}`],
    env: { PATH: folder + delimiter + process.env.PATH },
  }));
  hands = handsOn(app);
  await sizeWindow(app);
  await signIn(app, standIn);
  await app.page.reload();
  await hands.sees('새벽이슬교회');
});
afterAll(async () => {
  await app.quit();
  standIn.close();
});

test('a song is written, edited, heard, kept and dropped', async () => {
  const { press, sees, picture } = hands;
  await press('찬양 만들기');
  await fill('주제', '함께 걷는 믿음의 길');
  await picture('song form');
  await press('AI로 가사 쓰기');
  await sees('가사 새로 쓰기');
  await fill('2절', '스무 글자를 훌쩍 넘어 버리는 아주 길고 긴 한 줄\n둘째 줄');
  await sees('2절 1번째 줄을 20자 안으로 줄여 주세요');
  await picture('long line');
  await fill('2절', '고친 첫 줄\n\n고친 둘째 줄');
  // A broken download is repeated by itself.
  standIn.fail('/results/song-*', 500, 1);
  await press('노래 만들기');
  await app.page.waitForFunction(
    () => [...document.querySelectorAll('audio')].filter(({ duration }) => duration > 5).length === 2,
  );
  const [, made] = standIn.requests('POST /api/ai-create').map(({ json }) => json);
  expect(made).toMatchObject({
    option: 'song-2m',
    song: { name: '새벽이슬교회', lyrics: { verse2: ['고친 첫 줄', '고친 둘째 줄'] } },
  });

  await app.page.reload();
  await press('찬양 만들기');
  await pressIn('두 번째 노래', '보관함에 넣기');
  await sees('보관함에 넣었어요: 새벽이슬교회 주제가 2.mp3');
  await pressIn('두 번째 노래', '폴더에서 보기');
  await picture('takes');
  await app.page.waitForFunction(() => !document.querySelector('li [aria-disabled="true"]'));
  await press('노래 버리기');
  await press('버리기');
  await app.page.waitForSelector('audio', { hidden: true });
  const tracks = await app.page.evaluate(() => qxDesktop!.shorts.listBgmTracks());
  expect(JSON.stringify(tracks)).toContain('새벽이슬교회 주제가 2');
});

test('a video is uploaded, previewed, fetched in two goes, named by a copy, and hidden', async () => {
  const { press, sees, picture } = hands;
  const { churchLibrary: library, churchStorage: storage } = standIn;
  const title = '기다림의 촛불';
  library.partBytes = 16 * 1024;
  await press('영상 자료실');
  await sees('아직 올라온 영상이 없어요');
  await picture('empty');
  await press('영상 올리기');
  await fill('제목', title);
  await app.page.select('dialog select', 'advent');
  await press('원본 파일도 함께 보관하기', 'checkbox');
  await picture('upload form');
  await press('파일 골라 올리기');
  await app.page.waitForSelector(`li[aria-label="${title}"] img`, SLOW);
  const { id, durationS } = library.items[0]!;
  expect(library.items[0]).toMatchObject({ season: 'advent', aspect: '16:9', hasOriginal: true });

  await press('부활절', 'radio');
  await press('모든 영상 보기');
  await press(`${title} 미리보기`);
  await app.page.waitForFunction(() => document.querySelector('video')?.videoWidth === 640);
  await picture('preview');
  await hands.keyboard.press('Escape');
  await app.page.waitForSelector('video', { hidden: true });

  // The storage sends the first half and then stalls.
  const main = storage.objects.get(`${id}/main`)!;
  const half = main.length >> 1;
  const stream = (async function* () {
    yield main.subarray(0, half);
    await new Promise(() => {});
  })();
  standIn.fail(`/church-storage/${id}/main`, { stream, headers: {} }, 1);
  await press('그대로 받기');
  const part = join(app.userDataDir, 'church-library', 'cache', `${id}.mp4.part`);
  await vi.waitUntil(() => existsSync(part) && statSync(part).size === half, SLOW);
  await picture('half');
  await press('멈추기');
  await sees('다시 받으면 받던 데서 이어져요');
  await press('그대로 받기');
  await sees(`저장했어요: ${title}.mp4`);
  expect(standIn.requests(`/church-storage/${id}/main`).at(-1)!.headers.range).toBe(`bytes=${half}-`);
  expect(readFileSync(join(saved, `${title}.mp4`)).equals(main)).toBe(true);

  await press('교회 이름 넣기');
  await fill('인사말', '예배에 오신 것을 환영합니다');
  await fill('연락처', '02-555-0191');
  await picture('card');
  await press('받기');
  await app.page.waitForFunction(() => document.body.textContent.includes(' - 새벽이슬교회.mp4'), SLOW);
  await press('폴더에서 보기');
  const named = join(saved, `${title} - 새벽이슬교회.mp4`);
  expect(readdirSync(saved)).toHaveLength(2);
  expect(lengthOf(named) - durationS).toBeCloseTo(4, 0);
  ffmpeg('-xerror', '-i', named, '-f', 'null', '-');
  const frames = (path: string) =>
    ffmpeg('-i', path, ...'-an -fps_mode passthrough -frames:v 20 -f md5 -'.split(' ')).toString();
  expect(frames(named), 'a copy changes no pixel').toBe(frames(join(saved, `${title}.mp4`)));
  const card = ffmpeg('-ss', '3', '-i', named, ...'-frames:v 1 -c:v png -f image2pipe -'.split(' '));
  const { channels } = await sharp(card).stats();
  expect(channels[0]!.mean).toBeLessThan(60);
  expect(channels[0]!.max).toBeGreaterThan(240);
  if (process.env.QX_PICTURES) writeFileSync(join(process.env.QX_PICTURES, 'tail.png'), card);

  await press(`${title} 공개`, 'switch');
  await sees('숨김');
  expect(library.items[0]!.published).toBe(false);
  await picture('saved');
});
