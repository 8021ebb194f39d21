// `QX_PICTURES=folder` keeps pictures, `QX_WINDOW=1280x680` sets the window's size.
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder } from './harness.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

const PROMPT = '노을 지는 바닷가';
/**
 * Used for the picture whose request is dropped and for the video that is under way when the
 * application is killed.
 */
const LOST_PROMPT = '비 오는 창가';

test('what the server makes goes into a clip and its label, and a video outlives a killed run', async () => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const folder = newFolder('ai-make');
  // Films are saved to this folder without a dialog, and the check of the film's tags reads them
  // from there.
  const app = await startAgainst(standIn, { args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`] });
  const { page, userDataDir } = app;
  const { press, sees, picture, chord } = handsOn(app);
  await signIn(app, standIn);
  const segments = [{ id: 'cut', sourceStart: 0, sourceEnd: 2 }];
  const video = makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast', '-t', '3');
  await openEditor(app, video, { type: 'add-clip', clipId: 'clip', title: '바다', segments });
  await sizeWindow(app);
  // Reads the disk at each call, so it also works between two runs, when no application is there
  // to ask.
  const stored = (name: string) => JSON.parse(readFileSync(join(userDataDir, name), 'utf8')).items;
  const layers = async () => {
    const { clips } = await storedProject(app);
    return clips[0]!.design.layers?.map(({ kind }) => kind);
  };

  await press('AI', 'tab');
  await sees('아직 만든 것이 없어요');
  await picture('empty');
  await page.locator('::-p-aria(무엇을 만들까요)').fill(PROMPT);
  // The refusal applies to one request only, so the next press gets through without further setup.
  standIn.fail('POST /api/ai-create', { status: 422, json: { error: 'blocked' } }, 1);
  await press('AI 그림 만들기');
  await sees('이 내용으로는 만들 수 없어요');
  await picture('failed');
  await press('스티커', 'radio');
  await press('AI 그림 만들기');
  await sees('다 만들어서 보관함에 넣었어요');
  await picture('made');
  await press('클립에 넣기');

  await press('AI', 'tab');
  await press('댓글', 'radio');
  await press('AI 댓글 만들기');
  await sees('만든 댓글');
  await picture('comments');
  await press('3개 모두 넣기');
  await sees('2개는 자리가 없어 뺐어요');
  // One image is the sticker. Of the three comments two found no room, which leaves a single
  // motion layer.
  await expect.poll(layers, soon).toEqual(['image', 'motion']);

  await chord('e');
  await sees('영상을 다 만들었어요');
  const film = join(folder, 'saved', readdirSync(join(folder, 'saved'))[0]!);
  const tags = execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format_tags', film]).toString();
  // The same note has to stand in both tags, `comment` and `description`, which makes two matches.
  expect(tags.match(/(comment|description)=AI 생성 콘텐츠 포함 · \S+ \(AI 스티커\)/g)).toHaveLength(2);

  await press('그림', 'radio');
  await press('기본', 'radio');
  await page.locator('::-p-aria(무엇을 만들까요)').fill(LOST_PROMPT);
  // Only pictures are dropped, and for as long as `letPicturesPass` isn't called. The video
  // request below passes through the same rule and reaches the server.
  const letPicturesPass = standIn.fail('POST /api/ai-create', async ({ json }, answer) =>
    json.kind === 'image' ? 'drop' : answer(),
  );
  await press('AI 그림 만들기');
  await sees('오면 저절로 들어가요');

  // Keeps the video unfinished, so that the kill falls while its job is still open.
  standIn.aiCreate.isSlow = true;
  await press('영상', 'radio');
  await press('AI 영상 만들기');
  await sees('몇 분 걸려요');
  await picture('waiting');
  // SIGKILL leaves no chance to save on the way out, so whatever the next run knows must already
  // be on disk.
  app.child.kill('SIGKILL');
  await app.ended;
  // The id is read between the runs, and the checks below use it to follow this one job across the
  // restart.
  const [{ jobId }] = stored('ai-jobs.json');

  standIn.aiCreate.isSlow = false;
  letPicturesPass();
  const again = await startAgainst(standIn, { userDataDir });
  const hands = handsOn(again);
  // The new run picks the job up by itself: nothing has been pressed yet when the server hears
  // that the video arrived.
  await expect.poll(() => standIn.aiCreate.acked.filter((id) => id === jobId), soon).toHaveLength(1);
  await sizeWindow(again);
  await again.page.locator('::-p-text(재료 만들기)').click();
  await hands.sees('비 오는 창가0:02');
  // The server may never have seen the picture, so that one waits for the same press.
  await hands.press('그림', 'radio');
  await hands.press('AI 그림 만들기');
  await hands.sees(`${LOST_PROMPT}360×640`);
  await hands.picture('assets');
  await expect.poll(() => stored('ai-jobs.json'), soon).toEqual([]);
  // The result was fetched once, although two runs knew of the job.
  expect(standIn.requests(`/results/${jobId}`)).toHaveLength(1);
  const made = Object.values<{ kind: string }>(stored('ai-made.json')).map(({ kind }) => kind);
  // The sticker and the repeated picture are the two images; the comments aren't kept in this
  // list.
  expect(made.sort()).toEqual(['image', 'image', 'video']);
  await hands.press('만든 그림과 영상의 공유 허용', 'switch');
  const shareState = async () =>
    (await again.page.evaluate(() => qxDesktop!.shorts.ai.features())).shareState;
  await expect.poll(shareState, soon).toBe('on');
  // Opens the clip again to show that the comments from before the kill are still on offer.
  await again.page.locator('nav ::-p-text(홈)').click();
  await again.page.locator('::-p-text(바다)').click();
  await hands.press('AI', 'tab');
  await hands.sees('만든 댓글');

  // A second kill checks that the results themselves, and not just the jobs, are stored right
  // away.
  again.child.kill('SIGKILL');
  await again.ended;
  const last = await startAgainst(standIn, { userDataDir });
  await sizeWindow(last);
  await last.page.locator('::-p-text(재료 만들기)').click();
  await handsOn(last).sees(LOST_PROMPT);
  await last.quit();
}, 300_000);
