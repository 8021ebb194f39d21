import { buildPayload } from '#shared/project/build-payload.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';

/** What a clip without cuts would be with all of the source in it. The project stays as it is. */
export function firstCutPreview(project: Project, clipId: string) {
  const { source, transcript, clips } = project;
  const clip = clips.find(({ id }) => id === clipId);
  if (clip?.segments.length !== 0 || !transcript || !source || !(source.durationSeconds > 0)) return null;
  const { from: sourceStart, to: sourceEnd } = source.section ?? { from: 0, to: source.durationSeconds };
  const whole = applyCommand(project, {
    type: 'add-segment',
    clipId,
    segmentId: 'first-cut',
    sourceStart,
    sourceEnd,
  });
  const payload = buildPayload(whole, clipId);
  return payload && { payload, segments: whole.clips[clips.indexOf(clip)]!.segments };
}
