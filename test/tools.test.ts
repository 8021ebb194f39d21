// `QX_PICTURES=folder` keeps pictures, `QX_WINDOW=1280x680` sets the window's size.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, newFolder } from './harness.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { PATIENCE_MS } from './soon.ts';

const probe = (path: string) =>
  execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'stream=width,height', '-of', 'csv=p=0', path])
    .toString()
    .trim();

test('a video is cropped and gets its thumbnail, and an AI set outlives a killed run', async () => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const folder = newFolder('tools');
  const video = join(folder, 'talk.mp4');
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-ss', '5', '-t', '2', '-i', 'assets/sample/ko-talk.mp4'],
    ...['-vf', 'scale=640:360', '-preset', 'ultrafast', video],
  ]);
  // At its start the application deletes unknown pictures from the temporary folder, so each test needs its own.
  const env = { QX_SMOKE_TOOL_PICK: video, TMPDIR: newFolder('t') };
  const options = { env, args: [`--qx-smoke-output-dir=${folder}`] };
  async function openTools(app: App) {
    await sizeWindow(app);
    const hands = handsOn(app);
    await hands.press('도구');
    await hands.sees('여기에 영상을 끌어다 놓으세요');
    return hands;
  }
  const shownDigest = async ({ page }: App) => {
    const image = await page.waitForSelector('figure[aria-busy="false"] img');
    return image!.evaluate(async ({ src }) => [
      ...new Uint8Array(await crypto.subtle.digest('SHA-256', await (await fetch(src)).arrayBuffer())),
    ]);
  };
  const thumbnail = join(folder, 'talk-thumbnail.png');
  const savedDigest = () => [...createHash('sha256').update(readFileSync(thumbnail)).digest()];

  const app = await startAgainst(standIn, options);
  await signIn(app, standIn);
  const { press, sees, drop, picture } = await openTools(app);
  await picture('empty');
  await drop(join(process.cwd(), 'package.json'));
  await sees('영상만 쓸 수 있어요');
  await picture('refused');
  await drop(video);
  await sees('640×360');
  await press('구간 자르기', 'tab');
  await app.page.waitForSelector('figure:last-child canvas[style*="opacity: 1"]');
  await picture('trim');
  await press('비율 맞추기', 'tab');
  await press('1:1', 'radio');
  await app.page.waitForSelector('input[aria-label="남길 곳"]');
  await picture('crop');
  await press('맞춰서 저장');
  await sees('다 만들었어요');
  await picture('cropped');
  expect(probe(join(folder, 'talk-크롭.mp4'))).toBe('360,360');

  await press('썸네일', 'tab');
  await press('미리보기');
  await sees('제목을 한 줄 이상 적어 주세요');
  await picture('board empty');
  await app.page.locator('::-p-aria(첫째 줄[role="textbox"])').fill('아무도 몰랐던');
  await app.page.locator('::-p-aria(둘째 줄[role="textbox"])').fill('아침 습관 세 가지');
  await press('홈');
  await press('도구');
  await app.page.waitForSelector('input[aria-label="둘째 줄"][value="아침 습관 세 가지"]');
  await press('미리보기');
  const previewed = await shownDigest(app);
  await press('PNG로 저장');
  await sees('저장했어요');
  await picture('board saved');
  expect(savedDigest()).toEqual(previewed);
  expect(probe(thumbnail)).toBe('1280,720');

  const mend = standIn.fail('/results/*', 'stall');
  await press('3장 만들기');
  await vi.waitUntil(() => standIn.requests('/results/*').length > 0, PATIENCE_MS);
  await picture('board making');
  app.child.kill('SIGKILL');
  await app.ended;
  mend();

  const again = await startAgainst(standIn, { ...options, userDataDir: app.userDataDir });
  const hands = await openTools(again);
  await hands.press('영상 고르기');
  await hands.press('썸네일', 'tab');
  await hands.sees('맡기고 아직 받지 않은 그림이 있어요');
  await hands.picture('board held');
  await hands.press('3장 받기');
  await hands.press('AI 그림 3');
  await hands.picture('board received');
  const sent = standIn.requests('/api/ai-create').flatMap(({ json }) => json.requestId ?? []);
  expect(sent).toEqual([sent[0], sent[0]]);

  await hands.press('다시 그리기');
  await hands.press('AI 그림 4');
  await again.page.locator('::-p-aria(말로 고치기[role="textbox"])').fill('배경을 더 밝게');
  await hands.press('고치기');
  await hands.press('고친 그림');
  const edited = await shownDigest(again);
  await hands.press('PNG로 저장');
  await hands.sees('저장했어요');
  await hands.picture('board edited');
  expect(savedDigest()).toEqual(edited);
  expect(probe(thumbnail)).toBe('1280,720');
  await again.quit();
}, 300_000);
