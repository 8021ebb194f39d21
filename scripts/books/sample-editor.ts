import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { SAMPLES } from '#editing/proposals/samples.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import type { App } from '../../test/harness.ts';

/** Returns a project with one of the sample videos and its transcript. */
export function sampleWith(id: string, ...commands: EditCommand[]): Project {
  const { title, seconds, credit } = SAMPLES.find((sample) => sample.id === id)!;
  const path = resolve('assets', 'sample', `${id}.mp4`);
  const transcript = JSON.parse(readFileSync(path.replace('.mp4', '-transcript.json'), 'utf8'));
  const source = { ...sampleProject.source!, path, durationSeconds: seconds, credit };
  return edited(
    { ...sampleProject, id, name: title, clips: [], source },
    { type: 'set-transcript', transcript },
    ...commands,
  );
}

/** Returns the commands for a clip with a single cut that fills the frame. */
export const clipOf = (title: string, sourceStart: number, sourceEnd: number): EditCommand[] => [
  { type: 'add-clip', clipId: 'clip', title, segments: [{ id: 'cut', sourceStart, sourceEnd }] },
  { type: 'set-design', clipId: 'clip', design: { renderQuality: 'hd', layout: 'top-gradient' } },
];

/** Saves the project, replacing any earlier one with its id, and opens it in the editor. */
export async function openProject({ page }: App, project: Project): Promise<void> {
  await page.reload();
  await page.evaluate(async (given) => {
    const file = await qxDesktop!.shorts.inspectVideo({ videoPath: given.source!.path });
    const made = { ...given, source: { ...given.source!, ...file } };
    await qxDesktop!.project.create({ id: made.id, name: made.name, project: made });
  }, project);
  await page.reload();
  await page.locator(`main ::-p-text(${project.name})`).click();
  await page.waitForSelector('[data-cut]');
}
