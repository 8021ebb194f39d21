// Notes what mosaics hide in the source's picture, and keeps their boxes on it when the picture moves under them.

import { coveredArea } from '#editing/layers/least-covered.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { AutomaticCommand, EditCommand } from '#shared/project/edit-commands.ts';
import { isPictureOver } from '#shared/project/layers/layer-kinds.ts';
import type { BlurLayer, Clip, Design, PicturePlace, Project } from '#shared/project/project-types.ts';
import { aspectOf, layersOf } from '#ui/editor/layers/layer-actions.ts';
import { layerFrameRect } from '#ui/editor/layers/layer-boxes.ts';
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

/** A box that was rounded on its way may be this much off, as a share of the frame. */
const ROUNDED = 0.003;

/** An inserted picture stays where it is when the video's picture moves, and so does a mosaic that lies on it. */
function isOnPicture(mosaic: BlurLayer, clip: Clip): boolean {
  const { w, h, from, to } = mosaic;
  const below = layersOf(clip).filter(
    (other) => isPictureOver(other) && other.from <= from && to <= other.to,
  );
  const boxes = below.map((other) => {
    const ratio = 'path' in other ? pictureRatios.get()[other.path] : undefined;
    return layerFrameRect(other, aspectOf(clip), { ratio });
  });
  return coveredArea(mosaic, boxes) > (w * h) / 2;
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

/** What the user has hidden by hand. Places that the clip doesn't show during the mosaic's time stay hidden. */
function placesByHand(mosaic: BlurLayer, old: BlurLayer, picture: ClipPicture): PicturePlace[] {
  const seen = [...secondsUnder(old, picture), ...secondsUnder(mosaic, picture)];
  const elsewhere = (old.hides ?? []).filter((place) => !seen.some((seconds) => meet(place, seconds)));
  return [...elsewhere, ...placesUnder(mosaic, picture)];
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
    const open = mosaics.filter((mosaic) => !mosaic.hides || (was && (isMoved || !isAsLaid(mosaic))));
    const picture = open.length > 0 && clipPicture(after, clip);
    if (!picture) return [];
    return open.map((mosaic) => {
      const old = earlier.get(mosaic.id);
      let hides: PicturePlace[];
      if (was && old && isMoved) {
        const known = old.hides ?? firstPlaces(old, was, clipPicture(before, was) ?? picture);
        hides = [...known, ...placesAdded(mosaic, known, picture, was)];
      } else if (old?.hides) hides = placesByHand(mosaic, old, picture);
      else hides = firstPlaces(mosaic, clip, picture);
      // The box that the user has just laid stays as it is, even beside the picture.
      const follows = (old ? isMoved : mosaic.hides) && !isOnPicture(mosaic, clip);
      const box = follows ? boxOver(hides, mosaic, picture) : null;
      const isOff = box && SIDES.some((side) => Math.abs(mosaic[side] - box[side]) > ROUNDED);
      const patch = { hides, ...(isOff && box) };
      return { type: 'update-layer', clipId: clip.id, layerId: mosaic.id, patch };
    });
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
