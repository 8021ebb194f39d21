/**
 * Place and size of each kind of layer. A new kind must also be stored (`shared/project/checks/layer-normalize`), validated
 * for a render (`layer-model`), drawn (`compositor/layer-events` for the subtitle document, `compositor/layer-filters`
 * otherwise), and given a name and an icon on the page. The compiler reports what of this is missing. What it can't
 * report: the card and the settings in the tab 요소 (`elements` and `layerSettings` of a feature).
 */
import type { Box } from '#geometry/crop-framing.ts';
import { WHOLE } from '#motion/catalogue.ts';
import { positiveOr } from '#shared/numbers.ts';
import type { Layer, LayerKind } from '#shared/project/project-types.ts';
import { RANK_WIDTH, rankBoardHeight } from '../compositor/rank-board.ts';

export interface LayerMeasures {
  /** Height of the layer's picture divided by its width. */
  ratio?: number;
  /** The measured box of a text or animation, relative to the layer's position. */
  text?: { offsetX: number; offsetY: number; w: number; h: number } | null;
}

interface KindRules<Kind extends LayerKind> {
  /** Layers on a higher plane are drawn above lower ones, whatever their order in the list. */
  plane: 1 | 2 | 3;
  drawnBy: 'subtitles' | 'filters';
  /**
   * Returns the box in shares of a frame; `shape` is the frame's width divided by its height. Null when only a measured
   * text has a box.
   */
  box(layer: Extract<Layer, { kind: Kind }>, shape: number, measures: LayerMeasures): Box | null;
}

/** Assumed height of a picture divided by its width, until it is known. */
export const USUAL_RATIOS = { image: 1, video: 9 / 16 } as const;
/** The side of an effect, and of a text that hasn't been measured yet. */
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
    // Other animations have the box of their events, which the core measures.
    box: ({ template }) => (WHOLE.includes(template) && template !== 'place-band' ? FRAME : null),
  },
} as const satisfies { [Kind in LayerKind]: KindRules<Kind> };

/** The kinds of layers that are drawn in one of the two ways. */
export type KindsDrawnBy<Way extends KindRules<LayerKind>['drawnBy']> = {
  [Kind in LayerKind]: (typeof LAYER_KINDS)[Kind]['drawnBy'] extends Way ? Kind : never;
}[LayerKind];

type SubtitleLayer = Extract<Layer, { kind: KindsDrawnBy<'subtitles'> }>;

export const isAssLayer = (layer: Layer): layer is SubtitleLayer =>
  LAYER_KINDS[layer.kind].drawnBy === 'subtitles';

export const fillsFrame = (layer: Layer): boolean => 'fill' in layer && layer.fill === true;

/** A layer that fills the frame is drawn below all others. */
export const planeOf = (layer: Layer): number => (fillsFrame(layer) ? 0 : LAYER_KINDS[layer.kind].plane);

/** Returns the box that a layer covers, in shares of a frame; `shape` is the frame's width divided by its height. */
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
