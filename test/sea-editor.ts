import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { pid } from 'node:process';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project, ProjectSource } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import type { App } from './harness.ts';

/** Stores a project of a video. Its name is 바다, and the home screen lists it after a reload. */
export async function storeProject(
  { page }: Pick<App, 'page'>,
  videoPath: string,
  commands: EditCommand[],
  size?: Partial<ProjectSource>,
): Promise<Project> {
  const file = await page.evaluate((path) => qxDesktop!.shorts.inspectVideo({ videoPath: path }), videoPath);
  const source = { ...sampleProject.source!, ...file, ...size };
  const project = edited({ ...sampleProject, clips: [], source }, ...commands);
  await page.evaluate(
    (made) => qxDesktop!.project.create({ id: made.id, name: made.name, project: made }),
    project,
  );
  return project;
}

/** Returns a project as it is stored on the disk. */
export async function storedProject({ page }: Pick<App, 'page'>, id = 'project'): Promise<Project> {
  const answer = await page.evaluate((asked) => qxDesktop!.project.load({ id: asked }), id);
  return (answer as { project: Project }).project;
}

/** Opens a project with a ten-second video in the editor. */
export async function openEditor(
  app: Pick<App, 'page'>,
  videoPath: string,
  ...commands: EditCommand[]
): Promise<Project> {
  const { page } = app;
  await page.setViewport({ width: 1440, height: 1000 });
  const size = { durationSeconds: 10, width: 1280, height: 720 };
  const project = await storeProject(app, videoPath, commands, size);
  await page.reload();
  await page.locator('::-p-text(바다)').click();
  await page.locator('::-p-aria(재생)').wait();
  return project;
}

/** Blurring takes seconds, and many tests use the same video. */
const MADE = join('dist', 'test-videos');

/** Makes a test video with soft edges, since browser and ffmpeg scale sharp ones differently. */
export function makeVideo(path: string, ...codec: string[]): string {
  // By default ffmpeg writes another colour matrix than players expect in a video of this size.
  const colours = 'format=gbrp,scale=out_color_matrix=bt709,format=yuv420p';
  const picture = `testsrc2=s=1280x720:r=30:d=10,${colours},gblur=sigma=4`;
  const sources = ['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=d=10', '-pix_fmt', 'yuv420p'];
  const args = [...sources, ...codec];
  const made = join(MADE, `${createHash('sha256').update(args.join(' ')).digest('hex')}.mp4`);
  if (!existsSync(made)) {
    mkdirSync(MADE, { recursive: true });
    // Another test may make the same video at this moment.
    const part = join(MADE, `${pid}.mp4`);
    execFileSync('ffmpeg', ['-v', 'error', '-y', ...args, part]);
    renameSync(part, made);
  }
  copyFileSync(made, path);
  return path;
}
