// Cleans a clip's layers. A layer that can't be drawn is never stored.

import { clamp, roundTo } from '../../numbers.ts';
import { asRecord } from '../../record.ts';
import { LAYER_EFFECTS } from '../looks/effect-catalogue.ts';
import { MAX_MOTION_LINES, MAX_MOTION_LONG_LINE, MAX_SET_KICKER } from '../looks/motion-lines.ts';
import type {
  BlurLayer,
  EffectLayer,
  ImageLayer,
  Layer,
  LayerBase,
  LayerKind,
  MotionLayer,
  RankLayer,
  TextLayer,
  VideoLayer,
} from '../project-types.ts';
import * as types from '../project-types.ts';
import {
  anyNumber,
  between,
  type Clean,
  type FieldTable,
  integer,
  listOf,
  notEmpty,
  oneOf,
  onlyTrue,
  passing,
  recordOf,
  text,
} from './fields.ts';

/** Accepts any number and limits it to the range. */
function clamped(min: number, max: number, decimals?: number): Clean<number> {
  return (value) => {
    // Infinity and NaN are rejected here like texts are, so an infinite number doesn't become
    // `max`.
    if (typeof value !== 'number' || !Number.isFinite(value)) return null;
    // Limiting comes before rounding: `clamped(24, 120, 0)` turns 130 into 120, and 30.4 into 30.
    const inside = clamp(value, min, max);
    return decimals === undefined ? inside : roundTo(inside, decimals);
  };
}

const color = passing(types.isColor);
/**
 * A number beyond the range is pulled in, not refused: an `x` of 3 is stored as 1.
 */
const share = clamped(0, 1);
/** Full opacity is stored as an absent field. */
const opacity: Clean<number> = (value) =>
  typeof value === 'number' && value < 1 ? clamped(0.1, 1, 2)(value) : null;
/**
 * Trimming serves the test alone. The text is stored with its outer spaces.
 */
const visibleText: Clean<string> = (value) => (typeof value === 'string' && value.trim() ? value : null);

/** The limit counts code points, as the motion catalogue does. */
const motionText = (limit: number) =>
  passing(
    (value): value is string => typeof value === 'string' && value !== '' && [...value].length <= limit,
  );
/**
 * An empty text is a value of its own here, distinct from an absent field. `motionText` refuses
 * it, so it has to be let through first.
 */
const kicker: Clean<string> = (value) => (value === '' ? value : motionText(MAX_SET_KICKER)(value));

/**
 * `FieldTable` makes every key mandatory, so a field added to a layer type fails the type check
 * until `kinds` has a cleaner for it. `kind` is left out because `cleanLayer` sets it.
 */
type OwnFields<Kind extends Layer> = Omit<Kind, 'kind' | keyof LayerBase>;

/**
 * An invalid `brandRow` is dropped as a whole, and the layer stays. An invalid `id`, `from` or
 * `to` costs the layer.
 */
const common = recordOf<LayerBase>(
  {
    id: text(1),
    from: between(0, Number.MAX_VALUE, 3),
    to: between(0, Number.MAX_VALUE, 3),
    x: share,
    y: share,
    pinned: onlyTrue,
    brandRow: recordOf(
      { part: oneOf(['name', 'mark'] as const), spot: oneOf(types.BRAND_PLACEMENTS) },
      { required: ['part', 'spot'] },
    ),
  },
  { required: ['id', 'from', 'to'] },
);

/**
 * The second argument of `fieldsOf` names the fields without which the layer is rejected. A rank
 * layer whose items are all invalid goes too, since `notEmpty` turns the empty list into null,
 * while a motion layer may keep an empty `lines`.
 */
const kinds: { [Kind in LayerKind]: Clean<object> } = {
  image: fieldsOf<ImageLayer>(
    {
      path: text(1),
      w: share,
      opacity: share,
      anim: oneOf(types.IMAGE_LAYER_ANIMS),
      animated: recordOf(
        { frames: integer(1, 250), fps: oneOf([25]), seconds: between(0, Number.MAX_VALUE) },
        { required: ['frames', 'fps', 'seconds'] },
      ),
      flip: onlyTrue,
      fill: onlyTrue,
      round: onlyTrue,
    },
    ['path', 'w'],
  ),
  video: fieldsOf<VideoLayer>(
    { path: text(1), w: share, opacity: share, start: clamped(0, Number.MAX_VALUE, 3), fill: onlyTrue },
    ['path', 'w'],
  ),
  text: fieldsOf<TextLayer>(
    {
      text: visibleText,
      size: clamped(24, 120, 0),
      color,
      fontPreset: text(1),
      fontFamily: text(1),
      anim: oneOf(types.TEXT_LAYER_ANIMS),
      box: color,
      outline: recordOf({ color, width: clamped(0, 16, 0) }, { required: ['color', 'width'] }),
      shadow: recordOf({ color, depth: clamped(0, 12, 0) }, { required: ['color', 'depth'] }),
      bold: onlyTrue,
      italic: onlyTrue,
      align: oneOf(['center'] as const),
      opacity,
    },
    ['text'],
  ),
  blur: fieldsOf<BlurLayer>({ w: share, h: share, strength: clamped(1, 3) }, ['w', 'h']),
  effect: fieldsOf<EffectLayer>(
    { effect: oneOf(LAYER_EFFECTS), color, blend: text(1), opacity, rate: clamped(0.5, 2), loop: onlyTrue },
    ['effect'],
  ),
  rank: fieldsOf<RankLayer>(
    {
      items: notEmpty(
        listOf(
          recordOf({ label: visibleText, value: anyNumber }, { required: ['label'] }),
          types.MAX_RANK_ITEMS,
        ),
      ),
      color,
    },
    ['items'],
  ),
  motion: fieldsOf<MotionLayer>(
    {
      template: text(1),
      theme: text(1),
      lines: listOf(motionText(MAX_MOTION_LONG_LINE), MAX_MOTION_LINES),
      masked: onlyTrue,
      hide: listOf(oneOf(['date', 'likes'] as const)),
      tail: oneOf(['down'] as const),
      kicker,
      look: oneOf(['instagram', 'tiktok'] as const),
      still: onlyTrue,
    },
    ['template', 'lines'],
  ),
};

export const LAYER_KIND_KEYS = Object.keys(kinds) as readonly LayerKind[];

function fieldsOf<Kind extends Layer>(
  fields: FieldTable<OwnFields<Kind>>,
  required: (keyof OwnFields<Kind>)[],
): Clean<object> {
  // No `strict` list is passed, so an invalid optional field is dropped, and an invalid required
  // one counts as missing.
  return recordOf(fields, { required });
}

export const cleanLayer: Clean<Layer> = (value) => {
  const record = asRecord(value);
  // `Object.hasOwn` keeps a stored kind such as "toString" from matching an inherited member of
  // `kinds`.
  if (!record || !Object.hasOwn(kinds, String(record.kind))) return null;
  const kind = record.kind as LayerKind;
  // A missing or null position becomes 0. The defaults go into a copy, so the stored record isn't
  // changed.
  const base = common({ ...record, x: record.x ?? 0, y: record.y ?? 0 });
  // Both cleaners get the whole record, and each ignores the fields that its own table doesn't
  // list.
  const own = kinds[kind](record);
  // The times are compared after `common` has rounded them to three decimals. A layer from 1.0001
  // to 1.0004 becomes 1 to 1 and is rejected.
  return base && own && base.to > base.from ? ({ ...base, kind, ...own } as Layer) : null;
};
