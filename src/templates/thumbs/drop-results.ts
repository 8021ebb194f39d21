import { resolve } from 'node:path';
import { eachUsageFile } from '#projects/usage-scan.ts';
import { asRecord } from '#shared/record.ts';

function sourcePathOf(project: unknown): string | null {
  const path = asRecord(asRecord(project)?.source)?.path;
  return typeof path === 'string' && path ? resolve(path) : null;
}

/**
 * Removes a video's AI thumbnails together with its last project. An unreadable project might use the video, so the
 * thumbnails then stay.
 */
export async function dropThumbResultsFor(
  removedProject: unknown,
  { projectsDir, dropInput }: { projectsDir: string; dropInput(inputPath: string): Promise<unknown> },
): Promise<void> {
  const path = sourcePathOf(removedProject);
  if (!path) return;
  let isFree = true;
  await eachUsageFile({ projectsDir, refFiles: [] }, (file) => {
    isFree = file.problem === null && sourcePathOf(file.data) !== path;
    return isFree;
  });
  if (isFree) await dropInput(path);
}
