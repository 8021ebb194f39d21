/*
 * Compares layers on the editor's stage with the exported film, then edits layers with mouse and
 * keyboard and checks what is stored. Each test starts its own application, and the layer files
 * are created afterwards because they belong in that application's data folder. The first test
 * makes one film and steps the stage through its layers. The second is a single chain of gestures
 * in which most steps build on the positions, selection or clipboard left by earlier ones.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Layer } from '#shared/project/project-types.ts';
import { CORNER } from './elements-tab.ts';
import { distanceToFilm, filmOf } from './film-frame.ts';
import { handsOn } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { clipOfCases, eachLayer, layerCases } from './layer-frames.ts';
import { makeVideo, openEditor, storedProject } from './sea-editor.ts';
import { soon } from './soon.ts';

const folder = newFolder('layer-stage');
const video = makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast', '-crf', '12');
const start = () => startApp({ args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`] });

test('layers stand on the stage as they do in the film', async () => {
  const app = await start();
  const { kinds, moves, modes } = layerCases(app.userDataDir);
  const all = { ...kinds, ...moves, ...modes };
  const telling = [
    'spin',
    'sticker',
    'video',
    'video that the page cannot play',
    'mosaic',
    'difference',
    'multiply',
  ];
  // The order of the names is the order of the layers in the clip. The pause is cut out at 2/3 of
  // a second, which falls within the second one, `sticker`.
  const cases = Object.fromEntries(telling.map((name) => [name, all[name]!]));
  // At speed 1.25 the compared frames come sooner: (0 + 10) / 1.25 = 8 for the first layer, (15 +
  // 10) / 1.25 = 20 for the second, then 32.
  const project = await openEditor(app, video, ...clipOfCases('clip', cases, { speed: 1.25 }, true));
  const film = await filmOf(app.page, project, 'clip');
  for await (const { layer, frame } of eachLayer(app.page, project, 'clip')) {
    // Polls because the stage may still be drawing after the last key press. The message names the
    // layer that differs.
    await expect
      .poll(() => distanceToFilm(app.page, film.outputUrl, frame), { ...soon, message: layer.id })
      .toMatchObject({
        mean: expect.toSatisfy((levels) => levels < 4),
        reach: expect.toSatisfy((pixels) => pixels <= 2),
      });
  }
  await app.quit();
});

test('layers are moved, sized, trimmed, copied and locked by hand, and a lost file is told of', async () => {
  const app = await start();
  const { page } = app;
  const { keyboard, press, sees, picture, goTo, chord, drag } = handsOn(app);
  const { kinds, modes } = layerCases(app.userDataDir);
  // The spread comes last, so a layer's own times win over 0.6 to 3. Only `gone` has its own.
  const layers = Object.entries({
    picture: { ...kinds.picture, x: 0.1, y: 0.1 },
    text: { ...kinds.text, text: '바다에서 하루', y: 0.6 },
    motion: kinds.motion,
    blend: { ...modes.difference, x: 0.75, y: 0.2, loop: true },
    gone: { ...kinds.picture, path: join(app.userDataDir, 'assets', 'gone.png'), from: 3.2, to: 3.8 },
  }).map(([id, layer]) => ({ id, from: 0.6, to: 3, ...layer }) as Layer);
  const { id } = await openEditor(
    app,
    video,
    {
      type: 'add-clip',
      clipId: 'first',
      title: '첫째',
      segments: [{ id: 'a', sourceStart: 0, sourceEnd: 4 }],
    },
    {
      type: 'add-clip',
      clipId: 'second',
      title: '둘째',
      segments: [{ id: 'b', sourceStart: 5, sourceEnd: 7 }],
    },
    { type: 'set-design', clipId: 'first', design: { renderQuality: 'hd', layers } },
  );
  // The drags below are partly in fixed pixels, so their results depend on the size of the window.
  await page.setViewport({ width: 1440, height: 900 });

  // Each attempt saves again and reads the stored project, so a slow save is simply retried.
  // Layers are keyed by id; `last` reaches a pasted layer, whose id the test can't know.
  const saved = (clip = 0) =>
    expect.poll(async () => {
      await chord('s');
      const { layers = [] } = (await storedProject(app, id)).clips[clip]!.design;
      return { ...Object.fromEntries(layers.map((layer) => [layer.id, layer])), last: layers.at(-1) };
    }, soon);
  const boxOf = async (selector: string) =>
    (await (await page.locator(selector).waitHandle()).boundingBox())!;
  // Two digits mean a difference below 0.005.
  const near = (value: number) => expect.closeTo(value, 2);
  const onStage = (name: string) => `[data-stage-layer="${name}"]`;

  await sees('파일을 읽을 수 없는');
  // At 1 second the layers that run from 0.6 to 3 are on the stage, while `gone` starts only at
  // 3.2.
  await goTo(1);
  const frame = await boxOf('[data-stage-frame]');
  // Drags slightly past the middle of the frame. The picture snaps to it.
  await drag(onStage('picture'), 0.25 * frame.width + 2, 0);
  // 0.1 + 0.25 = 0.35, and with a width of 0.3 the middle is at 0.5. Snapping swallows the 2 extra
  // pixels.
  await saved().toMatchObject({ picture: { x: 0.35 } });
  await drag(CORNER, 40, 26);
  await saved().toMatchObject({ picture: { x: 0.35, w: expect.toSatisfy((w) => w > 0.36) } });
  await picture('chosen');
  await chord('z');
  await keyboard.press('ArrowRight');
  // The undo took back only the resizing: the width is 0.3 again, but the earlier move stays. The
  // arrow key then adds 0.004.
  await saved().toMatchObject({ picture: { x: 0.354, w: 0.3 } });
  await press('좌우 뒤집기');

  await drag(onStage('motion'), 0, 0.4 * frame.height);
  // Dragged after `motion`, so that the text is the chosen layer whose corner is pulled next.
  await drag(onStage('text'), 0, -0.1 * frame.height);
  await saved().toMatchObject({
    picture: { flip: true },
    motion: { y: expect.closeTo(0.8, 1) },
    text: { y: expect.closeTo(0.5, 1) },
  });
  await drag(CORNER, -20, -8);
  await saved().toMatchObject({ text: { size: expect.toSatisfy((size) => size < 90) } });

  // The text lasts from 0.6 to 3, so its bar is 2.4 seconds wide.
  const secondPx = (await boxOf('[data-lane-layer="text"]')).width / 2.4;
  await drag('[data-lane-layer="text"] [data-edge="end"]', -secondPx, 0);
  // Drags the layer until it ends at the playhead.
  await drag('[data-lane-layer="text"]', 0.4 * secondPx - 4, 0);
  // Trimming moves the end from 3 to 2. Moving the whole layer by 0.4 then gives 1 to 2.4,
  // although the drag was 4 pixels short.
  await saved().toMatchObject({ text: { from: 1, to: near(2.4) } });
  await page.setViewport({ width: 1280, height: 680 });
  await picture('small window');

  await press('요소 잠그기');
  await drag(onStage('text'), 0, 40);
  await sees('요소가 잠겨 있어요');
  await press('요소 잠그기');
  await saved().toMatchObject({ text: { y: expect.closeTo(0.5, 1) } });
  // Copied before it is deleted, since the paste into the second clip below needs it.
  await chord('c');
  await keyboard.press('Delete');
  await saved().not.toHaveProperty('text');

  await chord('e');
  // Both messages must appear: the film is made in spite of the lost file, and the user is still
  // told of it.
  await page.waitForFunction(
    () => /만들었어요.*파일을 읽을 수 없는/.test(document.querySelector('header')!.textContent),
    soon,
  );
  await picture('made');

  await page.locator('::-p-aria(클립)').click();
  await page.locator('[role="menuitemradio"]::-p-text(둘째)').click();
  await chord('v');
  // The copy keeps its length, 2.4 - 1 = 1.4 seconds, but starts at 0 in the other clip.
  await saved(1).toMatchObject({ last: { kind: 'text', from: 0, to: near(1.4) } });
  await app.quit();
});
