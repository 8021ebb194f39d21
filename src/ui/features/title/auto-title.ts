// Moves a title off eyes and mouth, once for each look and frame: in the open clip, or before the clip's export. After
// that, only the user moves it.
import { matesOf } from '#editing/scratch/made/template-motion.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { AutomaticCommand } from '#shared/project/edit-commands.ts';
import { arrangementOf, lacksPlaces } from '#shared/project/looks/shown-title.ts';
import { without } from '#shared/project/looks/templates.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Clip, Layer, Project, TitleSpot } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { asWanted, besideAgain, spotOf } from '#ui/features/elements/beside-others.ts';
import { areFacesKnown, firstCuts, knownHeads, lookForFilm } from '#ui/features/stage/picture/known-faces.ts';
import { useKnownFaces } from '#ui/features/stage/picture/use-known-faces.ts';
import type { RenderStep } from '#ui/places/steps.ts';
import { freeTitleSpot, mayCoverFaces } from './auto-title-place.ts';

export const textRectsOf = async (payload: RenderPayload) =>
  (await qxDesktop!.shorts.stage.captions(payload)).textRects;

const isUnplaced = (clip: Clip) =>
  (clip.design.title || clip.design.layers?.length) && clip.autoTitle && lacksPlaces(clip);

const spotFor = (project: Project, clip: Clip) =>
  freeTitleSpot(project, clip, knownHeads(project, clip, firstCuts(clip)), textRectsOf).catch(() => null);

const placing = ({ id, design }: Clip, spot: TitleSpot): AutomaticCommand => ({
  type: 'set-auto-title',
  clipId: id,
  spot: { ...spot, foundIn: arrangementOf(design) },
});

/** The measured box of an element with all that stands together with it, relative to the element's position. */
function sizeWith(mates: readonly Layer[], own: Layer, { layerRects }: StageCaptions) {
  const boxes = [own, ...mates].flatMap(({ id, x, y }) => {
    const { offsetX, offsetY, w, h } = layerRects[id] ?? {};
    return w && h ? { x: x - own.x + offsetX!, y: y - own.y + offsetY!, w, h } : [];
  });
  if (boxes.length === 0) return undefined;
  const [offsetX, offsetY] = [Math.min(...boxes.map(({ x }) => x)), Math.min(...boxes.map(({ y }) => y))];
  const w = Math.max(...boxes.map((box) => box.x + box.w)) - offsetX;
  return { text: { offsetX, offsetY, w, h: Math.max(...boxes.map((box) => box.y + box.h)) - offsetY } };
}

/**
 * Places the title, and then the elements that nobody has moved, since they keep clear of it. The title's command comes
 * last: with it, a clip counts as placed.
 */
async function withElements(before: Project, clip: Clip, spot: TitleSpot): Promise<AutomaticCommand[]> {
  const commands: AutomaticCommand[] = [];
  const titled = placing(clip, spot);
  let project = applyCommand(before, titled);
  const payload = buildPayload(project, clip.id)!;
  const shown = await qxDesktop!.shorts.stage.captions({ ...payload, layers: payload.layers?.map(asWanted) });
  for (const [place, { id: layerId }] of (clip.design.layers ?? []).entries()) {
    const open = project.clips.find(({ id }) => id === clip.id)!;
    const layers = open.design.layers!;
    const inserted = layers[place]!;
    const mates = matesOf(inserted, layers);
    // Those that are placed later don't count yet, or the places would depend on the look before.
    const placed = layers.filter(
      (each, at) => !mates.includes(each) && (at <= place || asWanted(each) === each),
    );
    const others = { ...open, design: { ...open.design, layers: placed } };
    const patch = spotOf(besideAgain(inserted, others, sizeWith(mates, inserted, shown), shown));
    if (same(patch, spotOf(inserted))) continue;
    const moved = { clipId: clip.id, layerId, patch };
    commands.push({ type: 'settle-layer', ...moved, inserted, foundIn: arrangementOf(clip.design) });
    project = applyCommand(project, { type: 'update-layer', ...moved });
  }
  return [...commands, titled];
}

export const placeTitles: RenderStep = async ({ project, clipIds, signal, onLooking }) => {
  const measured: AutomaticCommand[] = [];
  for (const clip of project.clips) {
    if (signal?.aborted) break;
    if (!clipIds.includes(clip.id) || !isUnplaced(clip)) continue;
    const needsFaces = await mayCoverFaces(project, clip, textRectsOf).catch(() => true);
    const hasElements = clip.design.layers?.some((layer) => asWanted(layer) !== layer);
    const isUnknown = (needsFaces || hasElements) && (await lookForFilm(project, clip, onLooking));
    if (needsFaces && isUnknown) continue;
    const spot = await spotFor(project, clip);
    const commands = spot ? await withElements(project, clip, spot) : [];
    // That a title stays where it is needn't be noted before its clip is opened.
    const isSame = spot && same(spot, without(clip.autoTitle!, ['foundIn']));
    measured.push(...(isSame ? commands.slice(0, -1) : commands));
  }
  return { measured };
};

async function placeOpenTitle(project: Project, clip: Clip): Promise<AutomaticCommand[]> {
  if (!isUnplaced(clip) || !areFacesKnown(project, clip)) return [];
  const spot = await spotFor(project, clip);
  return spot ? withElements(project, clip, spot) : [];
}

/** Renders nothing. */
export function AutoTitle() {
  useKnownFaces(placeOpenTitle);
  return null;
}
