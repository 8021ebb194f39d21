// Notes what mosaics hide in the source's picture, and keeps their boxes on it when the picture moves under them.

import { coveredArea } from '#editing/layers/least-covered.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { AutomaticCommand, EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { fillsFrame, isPictureOver } from '#shared/project/layers/layer-kinds.ts';
import type {
  BlurLayer,
  Clip,
  Design,
  ImageLayer,
  Layer,
  PicturePlace,
  Project,
  VideoLayer,
} from '#shared/project/project-types.ts';
import { aspectOf, layersOf } from '#ui/editor/layers/layer-actions.ts';
import { layerFrameRect, overlapsInTime, shapeOf } from '#ui/editor/layers/layer-boxes.ts';
import { pictureRatios } from '#ui/editor/layers/shown-layers.ts';
import type { ClipsAtWork } from '#ui/places/steps.ts';
import { boxOver, type ClipPicture, meet, placesInCut, placesUnder, secondsUnder } from './cover-layers.ts';
import { clipPicture, placeOfBand } from './cover-subtitles.ts';

const PLACING = [
  'aspect',
  'layout',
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

/** The settings that decide where the frame shows the picture. Of the title only whether it needs room of its own. */
const placingOf = ({ design, autoTitle }: Clip) => [
  PLACING.map((key) => design[key]),
  [design.title?.mode, Boolean(design.title?.line1), Boolean(design.title?.tagColor), autoTitle?.room],
];
const cutsOf = ({ segments }: Clip) => segments.map(({ captions, ...cut }) => cut);
const isPlacedAlike = (one: Clip, other: Clip) =>
  same(placingOf(one), placingOf(other)) &&
  (one.segments === other.segments || same(cutsOf(one), cutsOf(other)));

const mosaicsOf = (clip: Clip) => layersOf(clip).filter((layer) => layer.kind === 'blur');

/** What the user changes by hand. */
const OWN = ['from', 'to', 'x', 'y', 'w', 'h', 'strength'] as const satisfies (keyof BlurLayer)[];
const SIDES = ['x', 'y', 'w', 'h'] as const;
const isBoxAsWas = (mosaic: BlurLayer, old: BlurLayer) => SIDES.every((side) => old[side] === mosaic[side]);

/** A box that was rounded on its way may be this much off, as a share of the frame. */
const ROUNDED = 0.003;
/** A place that lies under its rounded box may stick out a little. */
const ALMOST_ALL = 0.9;

function boxOf(picture: Layer, clip: Clip): Box {
  const ratio = 'path' in picture ? pictureRatios.get()[picture.path] : undefined;
  return layerFrameRect(picture, aspectOf(clip), { ratio });
}

/** Whether more than this share of a box lies on these areas. */
const liesOn = (box: Box, areas: Box[], share = 0.5) => coveredArea(box, areas) > box.w * box.h * share;

type Picture = ImageLayer | VideoLayer;
const picturesOf = (clip: Clip) => layersOf(clip).filter((layer): layer is Picture => isPictureOver(layer));

/** The inserted pictures that are below a mosaic all the time. */
function picturesBelow(mosaic: BlurLayer, clip: Clip): Picture[] {
  const layers = layersOf(clip);
  return picturesOf(clip).filter(
    (other) =>
      (fillsFrame(other) || layers.indexOf(other) < layers.indexOf(mosaic)) &&
      other.from <= mosaic.from &&
      mosaic.to <= other.to,
  );
}

/** The inserted picture on which a mosaic lies. */
function pictureBelow(mosaic: BlurLayer, clip: Clip): Picture | undefined {
  const below = picturesBelow(mosaic, clip).filter((other) => liesOn(mosaic, [boxOf(other, clip)]));
  return below.findLast((other) => !fillsFrame(other)) ?? below.at(-1);
}

/**
 * The upper left corner of an inserted picture, and what its width measures across and down the frame. Null if it fills
 * the frame and its shape isn't known.
 */
function spotOf(picture: Picture, clip: Clip): Box | null {
  const { x, y, w, path } = picture;
  const shape = shapeOf(aspectOf(clip));
  if (!fillsFrame(picture)) return { x, y, w, h: w * shape };
  const ratio = pictureRatios.get()[path];
  if (!ratio) return null;
  const whole = Math.max(1, 1 / (ratio * shape));
  return { x: (1 - whole) / 2, y: (1 - whole * ratio * shape) / 2, w: whole, h: whole * shape };
}

/** Keeps a mosaic on the inserted picture under it, which was moved or got another size; null if it wasn't. */
function boxOnPicture(old: BlurLayer, was: Clip, clip: Clip): Patch<BlurLayer> | null {
  const noted = picturesOf(was).find((other) => other.id === old.inPicture?.id && overlapsInTime(other, old));
  const picture = noted ?? pictureBelow(old, was);
  const moved = picturesOf(clip).find(({ id }) => id === picture?.id);
  const [before, after] = [picture && spotOf(picture, was), moved && spotOf(moved, clip)];
  if (!picture || !before || !after || same(before, after)) return null;
  const inPicture = (noted && old.inPicture) ?? {
    id: picture.id,
    x: (old.x - before.x) / before.w,
    y: (old.y - before.y) / before.h,
    w: old.w / before.w,
    h: old.h / before.h,
  };
  const [left, top] = [after.x + inPicture.x * after.w, after.y + inPicture.y * after.h];
  const [x, y] = [Math.max(0, left), Math.max(0, top)];
  const w = Math.min(1, left + inPicture.w * after.w) - x;
  const h = Math.min(1, top + inPicture.h * after.h) - y;
  // A place that the frame no longer shows is noted, since it may come back.
  return { inPicture, ...(w > 0 && h > 0 && { x, y, w, h }) };
}

/** Where the burned-in subtitles are that a mosaic was laid over. Only the source's own picture has them. */
function bandUnder({ id }: BlurLayer, { design }: Clip) {
  const { band, layers = [] } = design.subtitleCover ?? {};
  return layers.includes(id) ? band : undefined;
}

/** What a mosaic hides of which nothing is noted yet. */
function firstPlaces(mosaic: BlurLayer, clip: Clip, picture: ClipPicture): PicturePlace[] {
  const band = bandUnder(mosaic, clip);
  if (band) return [placeOfBand(band)];
  // A copy from another clip hides the same place of the picture, as long as it lasts, whichever camera shows it.
  const [copied] = mosaic.hides ?? [];
  if (!copied) return placesUnder(mosaic, picture);
  const { dx, dy, angle, ...place } = copied;
  return secondsUnder(mosaic, picture).map((seconds) => ({ ...place, ...seconds }));
}

/**
 * What the user has hidden by hand. Places that the clip doesn't show during the mosaic's time stay hidden. A new time or
 * strength uncovers nothing either that this frame shows beside the box or not at all.
 */
function placesByHand(mosaic: BlurLayer, old: BlurLayer, picture: ClipPicture): PicturePlace[] {
  const places = placesUnder(mosaic, picture);
  const under = [...placesUnder(old, picture), ...places];
  const seen = [...secondsUnder(old, picture), ...secondsUnder(mosaic, picture)];
  const isReplaced = (place: PicturePlace) =>
    isBoxAsWas(mosaic, old) && !mosaic.inPicture
      ? under.some((other) => meet(place, other) && liesOn(place, [other], ALMOST_ALL))
      : seen.some((seconds) => meet(place, seconds));
  const stronger = (mosaic.strength ?? 1) / (old.strength ?? 1);
  const kept = (old.hides ?? []).filter((place) => !isReplaced(place));
  return [...kept.map((place) => ({ ...place, strength: roundTo(place.strength * stronger, 3) })), ...places];
}

/**
 * A mosaic also hides new cuts below it, those that another camera shows now, and the new seconds of a cut whose edge it
 * reaches.
 */
function placesAdded(
  mosaic: BlurLayer,
  known: readonly PicturePlace[],
  picture: ClipPicture,
  was: Clip,
): PicturePlace[] {
  const band = bandUnder(mosaic, was);
  // As long as the user hasn't moved it, it hides the subtitles in the whole source.
  if (band && same(known, [placeOfBand(band)])) return [];
  return picture.map.spans.flatMap((_, index) => {
    const places = placesInCut(mosaic, index, picture);
    const own = known.filter((place) => places.some((other) => meet(place, other)));
    const isNew = was.segments.every(({ id }) => id !== picture.map.ids[index]);
    const wasCovered = known.some(({ start, end }) =>
      places.some((place) => start < place.end && end > place.start),
    );
    if (own.length === 0) return isNew || wasCovered ? places : [];
    const first = Math.min(...own.map(({ start }) => start));
    const last = Math.max(...own.map(({ end }) => end));
    return places
      .flatMap((place) => [
        { ...place, end: Math.min(place.end, first) },
        { ...place, start: Math.max(place.start, last) },
      ])
      .filter(({ start, end }) => end > start);
  });
}

export function coversAfter(before: Project, after: Project): EditCommand[] {
  return after.clips.flatMap((clip): EditCommand[] => {
    const was = before.clips.find(({ id }) => id === clip.id);
    const mosaics = mosaicsOf(clip);
    if (was === clip || mosaics.length === 0) return [];
    const earlier = new Map(was && mosaicsOf(was).map((mosaic) => [mosaic.id, mosaic]));
    const isMoved = !was || before.source !== after.source || !isPlacedAlike(was, clip);
    const isAsLaid = (mosaic: BlurLayer) => OWN.every((key) => earlier.get(mosaic.id)?.[key] === mosaic[key]);
    const carried = new Map<string, Patch<BlurLayer>>();
    for (const mosaic of mosaics) {
      const old = earlier.get(mosaic.id);
      // A box that the user lays anew is no longer where it was in the picture.
      const laidAnew = mosaic.inPicture && { inPicture: null };
      const patch = old && (isBoxAsWas(mosaic, old) ? boxOnPicture(old, was!, clip) : laidAnew);
      if (patch) carried.set(mosaic.id, patch);
    }
    const carry = [...carried].map(
      ([layerId, patch]): EditCommand => ({ type: 'update-layer', clipId: clip.id, layerId, patch }),
    );
    const open = mosaics.filter((mosaic) => !mosaic.hides || (was && (isMoved || !isAsLaid(mosaic))));
    const picture = open.length > 0 && clipPicture(after, clip);
    if (!picture) return carry;
    const covers = open.map((mosaic): EditCommand => {
      const old = earlier.get(mosaic.id);
      let hides: PicturePlace[];
      if (was && old && isMoved) {
        const known = old.hides ?? firstPlaces(old, was, clipPicture(before, was) ?? picture);
        hides = [...known, ...placesAdded(mosaic, known, picture, was)];
      } else if (old?.hides) hides = placesByHand(mosaic, old, picture);
      else hides = firstPlaces(mosaic, clip, picture);
      // The box that the user has just laid stays as it is, even beside the picture.
      const isOnPictures = liesOn(
        mosaic,
        picturesBelow(mosaic, clip).map((other) => boxOf(other, clip)),
      );
      const follows = (old ? isMoved : mosaic.hides) && !carried.get(mosaic.id)?.inPicture && !isOnPictures;
      const box = follows ? boxOver(hides, mosaic, picture) : null;
      const isOff = box && SIDES.some((side) => Math.abs(mosaic[side] - box[side]) > ROUNDED);
      const patch = { hides, ...(isOff && box) };
      return { type: 'update-layer', clipId: clip.id, layerId: mosaic.id, patch };
    });
    return [...covers, ...carry];
  });
}

/** Notes what the mosaics of older projects hide, when their clips are opened or filmed. */
export const notePlaces = ({ project, clipIds }: ClipsAtWork) => ({
  measured: project.clips
    .filter(({ id }) => clipIds.includes(id))
    .flatMap((clip) =>
      mosaicsOf(clip).flatMap((inserted): AutomaticCommand[] => {
        const picture = !inserted.hides && clipPicture(project, clip);
        if (!picture) return [];
        const { x, y } = inserted;
        const patch = { x, y, hides: firstPlaces(inserted, clip, picture) };
        return [{ type: 'settle-layer', clipId: clip.id, layerId: inserted.id, inserted, patch }];
      }),
    ),
});
