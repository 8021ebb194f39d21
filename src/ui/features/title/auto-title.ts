// Keeps automatically placed titles off faces, in the open clip and in every clip before its export.
import { same } from '#shared/project/checks/fields.ts';
import type { AutomaticCommand } from '#shared/project/edit-commands.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { firstCuts, knownHeads, lookForFilm } from '#ui/features/stage/picture/known-faces.ts';
import { useKnownFaces } from '#ui/features/stage/picture/use-known-faces.ts';
import type { RenderStep } from '#ui/places/steps.ts';
import { freeTitleSpot, mayCoverFaces } from './auto-title-place.ts';

export const textRectsOf = async (payload: RenderPayload) =>
  (await qxDesktop!.shorts.stage.captions(payload)).textRects;

/** Returns no commands when the title is in the right place, or when the user has placed it. */
async function placeCommands(project: Project, clip: Clip): Promise<AutomaticCommand[]> {
  if (!clip.autoTitle) return [];
  const faces = knownHeads(project, clip, firstCuts(clip));
  const spot = await freeTitleSpot(project, clip, faces, textRectsOf).catch(() => null);
  return !spot || same(spot, clip.autoTitle) ? [] : [{ type: 'set-auto-title', clipId: clip.id, spot }];
}

export const placeTitles: RenderStep = async ({ project, clipIds, signal, onLooking }) => {
  const measured: AutomaticCommand[] = [];
  for (const clip of project.clips) {
    if (signal?.aborted) break;
    if (!clipIds.includes(clip.id) || !clip.autoTitle || !clip.design.title) continue;
    const needsFaces = await mayCoverFaces(project, clip, textRectsOf).catch(() => true);
    const why = needsFaces ? await lookForFilm(project, clip, onLooking) : null;
    // A title that was placed before stays there, because without the faces it could be moved onto one.
    if (why && (clip.autoTitle.positionPreset || clip.autoTitle.room)) continue;
    measured.push(...(await placeCommands(project, clip)));
  }
  return { measured };
};

/** Renders nothing. */
export function AutoTitle() {
  useKnownFaces(placeCommands);
  return null;
}
