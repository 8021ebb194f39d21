// Moves a title off eyes and mouth, once for each look and frame: in the open clip, or before the clip's export. After
// that, only the user moves it.
import { same } from '#shared/project/checks/fields.ts';
import type { AutomaticCommand } from '#shared/project/edit-commands.ts';
import { arrangementOf } from '#shared/project/looks/shown-title.ts';
import { without } from '#shared/project/looks/templates.ts';
import type { Clip, Project, TitleSpot } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { areFacesKnown, firstCuts, knownHeads, lookForFilm } from '#ui/features/stage/picture/known-faces.ts';
import { useKnownFaces } from '#ui/features/stage/picture/use-known-faces.ts';
import type { RenderStep } from '#ui/places/steps.ts';
import { freeTitleSpot, mayCoverFaces } from './auto-title-place.ts';

export const textRectsOf = async (payload: RenderPayload) =>
  (await qxDesktop!.shorts.stage.captions(payload)).textRects;

const isUnplaced = ({ autoTitle, design }: Clip) =>
  design.title && autoTitle && autoTitle.foundIn !== arrangementOf(design);

const spotFor = (project: Project, clip: Clip) =>
  freeTitleSpot(project, clip, knownHeads(project, clip, firstCuts(clip)), textRectsOf).catch(() => null);

const placing = ({ id, design }: Clip, spot: TitleSpot): AutomaticCommand => ({
  type: 'set-auto-title',
  clipId: id,
  spot: { ...spot, foundIn: arrangementOf(design) },
});

export const placeTitles: RenderStep = async ({ project, clipIds, signal, onLooking }) => {
  const measured: AutomaticCommand[] = [];
  for (const clip of project.clips) {
    if (signal?.aborted) break;
    if (!clipIds.includes(clip.id) || !isUnplaced(clip)) continue;
    const needsFaces = await mayCoverFaces(project, clip, textRectsOf).catch(() => true);
    if (needsFaces && (await lookForFilm(project, clip, onLooking))) continue;
    const spot = await spotFor(project, clip);
    // That a title stays where it is needn't be noted before its clip is opened.
    if (spot && !same(spot, without(clip.autoTitle!, ['foundIn']))) measured.push(placing(clip, spot));
  }
  return { measured };
};

async function placeOpenTitle(project: Project, clip: Clip): Promise<AutomaticCommand[]> {
  if (!isUnplaced(clip) || !areFacesKnown(project, clip)) return [];
  const spot = await spotFor(project, clip);
  return spot ? [placing(clip, spot)] : [];
}

/** Renders nothing. */
export function AutoTitle() {
  useKnownFaces(placeOpenTitle);
  return null;
}
