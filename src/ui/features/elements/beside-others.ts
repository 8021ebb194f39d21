// Finds a place for a new element where it doesn't overlap other elements or faces.
import { stageAvoidBoxes } from '#editing/layers/avoid-boxes.ts';
import { leastCoveredTop } from '#editing/layers/least-covered.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { textLayerRect } from '#layers/compositor/text-layer.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import { coversAll, type LayerMeasures } from '#shared/project/layers/layer-kinds.ts';
import type { Aspect, Clip, Layer, LayerSpot } from '#shared/project/project-types.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { aspectOf, layersOf } from '#ui/editor/layers/layer-actions.ts';
import {
  layerFrameRect,
  nudgeNewLayer,
  overlapsInTime,
  shapeOf,
  wayClear,
} from '#ui/editor/layers/layer-boxes.ts';
import { pictureRatios } from '#ui/editor/layers/shown-layers.ts';
import { faceInHead } from '#ui/features/stage/picture/face-on-frame.ts';
import { headsUnder } from './heads.ts';
import { stageDocument } from './stage-facts.ts';

/** Above and below this area, platforms show their own texts and buttons over a video. */
const ROOM = { top: 0.04, bottom: 0.8 };
/** Used when that area is full: a platform's texts come and go, but a covered element stays covered. */
const WHOLE_ROOM = { top: 0.01, bottom: 0.99 };

/** Distance from the frame's left or right edge, when an element moves there. */
const SIDE = 0.06;

/** Scales that are tried for a picture when there is no room at full size. */
const PICTURE_SIZES = [1, 0.85, 0.7, 0.55];

const isPicture = ({ kind }: Layer) => kind === 'image' || kind === 'video';

/** A picture may become smaller. */
const placeIn = (layer: Layer): LayerSpot => ({
  x: layer.x,
  y: layer.y,
  ...('w' in layer && { w: layer.w }),
});
/** What is chosen for an element. */
export const spotOf = (layer: Layer) => ({ ...placeIn(layer), found: layer.found });

/** The sizes of what was placed here since the start, which the stage's latest document may not have yet. */
const sizes = new Map<string, LayerMeasures>();

type Shown = Pick<StageCaptions, 'layerRects' | 'textRects'>;
const shownNow = (): Shown | null => stageDocument()?.captions ?? null;

function boxOf(one: Layer, aspect: Aspect, { ratio, text }: LayerMeasures): Box {
  const { playRes } = geometryFor(aspect);
  return layerFrameRect(one, aspect, {
    ratio,
    text: text ?? (one.kind === 'text' ? textLayerRect(one, { playRes }) : null),
  });
}

/** Returns the boxes of the elements that are shown together with one, in shares of the frame. */
export function boxesBeside(
  one: Pick<Layer, 'id' | 'from' | 'to'>,
  clip: Clip,
  shown: Pick<Shown, 'layerRects'> | null = shownNow(),
): Box[] {
  return layersOf(clip)
    .filter((other) => other.id !== one.id && overlapsInTime(other, one) && !coversAll(other))
    .filter(({ kind }) => kind !== 'effect' && kind !== 'blur')
    .map((other) => {
      const ratio = 'path' in other ? pictureRatios.get()[other.path] : undefined;
      return boxOf(other, aspectOf(clip), {
        ratio,
        text: shown?.layerRects[other.id] ?? sizes.get(other.id)?.text,
      });
    });
}

/** `measures` are the sizes of a new picture or animation. */
export function besideOthers<New extends Layer>(
  layer: New,
  clip: Clip,
  measures: LayerMeasures = {},
  shown: Shown | null = shownNow(),
  heads: readonly Box[] = headsUnder(clip, layer),
): New {
  const free = freePlace(layer, clip, measures, shown, heads);
  sizes.set(layer.id, measures);
  return { ...free, found: { at: placeIn(free), wanted: placeIn(layer) } };
}

/** Returns an element as it is before a place is found for it. Near an edge, a drawing can be smaller. */
export function asWanted<Placed extends Layer>(layer: Placed): Placed {
  const { found } = layer;
  return found && same(found.at, placeIn(layer)) ? { ...layer, ...found.wanted } : layer;
}

/** Places an element again after its size or the picture has changed, unless the user has moved it. */
export function besideAgain<Placed extends Layer>(
  layer: Placed,
  clip: Clip,
  measures = sizes.get(layer.id),
  shown?: Shown | null,
): Placed {
  const wanted = asWanted(layer);
  return wanted === layer ? layer : besideOthers(wanted, clip, measures, shown);
}

function freePlace<New extends Layer>(
  layer: New,
  clip: Clip,
  measures: LayerMeasures,
  shown: Shown | null,
  heads: readonly Box[],
): New {
  const [aspect, layers] = [aspectOf(clip), layersOf(clip)];
  const nudged = (at: New) => nudgeNewLayer(at, layers, aspect, measures.ratio);
  if (layer.kind === 'effect' || layer.kind === 'blur' || coversAll(layer)) return nudged(layer);

  const taken = boxesBeside(layer, clip, shown);
  const texts = stageAvoidBoxes(shown?.textRects, geometryFor(aspect).renderSize);
  const own = boxOf(layer, aspect, measures);
  const faces = heads.map(faceInHead);
  const nearestBeside = (others: readonly Box[], room: typeof ROOM, size: number) => {
    const [w, h] = [size * own.w, size * own.h];
    const x = own.x + (own.w - w) / 2;
    const nearest = (columns: readonly number[]) =>
      columns
        .flatMap((x) => {
          const way = wayClear({ x, y: own.y, w, h }, [...others, ...texts], room, faces);
          return way === null ? [] : { x, way, size };
        })
        .sort((one, other) => Math.abs(one.way) - Math.abs(other.way))[0];
    // A picture may stand at either side. On a wide frame, anything else goes there when it has no room above or below.
    // On an upright one, platforms show their buttons at the right.
    const sides = shapeOf(aspect) > 1 ? [Math.min(x, SIDE), Math.max(x, 1 - SIDE - w)] : [];
    return isPicture(layer) ? nearest([x, 1 - x - w]) : (nearest([x]) ?? nearest(sides));
  };
  // A face may fill the frame, and an upright picture may be taller than the room between title and captions.
  const sizes = isPicture(layer) ? PICTURE_SIZES : [1];
  const rooms = [
    { others: [...taken, ...heads], room: ROOM },
    { others: [...taken, ...faces], room: ROOM },
    { others: taken, room: ROOM },
    { others: taken, room: WHOLE_ROOM },
  ];
  const nearest = rooms
    .flatMap(({ others, room }) => sizes.map((size) => () => nearestBeside(others, room, size)))
    .reduce<ReturnType<typeof nearestBeside>>((found, find) => found ?? find(), undefined);
  const moved = (value: number, by: number) => roundTo(clamp(value + by, 0, 1), 4);
  if (!nearest) {
    const lowest = Math.max(ROOM.top, ROOM.bottom - own.h);
    const top = leastCoveredTop(own, [...taken, ...texts], ROOM.top, lowest);
    return nudged({ ...layer, y: moved(layer.y, top - own.y) });
  }
  const place = { x: moved(layer.x, nearest.x - own.x), y: moved(layer.y, nearest.way) };
  return 'w' in layer && nearest.size < 1
    ? { ...layer, ...place, w: roundTo(nearest.size * layer.w, 4) }
    : { ...layer, ...place };
}
