// Finds a place for a new text, board or motion where it neither covers another element nor is covered by one.
import { stageAvoidBoxes } from '#editing/layers/avoid-boxes.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { textLayerRect } from '#layers/compositor/text-layer.ts';
import { WHOLE } from '#motion/catalogue.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { Clip, Layer } from '#shared/project/project-types.ts';
import { aspectOf, layersOf, planeOf } from '#ui/editor/layer-actions.ts';
import {
  type LayerMeasures,
  layerFrameRect,
  nudgeNewLayer,
  overlapsInTime,
  wayClear,
} from '#ui/editor/layer-boxes.ts';
import { pictureRatios } from '#ui/editor/shown-layers.ts';
import { stageDocument } from './stage-facts.ts';

/** Further up and down, platforms lay their own texts and buttons over a film. */
const ROOM = { top: 0.04, bottom: 0.8 };

const isRead = ({ kind }: Layer) => kind === 'text' || kind === 'rank' || kind === 'motion';
const coversAll = (layer: Layer) =>
  planeOf(layer) === 0 || (layer.kind === 'motion' && WHOLE.includes(layer.template));

/** `measures`: those of a new picture or motion. What is there already has been measured by the stage. */
export function besideOthers<New extends Layer>(layer: New, clip: Clip, measures: LayerMeasures = {}): New {
  const [aspect, layers] = [aspectOf(clip), layersOf(clip)];
  const nudged = () => nudgeNewLayer(layer, layers, aspect, measures.ratio);
  if (!isRead(layer) || coversAll(layer)) return nudged();

  const { playRes, renderSize } = geometryFor(aspect);
  const boxOf = (one: Layer, { ratio, text }: LayerMeasures) =>
    layerFrameRect(one, aspect, {
      ratio,
      text: text ?? (one.kind === 'text' ? textLayerRect(one, { playRes }) : null),
    });
  const { layerRects: measured, textRects } = stageDocument()?.captions ?? {};
  const taken = layers
    .filter((other) => overlapsInTime(other, layer) && !coversAll(other))
    .filter(({ kind }) => kind !== 'effect' && kind !== 'blur')
    .map((other) => {
      const ratio = 'path' in other ? pictureRatios.get()[other.path] : undefined;
      return boxOf(other, { ratio, text: measured?.[other.id] });
    });
  const texts = stageAvoidBoxes(textRects, renderSize);
  const way = wayClear(boxOf(layer, measures), taken, { ...ROOM, texts });
  return way === null ? nudged() : { ...layer, y: roundTo(clamp(layer.y + way, 0, 1), 4) };
}
