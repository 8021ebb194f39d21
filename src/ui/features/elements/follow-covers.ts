// Keeps mosaics on what they hide when the picture moves under them: after a change of layout, crop or cut.

import type { Box } from '#geometry/crop-framing.ts';
import { patched, same } from '#shared/project/checks/fields.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import {
  type BlurLayer,
  type Clip,
  type Design,
  MAX_LAYERS,
  type Project,
  type Segment,
} from '#shared/project/project-types.ts';
import { layersOf } from '#ui/editor/layers/layer-actions.ts';
import { boxOf, boxOver, type ClipPicture, meet, placesUnder } from './cover-layers.ts';
import { clipPicture, coversOfClip } from './cover-subtitles.ts';

const PLACING = [
  'aspect',
  'layout',
  'background',
  'title',
  'videoZoom',
  'videoAlignX',
  'videoAlignY',
  'videoPlace',
  'videoCard',
  'dualFrame',
  'faceFollow',
  'faceZoomMax',
  'rotate',
  'mirror',
  'sourceCrop',
] as const satisfies (keyof Design)[];

const FRAMING = [
  'layout',
  'frame',
  'mirror',
  'focus',
  'dualTop',
  'faceZoom',
  'followPick',
  'angle',
] as const satisfies (keyof Segment)[];

const placingOf = ({ design, segments }: Clip) => [
  PLACING.map((key) => design[key]),
  segments.map(({ captions, ...cut }) => cut),
];

/** Whether the user has chosen another framing for the clip or for one of its cuts. */
const isReframed = (was: Clip, clip: Clip) =>
  PLACING.some((key) => !same(was.design[key], clip.design[key])) ||
  clip.segments.some((cut) => {
    const old = was.segments.find(({ id }) => id === cut.id);
    return old && FRAMING.some((key) => !same(old[key], cut[key]));
  });

const mosaicsOf = (clip: Clip) => layersOf(clip).filter((layer) => layer.kind === 'blur');

const laidBox = (of: Box & Pick<BlurLayer, 'strength'>) => ({ ...boxOf(of), strength: of.strength ?? 1 });

/** Lays a mosaic over what `old`, its earlier state, hid in the picture as it was. */
function laidOver(mosaic: BlurLayer, old: BlurLayer, was: ClipPicture, now: ClipPicture): Patch<BlurLayer> {
  const known = mosaic.laid?.hides ?? [];
  // The user may have lengthened the mosaic since these places were noted.
  const added = placesUnder({ ...old, ...laidBox(old) }, was).filter(
    (place) => !known.some((other) => meet(place, other)),
  );
  const hides = [...known, ...added];
  const own = laidBox(mosaic.laid ?? mosaic);
  const box = boxOver(hides, own, mosaic, now);
  return box ? { ...box, laid: box === own ? null : { ...own, hides } } : {};
}

/** Lays the covers of burned-in subtitles anew, since another look shows the band in other places. */
function coversAgain(project: Project, clip: Clip, band: Box, ids: readonly string[]): EditCommand[] {
  const layers = layersOf(clip);
  const covers = mosaicsOf(clip).filter(({ id }) => ids.includes(id));
  const others = layers.filter(({ id }) => !ids.includes(id));
  const [first] = covers;
  const place = first ? layers.indexOf(first) : others.length;
  const fresh = coversOfClip(project, clip, band, MAX_LAYERS - others.length).map((layer, at) => ({
    ...layer,
    id: covers[at]?.id ?? layer.id,
    strength: first?.strength ?? layer.strength,
  }));
  if (same(fresh, covers)) return [];
  const subtitleCover = { band, layers: fresh.map(({ id }) => id) };
  const design = { layers: others.toSpliced(place, 0, ...fresh), subtitleCover };
  return [{ type: 'set-design', clipId: clip.id, design }];
}

const spanAndBox = (mosaic: BlurLayer | undefined) => mosaic && [mosaic.from, mosaic.to, boxOf(mosaic)];

export function coversAfter(before: Project, after: Project): EditCommand[] {
  return after.clips.flatMap((clip): EditCommand[] => {
    const { id: clipId } = clip;
    const { subtitleCover } = clip.design;
    const was = before.clips.find(({ id }) => id === clipId);
    const mosaics = new Map(mosaicsOf(clip).map((mosaic) => [mosaic.id, mosaic]));
    if (!was || was === clip || (mosaics.size === 0 && !subtitleCover)) return [];
    const earlier = new Map(mosaicsOf(was).map((mosaic) => [mosaic.id, mosaic]));
    const isMoved = before.source !== after.source || !same(placingOf(was), placingOf(clip));
    const commands: EditCommand[] = [];

    const { band, layers: covers = [] } = subtitleCover ?? {};
    const isLaidByHand =
      subtitleCover === was.design.subtitleCover &&
      covers.some((id) => !same(spanAndBox(earlier.get(id)), spanAndBox(mosaics.get(id))));
    if (band && isLaidByHand) {
      // Without their band, the covers are mosaics like any other.
      commands.push({ type: 'set-design', clipId, design: { subtitleCover: { layers: covers } } });
    } else if (band) {
      if (isMoved) commands.push(...coversAgain(after, clip, band, covers));
      for (const id of covers) mosaics.delete(id);
    }

    // A crop that glides with a face moves under a mosaic anyway. Other edges or newly found faces only change its way.
    const isFollowed = isMoved && (clip.design.faceFollow !== 'smooth' || isReframed(was, clip));
    const [oldPicture, picture] = isFollowed ? [clipPicture(before, was), clipPicture(after, clip)] : [];
    for (const [layerId, mosaic] of mosaics) {
      const old = earlier.get(layerId);
      let patch: Patch<BlurLayer> = {};
      if (!old || !same(laidBox(old), laidBox(mosaic))) patch = { laid: null };
      else if (oldPicture && picture) patch = laidOver(mosaic, old, oldPicture, picture);
      if (!same(patched(mosaic, patch), mosaic))
        commands.push({ type: 'update-layer', clipId, layerId, patch });
    }
    return commands;
  });
}
