/**
 * Validates the layers of a render request. Layers that can't be drawn are removed, so that a plan contains exactly
 * what the export shows. Default values are left out.
 */

import { normalizeAnimated } from '#media/animated-picture.ts';
import { sanitizeFontFamily } from '#media/shorts-font-presets.ts';
import {
  MOTION_TEMPLATES,
  normalizeMotionLines,
  normalizeMotionTheme,
  normalizeSetKicker,
  parseSetTemplate,
} from '#motion/catalogue.ts';
import { looseNumber, roundTo } from '#shared/numbers.ts';
import { anyNumber, oneOf, onlyTrue, patched, text } from '#shared/project/checks/fields.ts';
import { LAYER_EFFECTS } from '#shared/project/looks/effect-catalogue.ts';
import {
  isMemberOf,
  type Layer,
  type LayerBase,
  type LayerKind,
  MAX_LAYERS,
  MAX_RANK_ITEMS,
  TEXT_LAYER_ANIMS,
} from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { tuneOf } from '../effects/effect-tune.ts';
import { blendModeOf } from './blend-modes.ts';
import { normalizeImageAnim } from './image-motion.ts';
import {
  blurStrengthOf,
  clampedOr,
  MAX_TEXT_OUTLINE,
  MAX_TEXT_SHADOW,
  shareOf,
  textSizeOf,
} from './layer-values.ts';

type LayerWarning = 'layer-limit' | 'layer-unavailable';

type Fields = Record<string, unknown>;

const MIN_TEXT_OPACITY = 0.1;
/** Optional parts of a comment card. */
const COMMENT_PARTS = ['date', 'likes'];

const anyText = text();
const someText = text(1);
const isVisible = (value: unknown) => typeof value === 'string' && value.trim() !== '';
const secondsOf = (value: unknown) => roundTo(clampedOr(value, 0, Number.MAX_SAFE_INTEGER, 0), 3);
const opacityOf = (value: unknown) => clampedOr(value, 0, 1, 1);

function textAmount(value: unknown, key: 'width' | 'depth', max: number): Fields | null {
  const { color, [key]: amount } = asRecord(value) ?? {};
  if (!someText(color) || !Number.isFinite(looseNumber(amount))) return null;
  return { color, [key]: Math.round(clampedOr(amount, 0, max, 0)) };
}

function textOpacity(value: unknown): number | null {
  const opacity = anyNumber(value) ?? 1;
  return opacity < 1 ? Math.max(MIN_TEXT_OPACITY, roundTo(opacity, 2)) : null;
}

function effectTune(layer: Fields) {
  const { opacity, rate } = tuneOf({ opacity: anyNumber(layer.opacity), rate: anyNumber(layer.rate) });
  return {
    opacity: opacity < 1 ? opacity : null,
    rate: rate === 1 ? null : rate,
    loop: onlyTrue(layer.loop),
  };
}

function rankItems(value: unknown): Fields[] {
  const items = (Array.isArray(value) ? value : []).map((item) => asRecord(item) ?? {});
  return items
    .filter(({ label }) => isVisible(label))
    .slice(0, MAX_RANK_ITEMS)
    .map(({ label, value }) => patched({ label }, { value: anyNumber(looseNumber(value)) }));
}

type OwnField<Kind extends LayerKind> = Exclude<
  keyof Extract<Layer, { kind: Kind }>,
  keyof LayerBase | 'kind'
>;

/**
 * Validates the fields of each kind. Fields with null are left out; null instead of an object means that there is
 * nothing to draw.
 */
const OWN_FIELDS: { [Kind in LayerKind]: (layer: Fields) => Record<OwnField<Kind>, unknown> | null } = {
  image: (layer) => ({
    path: layer.path,
    w: shareOf(layer.w),
    opacity: opacityOf(layer.opacity),
    anim: normalizeImageAnim(layer.anim),
    animated: normalizeAnimated(layer.animated),
    flip: onlyTrue(layer.flip),
    fill: onlyTrue(layer.fill),
    round: onlyTrue(layer.round),
  }),
  video: (layer) => ({
    path: layer.path,
    w: shareOf(layer.w),
    opacity: opacityOf(layer.opacity),
    start: secondsOf(layer.start),
    fill: onlyTrue(layer.fill),
  }),
  text(layer) {
    if (!isVisible(layer.text)) return null;
    return {
      text: layer.text,
      size: textSizeOf(layer.size),
      color: layer.color,
      fontPreset: anyText(layer.fontPreset),
      fontFamily: sanitizeFontFamily(layer.fontFamily),
      anim: oneOf(TEXT_LAYER_ANIMS)(layer.anim),
      box: someText(layer.box),
      outline: textAmount(layer.outline, 'width', MAX_TEXT_OUTLINE),
      shadow: textAmount(layer.shadow, 'depth', MAX_TEXT_SHADOW),
      bold: onlyTrue(layer.bold),
      italic: onlyTrue(layer.italic),
      align: oneOf(['center'])(layer.align),
      opacity: textOpacity(layer.opacity),
    };
  },
  blur: ({ w, h, strength }) => ({ w: shareOf(w), h: shareOf(h), strength: blurStrengthOf(strength) }),
  effect(layer) {
    const { effect, color, blend } = layer;
    if (!isMemberOf(LAYER_EFFECTS, effect)) return null;
    return { effect, color: anyText(color) ?? 'white', blend: blendModeOf(blend), ...effectTune(layer) };
  },
  rank(layer) {
    const items = rankItems(layer.items);
    return items.length > 0 ? { items, color: anyText(layer.color) ?? 'yellow' } : null;
  },
  motion(layer) {
    const { template } = layer;
    if (!isMemberOf(MOTION_TEMPLATES, template)) return null;
    const hide = COMMENT_PARTS.filter((part) => Array.isArray(layer.hide) && layer.hide.includes(part));
    const isComment = template === 'comment';
    return {
      template,
      theme: normalizeMotionTheme(layer.theme),
      lines: normalizeMotionLines(layer.lines, template),
      masked: onlyTrue(layer.masked),
      hide: isComment && hide.length > 0 ? hide : null,
      tail: template === 'nt-tail' ? oneOf(['down'])(layer.tail) : null,
      kicker:
        parseSetTemplate(template) && typeof layer.kicker === 'string'
          ? normalizeSetKicker(layer.kicker)
          : null,
      look: isComment ? oneOf(['instagram', 'tiktok'])(layer.look) : null,
      still: template === 'price-tag' ? onlyTrue(layer.still) : null,
    };
  },
};

function drawableLayer(value: unknown): Layer | null {
  const layer = asRecord(value);
  if (!layer || typeof layer.kind !== 'string' || !Object.hasOwn(OWN_FIELDS, layer.kind)) return null;
  const [from, to] = [looseNumber(layer.from), looseNumber(layer.to)];
  if (!Number.isFinite(from) || !Number.isFinite(to) || to <= Math.max(0, from)) return null;
  const own = OWN_FIELDS[layer.kind as LayerKind](layer);
  const common: Fields = {
    id: anyText(layer.id),
    kind: layer.kind,
    from: secondsOf(from),
    to: secondsOf(to),
    x: shareOf(layer.x),
    y: shareOf(layer.y),
  };
  return own && (patched(common, own) as unknown as Layer);
}

/** `isAllowed` decides which files a render may read. Without it, none are allowed. */
export function normalizeLayers(
  value: unknown,
  { isAllowed }: { isAllowed?: (path: string) => boolean } = {},
): { layers: Layer[]; warnings: LayerWarning[] } {
  const layers: Layer[] = [];
  const warnings = new Set<LayerWarning>();
  for (const entry of Array.isArray(value) ? value : []) {
    if (layers.length === MAX_LAYERS) {
      warnings.add('layer-limit');
      break;
    }
    const layer = drawableLayer(entry);
    if (!layer) continue;
    const hasFile = layer.kind === 'image' || layer.kind === 'video';
    if (hasFile && !(someText(layer.path) && isAllowed?.(layer.path))) warnings.add('layer-unavailable');
    else layers.push(layer);
  }
  return { layers, warnings: [...warnings] };
}
