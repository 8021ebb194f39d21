import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Design } from '#shared/project/project-types.ts';
import { distanceToFilm, filmAndStopAt } from './film-frame.ts';
import { newFolder, startApp } from './harness.ts';
import { makeVideo, openEditor } from './sea-editor.ts';

interface StageCase {
  design: Design;
  title?: boolean;
  /** The transition into the second cut. */
  transition?: 'slide-left' | 'fade' | 'move-dissolve';
  /** Which of the two cuts shows the second camera. */
  camera?: 1 | 2;
  /** A face crosses the second camera's picture. */
  face?: true;
  /** Opens the clip with a part of the second cut. */
  hook?: true;
  /** Shows the clip over a dimmed dark red picture. */
  picture?: true;
  /** The frame of the film that is compared. */
  frame: number;
}

const CASES: Record<string, StageCase> = {
  'blurred, karaoke': {
    design: { layout: 'blur-background', captionAnimation: 'karaoke' },
    title: true,
    frame: 48,
  },
  'whole, zoomed and moved, a caption coming in': {
    design: {
      layout: 'original-fit',
      videoZoom: 1.6,
      videoAlignX: 20,
      videoAlignY: 80,
      captionAnimation: 'pop',
    },
    picture: true,
    frame: 2,
  },
  'square, in the middle of a transition': {
    design: { layout: 'square-title', aspect: '4:5', mirror: true, videoAlignX: 80 },
    title: true,
    transition: 'slide-left',
    frame: 64,
  },
  'filled, at another speed': {
    design: { layout: 'top-gradient', speed: 1.5, captionStyle: 'box' },
    transition: 'fade',
    frame: 42,
  },
  'above the texts, turned': {
    design: { layout: 'bottom-info', rotate: 90, videoAlignY: 30 },
    frame: 75,
  },
};

/** Cases in which the stage shows something other than the source at the playhead. */
const ELSEWHERE: Record<string, StageCase> = {
  'the cut before goes on moving': {
    design: { layout: 'original-fit', aspect: '16:9' },
    transition: 'move-dissolve',
    frame: 65,
  },
  'a second camera, unturned, dissolves': {
    design: { layout: 'original-fit', rotate: 180, mirror: true },
    camera: 1,
    transition: 'move-dissolve',
    frame: 64,
  },
  'a second camera slides out': {
    design: { layout: 'original-fit' },
    camera: 1,
    transition: 'slide-left',
    frame: 64,
  },
  'a second camera, at its own time': { design: { layout: 'top-gradient' }, camera: 2, frame: 70 },
  'a face in the picture of a second camera': {
    design: { layout: 'top-gradient', faceFollow: 'smooth', mirror: true },
    camera: 2,
    face: true,
    frame: 100,
  },
  'a hook': { design: { layout: 'blur-background' }, hook: true, frame: 12 },
};

function commandsFor(
  name: string,
  { design, title, transition, camera, face, hook }: StageCase,
): EditCommand[] {
  const segments = [
    { id: `${name} 1`, sourceStart: 0, sourceEnd: 2 },
    { id: `${name} 2`, sourceStart: 6, sourceEnd: 9 },
  ];
  return [
    { type: 'add-clip', clipId: name, title: name, segments },
    { type: 'set-design', clipId: name, design: { renderQuality: 'hd', ...design } },
    ...(title
      ? [
          {
            type: 'set-title',
            clipId: name,
            title: { mode: 'fixed', line1: '바다에서', line2: '하루' },
            keepsName: true,
          } as const,
        ]
      : []),
    ...(transition
      ? [{ type: 'set-segment-transition', clipId: name, segmentId: segments[1]!.id, transition } as const]
      : []),
    ...(camera
      ? [{ type: 'set-segment-angles', clipId: name, angles: { [`${name} ${camera}`]: 'side' } } as const]
      : []),
    ...(face
      ? [
          {
            type: 'set-segment-track',
            clipId: name,
            segmentId: `${name} ${camera}`,
            faceTrack: Array.from({ length: 13 }, (_, at) => [6 + at / 4, 0.2 + at / 20, 0.4, 0.2]),
            faceAngle: 'side',
          } as const,
        ]
      : []),
    ...(hook
      ? [
          { type: 'add-segment', clipId: name, segmentId: 'hook', sourceStart: 6, sourceEnd: 8 } as const,
          { type: 'set-cold-open', clipId: name, segmentId: 'hook', teaser: true } as const,
        ]
      : []),
  ];
}

/** Compares the stage with the film in each case, and leaves the last clip open. */
async function compare(cases: Record<string, StageCase>) {
  const folder = newFolder('stage');
  const video = makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast', '-crf', '12');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`] });
  const { page } = app;
  const clips = Object.entries(cases);
  const path = join(app.userDataDir, 'shorts-source-media', 'side.mp4');
  mkdirSync(dirname(path), { recursive: true });
  // The second camera films in HDR. It is grey, because browsers convert strong HDR colours in their own way.
  const hdr = 'hue=s=0,setparams=colorspace=bt2020nc:color_primaries=bt2020:color_trc=arib-std-b67';
  if (clips.some(([, { camera }]) => camera))
    makeVideo(path, '-vf', `vflip,crop=1200:720,${hdr}`, '-preset', 'ultrafast', '-crf', '12');
  const side = { id: 'side', name: 'side', path, offset: 0.5, durationSeconds: 10, width: 1200, height: 720 };
  const red = join(app.userDataDir, 'assets', 'red.png');
  mkdirSync(dirname(red), { recursive: true });
  const drawing = '-v error -f lavfi -i color=0xc00000:s=90x160 -frames:v 1'.split(' ');
  execFileSync('ffmpeg', [...drawing, red]);
  const pictures = clips
    .filter(([, { picture }]) => picture)
    .map(([clipId]): EditCommand => {
      return { type: 'set-background', clipId, background: { kind: 'image', path: red, dim: 0.3 } };
    });
  const cameras: EditCommand = { type: 'set-camera-angles', angles: [side] };
  const project = await openEditor(
    app,
    video,
    cameras,
    ...clips.flatMap(([name, each]) => commandsFor(name, each)),
    ...pictures,
  );

  for (const [name, { frame }] of clips) {
    const { outputUrl: url } = await filmAndStopAt(page, project, name, frame);
    await expect
      .poll(() => distanceToFilm(page, url, frame), { message: name })
      .toMatchObject({
        mean: expect.toSatisfy((levels) => levels < 4),
        // A missing caption would differ by more.
        others: expect.toSatisfy((percent) => percent < 0.6),
      });
  }
  return app;
}

test('second cameras, a moving dissolve and a hook stand on the stage as in the film', async () => {
  await (await compare(ELSEWHERE)).quit();
});

test('what stands still on the stage is the frame of the film', async () => {
  const app = await compare(CASES);
  const { page } = app;
  // The last clip plays across its gap and stops at its end.
  await page.keyboard.press('Home');
  await page.keyboard.press('Space');
  const clock = () => page.evaluate(() => document.querySelector('main .figures')?.textContent);
  await expect.poll(clock).toBe('0:05.0 / 0:05.0');
  await page.locator('::-p-aria(재생)').wait();
  await app.quit();
});
