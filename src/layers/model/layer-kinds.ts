/**
 * What a kind of layer is on the frame. The compiler asks for the rest of a new one: how it is stored
 * (`shared/project/layer-normalize`), cleaned for a render (`layer-model`) and drawn (`compositor/layer-events` for
 * kinds of the subtitle document, `compositor/layer-filters` for the others), its name, icon and settings on the page.
 */
import type { Box } from '#geometry/crop-framing.ts';
import { WHOLE } from '#motion/catalogue.ts';
import { positiveOr } from '#shared/numbers.ts';
import type { Layer, LayerKind } from '#shared/project/project-types.ts';
import { RANK_WIDTH, rankBoardHeight } from '../compositor/rank-board.ts';

export interface LayerMeasures {
  /** Height over width of the layer's picture. */
  ratio?: number;
  /** The measured box of a text or a motion, from the layer's own place. */
  text?: { offsetX: number; offsetY: number; w: number; h: number } | null;
}

interface KindRules<Kind extends LayerKind> {
  /** The film draws the planes one over the other, whatever the order of the list. */
  plane: 1 | 2 | 3;
  drawnBy: 'subtitles' | 'filters';
  /** In shares of a frame whose width over height is `shape`. Null where only the measured text tells. */
  box(layer: Extract<Layer, { kind: Kind }>, shape: number, measures: LayerMeasures): Box | null;
}

/** A picture's height over its width, where it isn't known. */
export const USUAL_RATIOS = { image: 1, video: 9 / 16 } as const;
/** The side of an effect, and of a text that isn't measured yet. */
const USUAL_SIDE = 0.2;
const FRAME: Box = { x: 0, y: 0, w: 1, h: 1 };

const LAYER_KINDS = {
  image: {
    plane: 1,
    drawnBy: 'filters',
    box({ x, y, w, fill, round }, shape, { ratio }) {
      return fill ? FRAME : { x, y, w, h: w * (round ? 1 : positiveOr(ratio, USUAL_RATIOS.image)) * shape };
    },
  },
  video: {
    plane: 1,
    drawnBy: 'filters',
    box: ({ x, y, w, fill }, shape, { ratio }) =>
      fill ? FRAME : { x, y, w, h: w * positiveOr(ratio, USUAL_RATIOS.video) * shape },
  },
  blur: { plane: 1, drawnBy: 'filters', box: ({ x, y, w, h }) => ({ x, y, w, h }) },
  effect: {
    plane: 2,
    drawnBy: 'subtitles',
    box: ({ x, y }, shape) => ({
      x: x - USUAL_SIDE / 2,
      y: y - (USUAL_SIDE * shape) / 2,
      w: USUAL_SIDE,
      h: USUAL_SIDE * shape,
    }),
  },
  text: { plane: 3, drawnBy: 'subtitles', box: () => null },
  rank: {
    plane: 3,
    drawnBy: 'subtitles',
    box: ({ x, y, items }, shape) => ({ x, y, w: RANK_WIDTH, h: rankBoardHeight(items.length) * shape }),
  },
  motion: {
    plane: 3,
    drawnBy: 'subtitles',
    // Any other is where its events are, which the core measures.
    box: ({ template }) => (WHOLE.includes(template) && template !== 'place-band' ? FRAME : null),
  },
} as const satisfies { [Kind in LayerKind]: KindRules<Kind> };

/** The kinds that are drawn in one of the two ways. */
export type KindsDrawnBy<Way extends KindRules<LayerKind>['drawnBy']> = {
  [Kind in LayerKind]: (typeof LAYER_KINDS)[Kind]['drawnBy'] extends Way ? Kind : never;
}[LayerKind];

type SubtitleLayer = Extract<Layer, { kind: KindsDrawnBy<'subtitles'> }>;

export const isAssLayer = (layer: Layer): layer is SubtitleLayer =>
  LAYER_KINDS[layer.kind].drawnBy === 'subtitles';

export const fillsFrame = (layer: Layer): boolean => 'fill' in layer && layer.fill === true;

/** One that fills the frame lies under all others. */
export const planeOf = (layer: Layer): number => (fillsFrame(layer) ? 0 : LAYER_KINDS[layer.kind].plane);

/** The box that a layer covers, in shares of a frame whose width over height is `shape`. */
export function layerBox<Kind extends LayerKind>(
  layer: Extract<Layer, { kind: Kind }>,
  shape: number,
  measures: LayerMeasures = {},
): Box {
  const rules = LAYER_KINDS[layer.kind] as unknown as KindRules<Kind>;
  const own = rules.box(layer, shape, measures);
  if (own) return own;
  const { x, y } = layer;
  const { text } = measures;
  return text
    ? { x: x + text.offsetX, y: y + text.offsetY, w: text.w, h: text.h }
    : { x, y, w: USUAL_SIDE, h: USUAL_SIDE * shape };
}
