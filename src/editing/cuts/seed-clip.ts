import { clamp } from '#shared/numbers.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';
import { MIN_CUT_SECONDS } from './cut-commands.ts';

const SEED_SECONDS = 30;
const SEED_CUT_ID = 'seed';

/** Gives a clip without cuts a first cut at the start of the speech, so that the user has something to see and drag. */
export function seedEmptyClip(project: Project, clipId: string): Project {
  const length = project.source?.durationSeconds ?? 0;
  if (project.clips.find(({ id }) => id === clipId)?.segments.length !== 0 || !(length > 0)) return project;
  const sourceStart = clamp(
    project.transcript?.words[0]?.start ?? 0,
    0,
    Math.max(0, length - MIN_CUT_SECONDS),
  );
  const sourceEnd = Math.min(length, sourceStart + SEED_SECONDS);
  return applyCommand(project, {
    type: 'add-segment',
    clipId,
    segmentId: SEED_CUT_ID,
    sourceStart,
    sourceEnd,
  });
}
