// Finds a place for a new element where it neither covers another one or a face nor is covered by one.
import { stageAvoidBoxes } from '#editing/layers/avoid-boxes.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { textLayerRect } from '#layers/compositor/text-layer.ts';
import { WHOLE } from '#motion/catalogue.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { Clip, Layer } from '#shared/project/project-types.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import { aspectOf, layersOf, planeOf } from '#ui/editor/layer-actions.ts';
import {
  type LayerMeasures,
  layerFrameRect,
  nudgeNewLayer,
  overlapsInTime,
  wayClear,
} from '#ui/editor/layer-boxes.ts';
import { pictureRatios } from '#ui/editor/shown-layers.ts';
import { headsUnder } from './heads.ts';
import { stageDocument } from './stage-facts.ts';

/** Further up and down, platforms lay their own texts and buttons over a film. */
const ROOM = { top: 0.04, bottom: 0.8 };

const isPicture = ({ kind }: Layer) => kind === 'image' || kind === 'video';
/** Boards and motions have places of their own, which may lie over the title. */
const hasOwnPlace = ({ kind }: Layer) => kind === 'rank' || kind === 'motion';
const coversAll = (layer: Layer) =>
  planeOf(layer) === 0 ||
  (layer.kind === 'motion' && WHOLE.includes(layer.template)) ||
  ('fill' in layer && layer.fill === true);

/** `measures`: those of a new picture or motion. What is there already has been measured by the stage. */
export function besideOthers<New extends Layer>(
  layer: New,
  clip: Clip,
  measures: LayerMeasures = {},
  shown: Pick<StageCaptions, 'layerRects' | 'textRects'> | null = stageDocument()?.captions ?? null,
  heads: readonly Box[] = headsUnder(clip, layer),
): New {
  const [aspect, layers] = [aspectOf(clip), layersOf(clip)];
  const nudged = () => nudgeNewLayer(layer, layers, aspect, measures.ratio);
  if (layer.kind === 'effect' || layer.kind === 'blur' || coversAll(layer)) return nudged();

  const { playRes, renderSize } = geometryFor(aspect);
  const boxOf = (one: Layer, { ratio, text }: LayerMeasures) =>
    layerFrameRect(one, aspect, {
      ratio,
      text: text ?? (one.kind === 'text' ? textLayerRect(one, { playRes }) : null),
    });
  const { layerRects: measured, textRects } = shown ?? {};
  const taken = layers
    .filter((other) => overlapsInTime(other, layer) && !coversAll(other))
    .filter(({ kind }) => kind !== 'effect' && kind !== 'blur')
    .map((other) => {
      const ratio = 'path' in other ? pictureRatios.get()[other.path] : undefined;
      return boxOf(other, { ratio, text: measured?.[other.id] });
    });
  const texts = stageAvoidBoxes(textRects, renderSize);
  const own = boxOf(layer, measures);
  const wayFrom = (x: number, others: readonly Box[]) =>
    hasOwnPlace(layer)
      ? wayClear(own, others, { ...ROOM, texts })
      : wayClear({ ...own, x }, [...others, ...texts], ROOM);
  // A picture may also change sides.
  const sides = isPicture(layer) ? [own.x, 1 - own.x - own.w] : [own.x];
  const nearestBeside = (others: readonly Box[]) =>
    sides
      .flatMap((x) => {
        const way = wayFrom(x, others);
        return way === null ? [] : { x, way };
      })
      .sort((one, other) => Math.abs(one.way) - Math.abs(other.way))[0];
  // A face may fill the frame.
  const nearest = nearestBeside([...taken, ...heads]) ?? nearestBeside(taken);
  if (!nearest) return nudged();
  const moved = (value: number, by: number) => roundTo(clamp(value + by, 0, 1), 4);
  return { ...layer, x: moved(layer.x, nearest.x - own.x), y: moved(layer.y, nearest.way) };
}
