// `QX_PICTURES=folder` keeps pictures, `QX_WINDOW=1280x680` tries another window.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ProjectRow } from '#projects/requests.ts';
import type { Project } from '#shared/project/project-types.ts';
import { scenePicture } from './fixtures/stand-in/scratch-media.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder } from './harness.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

const LINES = ['차가워요', '가벼워요', '9,900원'];
/** A bake takes seconds, and minutes on a busy machine. */
const BAKE = { timeout: 240_000 };

test('a photo and a price become a project whose pictures can be changed, and a stop buys nothing twice', async () => {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const { scratch } = standIn;
  scratch.scenes = 4;
  const photo = join(newFolder('scratch'), 'cup.png');
  writeFileSync(photo, await scenePicture(12));
  const app = await startAgainst(standIn);
  const { page } = app;
  const { press, sees, picture, drop, chord, keyboard } = handsOn(app);
  const fill = (name: string, text: string) => page.locator(`::-p-aria(${name}[role="textbox"])`).fill(text);
  const jobs = (option: string) => scratch.ledger.filter((row) => row.option === option);
  await signIn(app, standIn);
  await page.reload();
  await sizeWindow(app);

  await press('영상 없이 만들기');
  await press('상품 소개', 'radio');
  await sees('더 필요해요: 상품 사진');
  await picture('empty');
  await drop(photo);
  await sees('사진 1장');
  await fill('상품 이름', '텀블러');
  await fill('가격(원)', '9900');
  await picture('input');
  await press('대본 쓰기');
  await sees('장면 4개');
  await press('장면 4 빼기');
  await sees('장면 3개');
  for (const [at, line] of LINES.entries()) await fill(`장면 ${at + 1} 대사`, line);

  // Its answer is lost, and it arrives by itself.
  scratch.cut('image', 'after');
  await press('미리 그리기');
  await sees('다시 그리기');
  await picture('plan');

  const release = scratch.hold('voice-all');
  await press('영상 만들기');
  await expect.poll(() => jobs('voice-all'), soon).toHaveLength(1);
  await picture('running');
  await press('멈추기');
  await sees('하던 데까지 저장해 뒀어요');
  await picture('paused');
  release();

  await page.reload();
  await sees('새 영상 이어서 만들기');
  await picture('home');
  await page.locator('nav ::-p-text(이어서 만들기)').click();
  await page.waitForSelector('[data-stage-frame]', BAKE);
  await picture('editor');

  const saved = () =>
    page.evaluate(async () => {
      const [{ id }] = (await qxDesktop!.project.list()) as [ProjectRow];
      return ((await qxDesktop!.project.load({ id })) as { project: Project }).project;
    });
  const project = await saved();
  const { segments, design } = project.clips[0]!;
  expect(project.source!.scratch).toMatchObject({
    ai: true,
    scenes: [{ pick: 'photo' }, { pick: 'image' }, { pick: 'photo' }],
  });
  expect(segments.map(({ captions }) => captions[0]!.text)).toEqual(LINES);
  expect(design.layers).toMatchObject([
    { template: 'price-tag', lines: ['9,900원'], from: segments[2]!.sourceStart },
  ]);
  expect(design.bgm?.id).toMatch(/\.ogg$/);
  // A busy machine may ask for a result again.
  expect([...jobs('image'), ...jobs('voice-all')].map(({ sends }) => sends > 1)).toEqual([true, true]);
  expect(await page.evaluate(() => qxDesktop!.shorts.scratch.runs())).toEqual({ ok: true, runs: [] });

  const savedSource = expect.poll(async () => (await saved()).source, BAKE);
  await press('장면', 'tab');
  await press('말로 부탁하기');
  await fill('바라는 점', '밤으로');
  await picture('scene');
  await keyboard.press('Enter');
  await savedSource.toMatchObject({
    scratch: { scenes: [{ pick: 'image' }, { pick: 'image' }, { pick: 'photo' }] },
  });
  await picture('swapped');
  expect(jobs('image')[1]!.request.note).toBe('밤으로');
  expect((await saved()).source!.path).not.toBe(project.source!.path);
  await chord('z');
  await savedSource.toEqual(project.source);
});
