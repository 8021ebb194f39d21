// Uses the timeline without a pointer: what the Tab key reaches is picked, and the next key is meant for it.
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { SENTENCES } from '#shared/testing/sample-project.ts';
import { handsOn } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { layerCases } from './layer-frames.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';

const folder = newFolder('by-keyboard');

test('the Tab key picks what it reaches, caption edges move by arrow keys, and a double-click writes', async () => {
  const app = await startApp();
  const { page } = app;
  const { keyboard, chord, picture } = handsOn(app);
  const { kinds } = layerCases(app.userDataDir);
  const at = { clipId: 'clip' };
  const text = { ...kinds.text, id: 'text', text: '바다', from: 0, to: 5 } as never;
  const { id } = await openEditor(
    app,
    makeVideo(join(folder, 'sea.mp4')),
    { type: 'add-clip', ...at, title: '바다', segments: [{ id: 'a', sourceStart: 0, sourceEnd: 9 }] },
    { type: 'set-design', ...at, design: { layers: [text], sfx: [{ id: 'ding', sound: 'ding', at: 1 }] } },
  );
  const stored = async () => {
    await chord('s');
    await page.waitForFunction(() => document.querySelector('header')!.textContent.includes('저장됐어요'));
    return (await storedProject(app, id)).clips[0]!;
  };
  const focused = () =>
    page.evaluate(() => {
      const { ariaPressed, ariaLabel, textContent } = document.activeElement!;
      return { name: ariaLabel || textContent, isPicked: ariaPressed };
    });

  await page.focus('[data-cut] button');
  const reached = new Map<string, string | null>();
  for (let name = ''; name !== '딩'; ) {
    await keyboard.press('Tab');
    const now = await focused();
    ({ name } = now);
    if (now.isPicked) reached.set(name, now.isPicked);
    if (name === '자막 뒤쪽 끝' && reached.size === 1) await keyboard.press('ArrowLeft');
  }
  expect(Object.fromEntries(reached)).toEqual(
    Object.fromEntries([...SENTENCES.slice(0, 3), '그럼', '바다', '딩'].map((name) => [name, 'true'])),
  );
  const { segments } = await stored();
  expect(segments[0]!.captions.map(({ hand }) => hand)).toEqual([
    { from: 0, to: 2.4 },
    undefined,
    undefined,
    undefined,
  ]);
  await keyboard.press('Delete');
  expect((await stored()).design.sfx).toBeUndefined();

  await page.locator('[data-lane-layer] button').click({ count: 2 });
  await page.waitForSelector('textarea:focus');
  await keyboard.type('여름');
  expect((await stored()).design.layers).toMatchObject([{ text: '여름' }]);
  await picture('written');
  await app.quit();
});
