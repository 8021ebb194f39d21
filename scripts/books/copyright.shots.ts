import { test } from 'vitest';
import { clipOf, openProject, sampleWith } from './sample-editor.ts';
import { shotWindow, startForShots } from './shots.ts';

test('copyright', async () => {
  const { app, page, shot, boxOf, press, sees, chord, goTo } = await startForShots('copyright');
  const credit = {
    id: 'credit',
    kind: 'text',
    text: `출처: ${await page.title()} (CC BY)`,
    x: 0.05,
    y: 0.05,
    size: 64,
    color: 'white',
    box: 'ink',
    from: 0,
    to: 3.9,
  } as const;
  // The clip runs from 0.4 to 4.3 seconds of the sample, so the credit layer, from 0 to 3.9,
  // covers all of it.
  const project = sampleWith('ko-info', ...clipOf('동사로 끝내는 할 일', 0.4, 4.3), {
    type: 'set-design',
    clipId: 'clip',
    design: { layers: [credit] },
  });

  async function makeFilm() {
    await chord('e');
    await sees('영상을 다 만들었어요');
  }
  async function toPublishing() {
    await press('다르게 내보내기');
    await page.locator('[role="menuitem"] ::-p-text(영상 올리기)').click();
    await page.waitForSelector(CARD);
    await shotWindow(page, 1100, 1000);
  }
  // The functions above use this selector, which works because they are called only after this
  // line has run.
  const CARD = 'main li:has(input[aria-label="제목 1"])';

  await openProject(app, project);
  await shotWindow(page, 1280, 1200);
  await goTo(1);
  await press('소리', 'tab');
  const [panel, search] = [
    await boxOf('[role="tabpanel"]'),
    await boxOf('[aria-label="곡 이름이나 분위기로 찾기"]'),
  ];
  // Starts 60 pixels above the search field and is at most 384 high. The other limit ends the
  // picture 16 pixels above the panel's lower edge.
  await shot(
    'bgm-list',
    { ...panel, y: search.y - 60, height: Math.min(384, panel.y + panel.height - search.y + 44) },
    0,
  );
  // Ends the next picture 16 pixels below the hint, whose place is read only after the choice has
  // shown it.
  await press('영상 소리', 'radio');
  const hint = await boxOf('::-p-text(목소리는 두고 음악만)');
  await shot('sound-clean', { ...panel, height: hint.y + hint.height + 16 - panel.y }, 0);
  await shotWindow(page);
  await makeFilm();
  await shot('credit-notice', ['[data-stage-frame]'], 0);
  await toPublishing();
  await sees('(CC BY)');
  await shot('credit-line', [CARD]);
  await shot('rights-ask', ['::-p-text(내가 올려도)', '[data-send]'], 32);

  const source = { ...project.source!, credit: undefined, youtube: { license: 'standard' } } as const;
  await openProject(app, { ...project, source });
  await makeFilm();
  await toPublishing();
  await sees('유튜브에서 가져온 영상이에요');
  await shot('rights-picked', [CARD]);
  await app.quit();
});
