// Frames people by itself until the user does, in the open clip and in every clip before its export.
import { framesForPeople, mayFramePeople } from '#editing/place/people-frames.ts';
import { same } from '#shared/project/checks/fields.ts';
import { isFramedByHand } from '#shared/project/cuts/shown-frame.ts';
import type { AutomaticCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { areFacesKnown, knownPeople, lookForFilm } from '#ui/features/stage/picture/known-faces.ts';
import { useKnownFaces } from '#ui/features/stage/picture/use-known-faces.ts';
import type { RenderStep } from '#ui/places/steps.ts';

const isFramed = ({ design, segments }: Clip) => segments.every((cut) => isFramedByHand(design, cut));

function frameCommands(project: Project, clip: Clip): AutomaticCommand[] {
  if (isFramed(clip)) return [];
  // Known faces are lost when the application ends, but the framing that they led to is stored.
  const isKept = clip.segments.some(({ autoFrame }) => autoFrame) && !areFacesKnown(project, clip);
  const frames = framesForPeople(clip, (cut) => ({
    ...knownPeople(project, clip, cut),
    ...(isKept && { earlier: cut.autoFrame ?? null }),
  }));
  const changed = clip.segments.filter(({ id, autoFrame = null }) => !same(frames[id], autoFrame));
  if (changed.length === 0) return [];
  return [{ type: 'set-segment-auto-frames', clipId: clip.id, frames }];
}

export const framePeople: RenderStep = async ({ project, clipIds, signal, onLooking }) => {
  const measured: AutomaticCommand[] = [];
  for (const clip of project.clips) {
    if (signal?.aborted) break;
    if (!clipIds.includes(clip.id) || isFramed(clip)) continue;
    if (mayFramePeople(clip)) await lookForFilm(project, clip, onLooking);
    measured.push(...frameCommands(project, clip));
  }
  return { measured };
};

/** Renders nothing. */
export function AutoFrame() {
  useKnownFaces(frameCommands);
  return null;
}
