// Also prints the figures that the book calls measured.
import { expect, test } from 'vitest';
import { clipFacts } from '#channel/publish/rules/clip-facts.ts';
import { hookLines } from '#editing/proposals/cold-open.ts';
import { roundTo } from '#shared/numbers.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { handsOn } from '../../test/hands.ts';
import { startApp } from '../../test/harness.ts';
import { clipOf, openProject, sampleWith } from './sample-editor.ts';
import { saveShot, shotWindow } from './shots.ts';

function measure(name: string, clip: Clip): void {
  const captions = clip.segments.flatMap((cut) => cut.captions);
  const seconds = clip.segments.reduce((sum, cut) => sum + cut.sourceEnd - cut.sourceStart, 0);
  const spoken = captions.reduce((sum, line) => sum + line.toSeconds - line.fromSeconds, 0);
  const facts = {
    cuts: clip.segments.map(({ sourceStart, sourceEnd }) => [sourceStart, sourceEnd]),
    seconds: roundTo(seconds, 1),
    speechPercent: Math.round((100 * spoken) / seconds),
    ends: [captions[0]!.text, captions.at(-1)!.text],
    ...clipFacts(clip, null),
    candidates: hookLines(clip, []),
  };
  console.log(name, JSON.stringify(facts));
}

test('views', async () => {
  const untouched = [
    ['ko-review', 0, 30.5],
    ['ko-info', 0, 27.5],
    ['ko-talk', 0, 27.7],
    ['ko-info', 17.2, 27.5],
    ['ko-info', 28.1, 34.6],
    ['ko-info', 35.2, 45.9],
  ] as const;
  for (const [id, from, to] of untouched) measure(id, sampleWith(id, ...clipOf('clip', from, to)).clips[0]!);

  const app = await startApp();
  const { page } = app;
  const { press, keyboard, chord, sees } = handsOn(app);
  await shotWindow(page);
  let last = '';
  /** Waits until the edit is on the disk. */
  async function measureOpen(name: string, id: string) {
    const load = async () => {
      await chord('s');
      const answer = await page.evaluate((id) => qxDesktop!.project.load({ id }), id);
      return (answer as { project: Project }).project.clips[0]!;
    };
    const cutsOf = ({ segments }: Clip) => segments.map((cut) => [cut.sourceStart, cut.sourceEnd]).join();
    await expect.poll(async () => cutsOf(await load())).not.toBe(last);
    const clip = await load();
    last = cutsOf(clip);
    measure(name, clip);
  }
  async function scriptShot(name: string) {
    const panel = (await (await page.$('[role="tabpanel"]'))!.boundingBox())!;
    await saveShot(page, 'views', name, { ...panel, height: Math.min(panel.height, 440) }, 0);
  }
  async function trimAt(time: string, key: 'KeyQ' | 'KeyW') {
    await keyboard.press('g');
    await page.locator('input[aria-label="갈 시간"]').fill(time);
    await keyboard.press('Enter');
    await page.waitForSelector('input[aria-label="갈 시간"]', { hidden: true });
    await keyboard.press(key);
    await keyboard.press('Home');
  }

  await openProject(app, sampleWith('ko-review', ...clipOf('설거지와 무게', 20.2, 43)));
  await measureOpen('hook before', 'ko-review');
  await scriptShot('hook-before');
  await press('첫마디 고르기');
  await press('맨 앞에');
  await sees('컷 2개');
  await measureOpen('hook after', 'ko-review');
  await scriptShot('hook-after');

  await openProject(app, sampleWith('ko-talk', ...clipOf('한 권만', 12.3, 33.3)));
  await measureOpen('loop before', 'ko-talk');
  await scriptShot('loop-before');
  await trimAt('17.3', 'KeyW');
  await measureOpen('loop after', 'ko-talk');
  await scriptShot('loop-after');
  const { words } = sampleWith('ko-talk').transcript!;
  await trimAt((words.find(({ text }) => text === '책을')!.start - 12.4).toFixed(1), 'KeyQ');
  await measureOpen('loop start', 'ko-talk');
  await scriptShot('loop-start');

  await openProject(app, sampleWith('ko-info', ...clipOf('할 일 적는 법', 17.2, 45.9)));
  await measureOpen('retention before', 'ko-info');
  await scriptShot('retention-before');
  await trimAt('10.3', 'KeyW');
  await measureOpen('retention after', 'ko-info');
  await scriptShot('retention-after');

  await press('홈으로');
  const menu = page.locator('[aria-label="할 일 목록이 안 줄어드는 이유 메뉴"]');
  await menu.wait();
  await shotWindow(page, 1000, 1200);
  const listShot = async (name: string) => {
    const head = (await (await page.$('::-p-text(이어서 하기)'))!.boundingBox())!;
    await saveShot(page, 'views', name, { x: head.x, y: head.y, width: 362, height: 280 });
  };
  await listShot('series-tag-before');
  await menu.click();
  await page.locator('[aria-label="태그 더하기"]').fill('할일연재');
  await keyboard.press('Enter');
  await sees('#할일연재');
  await keyboard.press('Escape');
  await listShot('series-tag-after');
  await app.quit();
});
