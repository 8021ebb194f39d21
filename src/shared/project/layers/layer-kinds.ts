/** All that page and core must know of each kind of layer, but for its drawing. */
import type { Box } from '#geometry/crop-framing.ts';
import { sanitizeFontFamily } from '../../font-family.ts';
import { clamp, looseNumber, positiveOr, roundTo } from '../../numbers.ts';
import {
  anyNumber,
  type Clean,
  listOf,
  notEmpty,
  oneOf,
  onlyTrue,
  passing,
  recordOf,
  text,
} from '../checks/fields.ts';
import { hasPoint, LAYER_EFFECTS } from '../looks/effect-catalogue.ts';
import * as types from '../project-types.ts';
import { normalizeAnimated } from './animated-picture.ts';
import { blendModeOf } from './blend-modes.ts';
import {
  normalizeMotionLines,
  normalizeMotionTheme,
  normalizeSetKicker,
  parseSetTemplate,
  WHOLE,
} from './motion-fields.ts';

type Layer = types.Layer;
type LayerKind = types.LayerKind;
type LayerOf<Kind extends LayerKind> = Extract<Layer, { kind: Kind }>;
type OwnFields<Kind extends LayerKind> = Omit<LayerOf<Kind>, 'kind' | keyof types.LayerBase>;

/** Like `Clean`. It also receives the whole record, because some fields belong to one template only. */
export type CleanField<Value> = (value: unknown, layer: Readonly<Record<string, unknown>>) => Value | null;

export interface LayerMeasures {
  /** Height of the layer's picture divided by its width. */
  ratio?: number;
  /** The measured box of a text or animation, relative to the layer's position. */
  text?: { offsetX: number; offsetY: number; w: number; h: number } | null;
}

export type NewPlace = Pick<Box, 'x' | 'y'> & Partial<Box>;

interface KindRules<Kind extends LayerKind> {
  /** Cleans each field. For a missing value, it returns what the film uses instead, or null for nothing. */
  fields: { [Key in keyof OwnFields<Kind>]-?: CleanField<NonNullable<OwnFields<Kind>[Key]>> };
  /** Without these fields there is nothing to draw. */
  required: readonly (keyof OwnFields<Kind>)[];
  /** Layers on a higher plane are drawn above lower ones, whatever their order in the list. */
  plane: 1 | 2 | 3;
  drawnBy: 'subtitles' | 'filters';
  /** Where a new layer stands, in shares of the frame. Null when that depends on more than its kind. */
  home: NewPlace | null;
  /** Seconds until a layer is fully visible: by then bars have grown and particles have appeared. Null like `home`. */
  entrance: number | null;
  /** The fields that change when the user drags the layer's corner. */
  resizes: readonly (keyof OwnFields<Kind> & ('w' | 'h' | 'size'))[];
  /**
   * Returns the box in shares of a frame; `shape` is the frame's width divided by its height. Null when only a measured
   * text has a box.
   */
  box(layer: LayerOf<Kind>, shape: number, measures: LayerMeasures): Box | null;
}

// ── Limits ──────────────────────────────────────────────────────────────────────────────────────────────

export const MIN_TEXT_SIZE = 24;
export const MAX_TEXT_SIZE = 120;
export const DEFAULT_TEXT_SIZE = 48;
export const MAX_TEXT_OUTLINE = 16;
export const MAX_TEXT_SHADOW = 12;
export const MAX_BLUR_STRENGTH = 3;
export const MIN_EFFECT_RATE = 0.5;
export const MAX_EFFECT_RATE = 2;
const MIN_OPACITY = 0.1;

/** Assumed height of a picture divided by its width, until it is known. */
export const USUAL_RATIOS = { image: 1, video: 9 / 16 } as const;
/** The side of an effect, and of a text that hasn't been measured yet. */
const USUAL_SIDE = 0.2;
const FRAME: Box = { x: 0, y: 0, w: 1, h: 1 };

/** Whether an animation covers the whole frame. A place's band is as wide as the frame, but low. */
export const coversFrame = (template: string): boolean =>
  WHOLE.some((each) => each === template) && template !== 'place-band';

/** In shares of the frame's width. Heights use the width, too, so that bars keep their shape in every format. */
export const RANK_WIDTH = 0.84;
export const RANK_ROW = 0.085;
export const RANK_GAP = 0.017;

/** Returns the height as a share of the frame's width. */
export function rankBoardHeight(count: number): number {
  const rows = clamp(Math.round(count) || 1, 1, types.MAX_RANK_ITEMS);
  return rows * RANK_ROW + (rows - 1) * RANK_GAP;
}

// ── Fields ──────────────────────────────────────────────────────────────────────────────────────────────

/** Limits any number to its range. Texts that hold a number count, too. */
export function limited(
  min: number,
  max: number,
  { decimals, otherwise = null }: { decimals?: number; otherwise?: number | null } = {},
): Clean<number> {
  return (value) => {
    const number = looseNumber(value);
    if (!Number.isFinite(number)) return otherwise;
    const inside = clamp(number, min, max);
    return decimals === undefined ? inside : roundTo(inside, decimals);
  };
}

export const share = limited(0, 1, { otherwise: 0 });
export const seconds = limited(0, Number.MAX_SAFE_INTEGER, { decimals: 3 });

const color = passing(types.isColor);
const colorOr =
  (usual: types.Color): Clean<types.Color> =>
  (value) =>
    color(value) ?? usual;
const pictureOpacity = limited(0, 1, { otherwise: 1 });
/** Full opacity is an absent field. */
const opacity: Clean<number> = (value) =>
  typeof value === 'number' && value < 1 ? roundTo(clamp(value, MIN_OPACITY, 1), 2) : null;
const visibleText: Clean<string> = (value) => (typeof value === 'string' && value.trim() ? value : null);

const rankItem = recordOf<types.RankLayer['items'][number]>(
  { label: visibleText, value: limited(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY) },
  { required: ['label'] },
);

const HIDEABLE = ['date', 'likes'] as const;
const hiddenParts: Clean<(typeof HIDEABLE)[number][]> = (value) => {
  const hidden = HIDEABLE.filter((part) => Array.isArray(value) && value.includes(part));
  return hidden.length > 0 ? hidden : null;
};

const hiddenPlace = recordOf<types.PicturePlace>(
  {
    start: seconds,
    end: seconds,
    x: share,
    y: share,
    w: share,
    h: share,
    strength: anyNumber,
    dx: anyNumber,
    dy: anyNumber,
    angle: text(),
  },
  { required: ['start', 'end', 'x', 'y', 'w', 'h', 'strength'] },
);

const onlyFor =
  <Value>(own: string, clean: Clean<Value>): CleanField<Value> =>
  (value, { template }) =>
    template === own ? clean(value) : null;

// ── Kinds ───────────────────────────────────────────────────────────────────────────────────────────────

const LAYER_KINDS = {
  image: {
    fields: {
      path: text(),
      w: share,
      opacity: pictureOpacity,
      anim: oneOf(types.IMAGE_LAYER_ANIMS),
      animated: normalizeAnimated,
      flip: onlyTrue,
      fill: onlyTrue,
      round: onlyTrue,
    },
    required: ['path', 'w'],
    plane: 1,
    drawnBy: 'filters',
    home: null,
    entrance: 0.4,
    resizes: ['w'],
    box({ x, y, w, fill, round }, shape, { ratio }) {
      return fill ? FRAME : { x, y, w, h: w * (round ? 1 : positiveOr(ratio, USUAL_RATIOS.image)) * shape };
    },
  },
  video: {
    fields: {
      path: text(),
      w: share,
      opacity: pictureOpacity,
      start: limited(0, Number.MAX_SAFE_INTEGER, { decimals: 3, otherwise: 0 }),
      fill: onlyTrue,
    },
    required: ['path', 'w'],
    plane: 1,
    drawnBy: 'filters',
    home: null,
    entrance: 0,
    resizes: ['w'],
    box: ({ x, y, w, fill }, shape, { ratio }) =>
      fill ? FRAME : { x, y, w, h: w * positiveOr(ratio, USUAL_RATIOS.video) * shape },
  },
  text: {
    fields: {
      text: visibleText,
      size: limited(MIN_TEXT_SIZE, MAX_TEXT_SIZE, { decimals: 0, otherwise: DEFAULT_TEXT_SIZE }),
      color,
      fontPreset: text(1),
      fontFamily: sanitizeFontFamily,
      anim: oneOf(types.TEXT_LAYER_ANIMS),
      box: color,
      outline: recordOf(
        { color, width: limited(0, MAX_TEXT_OUTLINE, { decimals: 0 }) },
        { required: ['color', 'width'] },
      ),
      shadow: recordOf(
        { color, depth: limited(0, MAX_TEXT_SHADOW, { decimals: 0 }) },
        { required: ['color', 'depth'] },
      ),
      bold: onlyTrue,
      italic: onlyTrue,
      align: oneOf(['center']),
      opacity,
    },
    required: ['text'],
    plane: 3,
    drawnBy: 'subtitles',
    home: null,
    entrance: null,
    resizes: ['size'],
    box: () => null,
  },
  blur: {
    fields: {
      w: share,
      h: share,
      strength: limited(1, MAX_BLUR_STRENGTH, { otherwise: 1 }),
      hides: listOf(hiddenPlace),
      inPicture: recordOf<NonNullable<types.BlurLayer['inPicture']>>(
        { id: text(), x: anyNumber, y: anyNumber, w: anyNumber, h: anyNumber },
        { required: ['id', 'x', 'y', 'w', 'h'] },
      ),
    },
    required: ['w', 'h'],
    plane: 1,
    drawnBy: 'filters',
    home: { x: 0.35, y: 0.4, w: 0.3, h: 0.2 },
    entrance: 0,
    resizes: ['w', 'h'],
    box: ({ x, y, w, h }) => ({ x, y, w, h }),
  },
  effect: {
    fields: {
      effect: oneOf(LAYER_EFFECTS),
      color: colorOr('white'),
      blend: blendModeOf,
      opacity,
      rate: (value) =>
        typeof value === 'number' && value !== 1 ? limited(MIN_EFFECT_RATE, MAX_EFFECT_RATE)(value) : null,
      loop: onlyTrue,
    },
    required: ['effect'],
    plane: 2,
    drawnBy: 'subtitles',
    home: { x: 0.5, y: 0.45 },
    entrance: 0.6,
    resizes: [],
    box({ x, y, effect }, shape) {
      const [w, h] = [USUAL_SIDE, USUAL_SIDE * shape];
      return hasPoint(effect) ? { x: x - w / 2, y: y - h / 2, w, h } : FRAME;
    },
  },
  rank: {
    fields: { items: notEmpty(listOf(rankItem, types.MAX_RANK_ITEMS)), color: colorOr('yellow') },
    required: ['items'],
    plane: 3,
    drawnBy: 'subtitles',
    home: { x: 0.08, y: 0.2 },
    entrance: 1,
    resizes: [],
    box: ({ x, y, items }, shape) => ({ x, y, w: RANK_WIDTH, h: rankBoardHeight(items.length) * shape }),
  },
  motion: {
    fields: {
      template: text(1),
      theme: normalizeMotionTheme,
      lines: (value, { template }) => normalizeMotionLines(value, template),
      masked: onlyTrue,
      hide: onlyFor('comment', hiddenParts),
      tail: onlyFor('nt-tail', oneOf(['down'])),
      kicker: (value, { template }) =>
        typeof value === 'string' && parseSetTemplate(template) ? normalizeSetKicker(value) : null,
      look: onlyFor('comment', oneOf(['instagram', 'tiktok'])),
      still: onlyFor('price-tag', onlyTrue),
    },
    required: ['template', 'lines'],
    plane: 3,
    drawnBy: 'subtitles',
    home: null,
    entrance: null,
    resizes: [],
    // Other animations have the box of their events, which the core measures.
    box: ({ template }) => (coversFrame(template) ? FRAME : null),
  },
} as const satisfies { [Kind in LayerKind]: KindRules<Kind> };

export const LAYER_KIND_KEYS = Object.keys(LAYER_KINDS) as LayerKind[];

export const rulesOf = <Kind extends LayerKind>(kind: Kind) =>
  LAYER_KINDS[kind] as unknown as KindRules<Kind>;

/** The kinds of layers that are drawn in one of the two ways. */
export type KindsDrawnBy<Way extends KindRules<LayerKind>['drawnBy']> = {
  [Kind in LayerKind]: (typeof LAYER_KINDS)[Kind]['drawnBy'] extends Way ? Kind : never;
}[LayerKind];

type SubtitleLayer = Extract<Layer, { kind: KindsDrawnBy<'subtitles'> }>;

export const isAssLayer = (layer: Layer): layer is SubtitleLayer =>
  LAYER_KINDS[layer.kind].drawnBy === 'subtitles';

/** Whether a layer is a picture or a video that hides what the film shows for a while. A pinned one is a logo. */
export const isPictureOver = ({ kind, pinned }: Layer): boolean =>
  !pinned && (kind === 'image' || kind === 'video');

export const fillsFrame = (layer: Layer): boolean => 'fill' in layer && layer.fill === true;

/** Whether a layer covers the whole frame, so that it has no place to which it could be moved. */
export const coversAll = (layer: Layer): boolean =>
  fillsFrame(layer) ||
  (layer.kind === 'effect' && !hasPoint(layer.effect)) ||
  (layer.kind === 'motion' && coversFrame(layer.template));

/** Returns the fields that change when the user drags the layer's corner. A layer that fills the frame has no corner. */
export const resizedFields = (layer: Layer): readonly ('w' | 'h' | 'size')[] =>
  fillsFrame(layer) ? [] : LAYER_KINDS[layer.kind].resizes;

/** A layer that fills the frame is drawn below all others. */
export const planeOf = (layer: Layer): number => (fillsFrame(layer) ? 0 : LAYER_KINDS[layer.kind].plane);

/** Returns the box that a layer covers, in shares of the frame; `shape` is the frame's width divided by its height. */
export function layerBox<Kind extends LayerKind>(
  layer: LayerOf<Kind>,
  shape: number,
  measures: LayerMeasures = {},
): Box {
  const own = rulesOf<Kind>(layer.kind).box(layer, shape, measures);
  if (own) return own;
  const { x, y } = layer;
  const { text: measured } = measures;
  return measured
    ? { x: x + measured.offsetX, y: y + measured.offsetY, w: measured.w, h: measured.h }
    : { x, y, w: USUAL_SIDE, h: USUAL_SIDE * shape };
}
