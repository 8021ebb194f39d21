// Also prints the figures that the book calls measured.
import { expect, test } from 'vitest';
import { clipFacts } from '#channel/publish/rules/clip-facts.ts';
import { hookLines } from '#editing/proposals/cold-open.ts';
import { roundTo } from '#shared/numbers.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { handsOn } from '../../test/hands.ts';
import { type App, startApp } from '../../test/harness.ts';
import { clipOf, openProject, sampleWith } from './sample-editor.ts';
import { saveShot, shotWindow } from './shots.ts';

/** Returns when each line begins, in seconds of the clip. */
function heardAt({ segments }: Clip): [number, string][] {
  // Length of the cuts before the current one. Caption times count from the start of their own
  // cut, so with cuts of 20 to 26 and 40 to 45, a caption at 1.5 in the second is heard at 6 + 1.5
  // = 7.5.
  let at = 0;
  return segments.flatMap((cut) => {
    const start = at;
    at += cut.sourceEnd - cut.sourceStart;
    return cut.captions.map(({ fromSeconds, text }): [number, string] => [
      roundTo(start + fromSeconds, 1),
      text,
    ]);
  });
}

/**
 * Works on the clip alone, without the application, and prints one line of JSON. The clip needs at
 * least one caption, because the first and last are read without a check.
 */
function measure(name: string, clip: Clip): void {
  const captions = clip.segments.flatMap((cut) => cut.captions);
  const seconds = clip.segments.reduce((sum, cut) => sum + cut.sourceEnd - cut.sourceStart, 0);
  // Adds up the captions' own lengths, so pauses between them don't count: 18 seconds of captions
  // in a clip of 24 give a speechPercent of 75.
  const spoken = captions.reduce((sum, line) => sum + line.toSeconds - line.fromSeconds, 0);
  const facts = {
    cuts: clip.segments.map(({ sourceStart, sourceEnd }) => [sourceStart, sourceEnd]),
    seconds: roundTo(seconds, 1),
    speechPercent: Math.round((100 * spoken) / seconds),
    ends: [captions[0]!.text, captions.at(-1)!.text],
    heard: heardAt(clip),
    ...clipFacts(clip, null),
    candidates: hookLines(clip, []),
  };
  console.log(name, JSON.stringify(facts));
}

/** Carries out the book's steps in the editor, and measures the clip afterwards. */
function bench(app: App) {
  const { page } = app;
  const { keyboard, chord } = handsOn(app);
  // The cuts measured last, shared by all calls on this bench. By them measureOpen tells a new
  // state from the old one, even across projects.
  let last = '';
  return {
    /** Measures the open clip once its last edit is saved. */
    async measureOpen(name: string, id: string) {
      // Saves before each reading, since the clip is read from the stored project and not from the
      // screen. The id is handed to evaluate as an argument because that function runs in the page
      // and can't reach variables out here.
      const load = async () => {
        await chord('s');
        const answer = await page.evaluate((id) => qxDesktop!.project.load({ id }), id);
        return (answer as { project: Project }).project.clips[0]!;
      };
      // Joins the cuts to one string, such as "0,10,15,20", so that they compare by value. Two
      // arrays would count as different even with equal numbers.
      const cutsOf = ({ segments }: Clip) => segments.map((cut) => [cut.sourceStart, cut.sourceEnd]).join();
      // Repeats the saving and loading until the cuts differ from those measured last. A step that
      // leaves every cut boundary as it was, or a second measurement without an edit between,
      // therefore fails when the poll times out.
      await expect.poll(async () => cutsOf(await load())).not.toBe(last);
      const clip = await load();
      last = cutsOf(clip);
      measure(name, clip);
    },
    // Goes to a time of the clip through the time field, then presses the trimming key there.
    async trimAt(time: string, key: 'KeyQ' | 'KeyW') {
      await keyboard.press('g');
      await page.locator('input[aria-label="갈 시간"]').fill(time);
      await keyboard.press('Enter');
      // The field must be gone first, or the key could end up in it instead of reaching the
      // editor.
      await page.waitForSelector('input[aria-label="갈 시간"]', { hidden: true });
      await keyboard.press(key);
      await keyboard.press('Home');
    },
    /** Cuts out the words of the script between two words. */
    async cutWords(from: string, to: string) {
      // Finds the point to grab a word by: a box at x 100 that is 40 wide gives 120. The lookup
      // doesn't wait, so the script must already be on the screen, and of several matches it takes
      // the first.
      const middle = async (word: string) => {
        const box = (await (await page.$(`[data-token] ::-p-text(${word})`))!.boundingBox())!;
        return [box.x + box.width / 2, box.y + box.height / 2] as const;
      };
      await page.mouse.move(...(await middle(from)));
      await page.mouse.down();
      // Moves in 12 steps so that the page gets a series of mouse moves, as in a drag by hand, and
      // not a single jump.
      await page.mouse.move(...(await middle(to)), { steps: 12 });
      await page.mouse.up();
      await page.locator('button ::-p-text(잘라내기)').click();
    },
    async addCut(from: string, to: string, where: string) {
      await page.locator('button ::-p-text(컷 더하기)').click();
      // The end goes in both before and after the start, so its last entry is made when the new
      // start is already in place. Tab leaves each field, which makes the browser report the
      // change.
      for (const [label, time] of [
        ['끝', to],
        ['시작', from],
        ['끝', to],
      ] as const) {
        await page.locator(`dialog input[aria-label="${label}"]`).fill(time);
        await keyboard.press('Tab');
      }
      // The place is picked by its visible label, so the argument must match the dialog's wording.
      await page.locator(`dialog ::-p-text(${where})`).click();
      await page.locator('dialog ::-p-aria(더하기[role="button"])').click();
    },
  };
}

test('views: what the chapters try out', async () => {
  const untouched = [
    ['ko-review', 0, 30.5],
    ['ko-info', 0, 27.5],
    ['ko-talk', 0, 27.7],
    ['ko-info', 17.2, 27.5],
    ['ko-info', 28.1, 34.6],
    ['ko-info', 35.2, 45.9],
    ['ko-talk', 33.7, 67.4],
  ] as const;
  // These clips are measured as sampled, before the application starts, as no editing is needed
  // for them.
  for (const [id, from, to] of untouched) measure(id, sampleWith(id, ...clipOf('clip', from, to)).clips[0]!);

  const app = await startApp();
  const { press } = handsOn(app);
  const { measureOpen, trimAt, cutWords, addCut } = bench(app);
  await shotWindow(app.page);

  await openProject(app, sampleWith('ko-review', ...clipOf('환불하려던 까닭', 0, 63)));
  await measureOpen('answer before', 'ko-review');
  await cutWords('제일', '남습니다.');
  await measureOpen('answer after', 'ko-review');

  await openProject(app, sampleWith('ko-review', ...clipOf('환불하려던 까닭', 20.2, 43)));
  await measureOpen('check before', 'ko-review');
  await trimAt('11.6', 'KeyQ');
  await measureOpen('check start', 'ko-review');
  await press('쉬는 곳 1개 줄이기');
  await measureOpen('check pause', 'ko-review');

  await openProject(app, sampleWith('ko-talk', ...clipOf('한 권만', 13.2, 29.6)));
  await measureOpen('question before', 'ko-talk');
  await addCut('0:08.3', '0:11.7', '맨 뒤에');
  await measureOpen('question last', 'ko-talk');

  await openProject(app, sampleWith('ko-talk', ...clipOf('권하는 말', 33.7, 67.4)));
  await measureOpen('asked aloud', 'ko-talk');
  await cutWords('처음', '주세요.');
  await measureOpen('asked in the title', 'ko-talk');
  // The cut below goes in at the playback position, so that position is set first.
  await app.page.keyboard.press('Home');
  await addCut('1:05.1', '1:07.4', '재생 위치에');
  await measureOpen('cut added first', 'ko-talk');
  await app.quit();
});

test('views: pictures', async () => {
  const app = await startApp();
  const { page } = app;
  const { press, keyboard, sees } = handsOn(app);
  const { measureOpen, trimAt } = bench(app);
  await shotWindow(page);
  // Measures the panel anew for each picture and cuts it off at 440 pixels, which keeps it under
  // the height where print gets too small. A panel of 700 gives 440, one of 300 stays whole.
  async function scriptShot(name: string) {
    const panel = (await (await page.$('[role="tabpanel"]'))!.boundingBox())!;
    await saveShot(page, 'views', name, { ...panel, height: Math.min(panel.height, 440) }, 0);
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
  // The transcript counts in seconds of the recording, while trimAt wants a time of the clip as
  // text. A word starting at 20.0 would give "7.6". Only a word equal to the whole text matches,
  // and the first one counts.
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
  // A locator looks its element up at each use, so the same one serves for waiting here and for
  // the click after the window has changed size.
  const menu = page.locator('[aria-label="할 일 목록이 안 줄어드는 이유 메뉴"]');
  await menu.wait();
  await shotWindow(page, 1000, 1200);
  // Takes a fixed area from the heading's top left corner. The default margin of 12 on each side
  // makes it 386 by 304, unless the window's edge cuts it short. Both pictures thus show the same
  // part of the list, before and after the tag.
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
