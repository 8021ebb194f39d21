import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { lacksRealFaces, makeWalk, REAL_MODEL } from '#vision/testing/real-faces.ts';
import { distanceToFilm, filmOf } from './film-frame.ts';
import { handsOn } from './hands.ts';
import { newFolder, startApp } from './harness.ts';
import { openEditor, storedProject } from './sea-editor.ts';
import { soon } from './soon.ts';

test.skipIf(lacksRealFaces)(
  'a lying source is set upright, and stage and film glide after its face alike, and after that of a second camera',
  async () => {
    const folder = newFolder('faces');
    const app = await startApp({
      args: [`--qx-smoke-output-dir=${folder}`],
      env: { QX_FACE_MODEL: REAL_MODEL },
    });
    const { page } = app;
    const { sees, press, goTo, picture } = handsOn(app);
    const path = join(app.userDataDir, 'shorts-source-media', 'side.mp4');
    mkdirSync(dirname(path), { recursive: true });
    makeWalk(path, { finish: 'hflip' });
    const side = {
      id: 'side',
      name: 'side',
      path,
      offset: 0.5,
      durationSeconds: 10,
      width: 640,
      height: 360,
    };
    const { id } = await openEditor(
      app,
      makeWalk(join(folder, 'walk.mp4'), { finish: 'transpose=2' }),
      {
        type: 'add-clip',
        clipId: 'walk',
        title: 'walk',
        segments: [{ id: 'cut', sourceStart: 1, sourceEnd: 6 }],
      },
      { type: 'set-design', clipId: 'walk', design: { renderQuality: 'hd' } },
      { type: 'set-mirror', clipId: 'walk', mirror: true },
      { type: 'set-camera-angles', angles: [side] },
    );
    const saved = () => storedProject(app, id);

    await sees('옆으로 누워');
    await picture('lying');
    await press('바로 세우기');
    await press('화면', 'tab');
    await press('말하는 사람');
    await sees('얼굴을 따라 세로로');
    await expect
      .poll(async () => (await saved()).clips[0]!.design, soon)
      .toMatchObject({ rotate: 90, faceFollow: 'smooth' });

    const film = await filmOf(page, await saved(), 'walk');
    await page.evaluate(() => (document.activeElement as HTMLElement).blur());
    await goTo(3);
    await expect
      .poll(async () => (await distanceToFilm(page, film.outputUrl, 90)).others, soon)
      .toBeLessThan(2);
    // The crop has moved since the first frame. If it hadn't, this frame would look the same as well.
    expect((await distanceToFilm(page, film.outputUrl, 15)).others).toBeGreaterThan(10);
    await picture('gliding');

    // The second camera has the person on the other side, and is searched as soon as the cut shows it.
    await press('카메라 2');
    await expect
      .poll(async () => (await saved()).clips[0]!.segments[0], soon)
      .toMatchObject({ angle: 'side', faceAngle: 'side', face: { cx: expect.toSatisfy((cx) => cx > 0.4) } });
    const other = await filmOf(page, await saved(), 'walk');
    await expect
      .poll(async () => (await distanceToFilm(page, other.outputUrl, 90)).others, soon)
      .toBeLessThan(2);
    expect((await distanceToFilm(page, other.outputUrl, 15)).others).toBeGreaterThan(10);
    await picture('other camera');
    await app.quit();
  },
);
