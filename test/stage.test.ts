import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Design, Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { distanceToFilm } from './film-frame.ts';
import { type App, newFolder, startApp } from './harness.ts';

interface StageCase {
  design: Design;
  title?: boolean;
  /** Into the second cut. */
  transition?: 'slide-left' | 'fade';
  /** The frame of the film to stop at. */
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

function commandsFor(name: string, { design, title, transition }: StageCase): EditCommand[] {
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
          } as const,
        ]
      : []),
    ...(transition
      ? [{ type: 'set-segment-transition', clipId: name, segmentId: segments[1]!.id, transition } as const]
      : []),
  ];
}

/** Opens a project with a video of ten seconds, in the application's editor. */
async function openEditor(app: App, videoPath: string, ...commands: EditCommand[]): Promise<Project> {
  const { page } = app;
  await page.setViewport({ width: 1440, height: 1000 });
  const file = await page.evaluate((path) => qxDesktop!.shorts.inspectVideo({ videoPath: path }), videoPath);
  const size = { durationSeconds: 10, width: 1280, height: 720 };
  const source = { ...sampleProject.source!, ...file, ...size };
  const project = edited({ ...sampleProject, clips: [], source }, ...commands);
  await page.evaluate(
    (made) => qxDesktop!.project.create({ id: made.id, name: made.name, project: made }),
    project,
  );
  await page.reload();
  await page.locator('::-p-text(바다)').click();
  await page.locator('::-p-aria(재생)').wait();
  return project;
}

/** Soft edges: how two programs scale a picture down is not what is compared here. */
function makeVideo(path: string, ...codec: string[]): string {
  // By itself ffmpeg writes colours as no player expects them in a video of this size.
  const colours = 'format=gbrp,scale=out_color_matrix=bt709,format=yuv420p';
  const picture = `testsrc2=s=1280x720:r=30:d=10,${colours},gblur=sigma=4`;
  const sources = ['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=d=10', '-pix_fmt', 'yuv420p'];
  execFileSync('ffmpeg', ['-v', 'error', ...sources, ...codec, path]);
  return path;
}

test('what stands still on the stage is the frame of the film', async () => {
  const folder = newFolder('stage');
  const video = makeVideo(join(folder, 'sea.mp4'), '-preset', 'ultrafast', '-crf', '12');
  const app = await startApp({ args: [`--qx-smoke-output-dir=${join(folder, 'saved')}`] });
  const { page } = app;
  const clips = Object.entries(CASES);
  const project = await openEditor(app, video, ...clips.flatMap(([name, each]) => commandsFor(name, each)));

  for (const [name, { frame }] of clips) {
    await page.locator('::-p-aria(클립)').click();
    await page.locator(`[role="menuitemradio"]::-p-text(${name})`).click();
    await page.keyboard.press('Home');
    for (let step = 0; step < frame; step += 1) await page.keyboard.press('ArrowRight');
    const film = await page.evaluate(async (payload) => {
      const place = await qxDesktop!.shorts.pickSavePath({ title: payload.candidate?.title });
      const saveTicket = place.canceled ? '' : place.ticket;
      return qxDesktop!.shorts.renderShort(payload, { saveTicket });
    }, buildPayload(project, name)!);
    const url = film.canceled ? '' : film.outputUrl;
    await expect
      .poll(() => distanceToFilm(page, url, frame), { timeout: 15_000, message: name })
      .toEqual({
        mean: expect.toSatisfy((levels) => levels < 4),
        // A missing caption makes up more.
        others: expect.toSatisfy((percent) => percent < 0.6),
      });
  }

  // The last clip plays on over its gap, and stops by itself.
  await page.keyboard.press('Home');
  await page.keyboard.press('Space');
  await page.locator('::-p-aria(멈추기)').wait();
  await page.locator('::-p-aria(재생)').wait();
  const clock = () => page.evaluate(() => document.querySelector('main .figures')?.textContent);
  await expect.poll(clock).toBe('0:05.0 / 0:05.0');
  await app.quit();
});
