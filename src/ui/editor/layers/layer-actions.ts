import type { Box } from '#geometry/crop-framing.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { motionDefaultPlace } from '#motion/default-place.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { MIN_LAYER_SECONDS, NEW_LAYER_SECONDS } from '#shared/project/editor-limits.ts';
import {
  coversAll,
  fillsFrame,
  type NewPlace,
  planeOf,
  rulesOf,
} from '#shared/project/layers/layer-kinds.ts';
import {
  type Aspect,
  type Clip,
  type Layer,
  MAX_LAYERS,
  roundSeconds,
} from '#shared/project/project-types.ts';
import { defaultLayerRect, overlapsInTime } from './layer-boxes.ts';

export type LayerSpan = Pick<Layer, 'from' | 'to'>;

export const aspectOf = (clip: Clip): Aspect => clip.design.aspect ?? '9:16';
export const layersOf = (clip: Clip): readonly Layer[] => clip.design.layers ?? [];

/** Matches stickers and emoji by their folders in the library. */
const SMALL_PICTURE = /[\\/](?:stickers|emoji[^\\/]*)[\\/]/;

/** The initial place of a layer. `hPerW` is its box's height divided by its width, in shares of the frame. */
export function layerHomeBox(layer: Layer, aspect: Aspect, hPerW?: number): NewPlace | null {
  const { width, height } = geometryFor(aspect).renderSize;
  const ratio = hPerW ? (hPerW * height) / width : undefined;
  if (layer.kind === 'image' && SMALL_PICTURE.test(layer.path)) return { x: 0.39, y: 0.3, w: 0.22 };
  if (layer.kind === 'image' || layer.kind === 'video') return defaultLayerRect(layer.kind, aspect, ratio);
  return layer.kind === 'motion' ? motionDefaultPlace(layer.template) : rulesOf(layer.kind).home;
}

// ── Order ───────────────────────────────────────────────────────────────────────────────────────────────

/** Returns the index after the next layer that overlaps this one. The end of the list is the front. */
function stepIndex(clip: Clip, layer: Layer, way: 'front' | 'back'): number | null {
  const layers = layersOf(clip);
  const own = layers.findIndex(({ id }) => id === layer.id);
  const meets = (other: Layer) => planeOf(other) === planeOf(layer) && overlapsInTime(other, layer);
  const index =
    way === 'front'
      ? layers.findIndex((other, at) => at > own && meets(other))
      : layers.findLastIndex((other, at) => at < own && meets(other));
  return own < 0 || index < 0 ? null : index;
}

// ── Time ────────────────────────────────────────────────────────────────────────────────────────────────

const SAME_SECONDS = 0.005;
export const NEW_VIDEO_SECONDS = 5;

export function spansWholeClip({ from, to }: LayerSpan, clip: Clip): boolean {
  const length = joinedLength(clip);
  return length > 0 && from <= SAME_SECONDS && to >= length - SAME_SECONDS;
}

/** A time range that begins at the playhead. It is moved back when the clip ends too early. */
export function spanAt(clip: Clip, at: JoinedSeconds, seconds: number = NEW_LAYER_SECONDS): LayerSpan {
  const length = Math.max(joinedLength(clip), MIN_LAYER_SECONDS);
  const from = roundSeconds(clamp(at, 0, Math.max(0, length - seconds)));
  return { from, to: roundSeconds(Math.min(from + seconds, length)) };
}

/** Switches "the whole clip" on or off. The caller stores `remember` and passes it back as `previous`. */
export function wholeClipSpan(
  layer: Layer,
  clip: Clip,
  playheadOutput: JoinedSeconds,
  previous?: LayerSpan,
): { patch: LayerSpan; remember: LayerSpan | null } | null {
  const length = roundSeconds(joinedLength(clip));
  if (length <= 0) return null;
  if (!spansWholeClip(layer, clip))
    return { patch: { from: 0, to: length }, remember: { from: layer.from, to: layer.to } };
  if (previous && previous.to <= length && !spansWholeClip(previous, clip))
    return { patch: previous, remember: null };
  const usual = layer.kind === 'video' ? NEW_VIDEO_SECONDS : NEW_LAYER_SECONDS;
  const seconds = length > usual ? usual : roundSeconds(length / 2);
  return { patch: spanAt(clip, playheadOutput, seconds), remember: null };
}

interface Spread {
  /** Other clips that can receive a copy, with the copy's time. */
  targets: { clipId: string; span: LayerSpan }[];
  skipped: number;
}

/**
 * What copies of a layer have in common. Each may have found another place in its clip. Those of a mosaic hide the same
 * place, wherever their clips show it.
 */
function sharedByCopies({ id, scene, found, ...layer }: Layer): unknown {
  const place = layer.kind === 'blur' && layer.hides?.[0];
  if (place) return [layer.from, layer.to, place.x, place.y, place.w, place.h];
  return found && same({ ...layer, ...found.at }, layer) ? { ...layer, ...found.wanted } : layer;
}

/** A copy replaces no mosaic, because what that one hides in its clip could then be seen. */
export const isReplacedByCopies = ({ kind }: Layer) => kind !== 'blur';

/** A layer that reaches the end of its clip does so in the other one: a long one gets longer, a short one moves there. */
function spanIn(other: Clip, { from, to }: LayerSpan, clip: Clip): LayerSpan {
  const [length, own] = [joinedLength(other), joinedLength(clip)];
  if (to < own - SAME_SECONDS) return spanAt(other, from, to - from);
  return from < own / 2
    ? spanAt(other, from, Math.max(to - from, length - from))
    : spanAt(other, length, to - from);
}

/** Skips clips that are full or empty, or already contain the same layer. */
export function planSpread(clips: readonly Clip[], clip: Clip, layer: Layer): Spread {
  const others = clips.filter(({ id }) => id !== clip.id);
  const targets = others.flatMap((other) => {
    const length = joinedLength(other);
    const layers = layersOf(other);
    const span = spanIn(other, layer, clip);
    const copy = sharedByCopies({ ...layer, ...span });
    const hasIt = layers.some((own) => same(sharedByCopies(own), copy));
    const hasRoom =
      layers.length < MAX_LAYERS || (isReplacedByCopies(layer) && layers.some(({ id }) => id === layer.id));
    return length > 0 && hasRoom && !hasIt ? [{ clipId: other.id, span }] : [];
  });
  return { targets, skipped: others.length - targets.length };
}

// ── The actions ─────────────────────────────────────────────────────────────────────────────────────────

export type LayerActionId =
  'front' | 'back' | 'centerX' | 'centerY' | 'fit' | 'fill' | 'flip' | 'home' | 'whole' | 'allClips';

export type LayerBlock =
  | 'locked'
  | 'frontmost'
  | 'backmost'
  | 'filled'
  | 'centered'
  | 'fitted'
  | 'at-home'
  | 'empty-clip'
  | 'no-room';

interface LayerAction {
  id: LayerActionId;
  group: 'order' | 'align' | 'media' | 'home' | 'time';
  block: LayerBlock | null;
  on: boolean;
}

export interface BoxFacts {
  box: Box;
  /** The box's height divided by its width. */
  hPerW?: number;
  /** The picture hasn't loaded yet, so the box is an estimate. */
  unmeasured?: boolean;
}

type LayerFacts = BoxFacts & { clip: Clip; layer: Layer };

const SAME_PLACE = 0.0015;
const share = (value: number) => roundTo(clamp(value, 0, 1), 3);

/** Returns null when the layer is already at that place. */
function placePatch(layer: Layer, place: Partial<Box>): Patch<Layer> | null {
  const now: Partial<Box> = layer;
  const keys = Object.keys(place) as (keyof Box)[];
  if (fillsFrame(layer)) return { ...place, fill: null };
  return keys.every((key) => Math.abs(now[key]! - place[key]!) < SAME_PLACE) ? null : place;
}

function patchOf(
  id: LayerActionId,
  { clip, layer, box, hPerW, unmeasured }: LayerFacts,
): Patch<Layer> | null {
  switch (id) {
    case 'centerX':
      return fillsFrame(layer) ? null : placePatch(layer, { x: share(layer.x + 0.5 - box.x - box.w / 2) });
    case 'centerY':
      return fillsFrame(layer) ? null : placePatch(layer, { y: share(layer.y + 0.5 - box.y - box.h / 2) });
    case 'fit': {
      const tall = hPerW ?? box.h / box.w;
      const w = Math.min(1, 1 / tall);
      return placePatch(layer, { x: share((1 - w) / 2), y: share((1 - w * tall) / 2), w: share(w) });
    }
    case 'fill':
      return { fill: fillsFrame(layer) ? null : true };
    case 'flip':
      return { flip: 'flip' in layer ? null : true };
    case 'home': {
      const home = layerHomeBox(layer, aspectOf(clip), unmeasured ? undefined : hPerW);
      return home && placePatch(layer, home);
    }
    default:
      return null;
  }
}

/** Returns null when there is nothing to do, and for the two time actions, which `spreadLayer` handles. */
export function layerActionCommand(id: LayerActionId, facts: LayerFacts): EditCommand | null {
  const { clip, layer } = facts;
  if (id === 'front' || id === 'back') {
    const toIndex = stepIndex(clip, layer, id);
    return toIndex === null ? null : { type: 'move-layer', clipId: clip.id, layerId: layer.id, toIndex };
  }
  const patch = patchOf(id, facts);
  return patch && { type: 'update-layer', clipId: clip.id, layerId: layer.id, patch };
}

export function layerActions(
  facts: LayerFacts & { locked: boolean; spread: Spread; clipCount: number },
): LayerAction[] {
  const { clip, layer, locked, spread, clipCount } = facts;
  const isMedia = layer.kind === 'image' || layer.kind === 'video';
  const unless = (id: LayerActionId, reason: LayerBlock) => (layerActionCommand(id, facts) ? null : reason);
  const action = (id: LayerActionId, group: LayerAction['group'], block: LayerBlock | null, on = false) => ({
    id,
    group,
    block: locked ? 'locked' : block,
    on,
  });
  const centred = fillsFrame(layer) ? 'filled' : 'centered';
  // A picture that fills the frame can become smaller again.
  const hasPlace = isMedia || !coversAll(layer);
  return [
    action('front', 'order', unless('front', 'frontmost')),
    action('back', 'order', unless('back', 'backmost')),
    hasPlace && action('centerX', 'align', unless('centerX', centred)),
    hasPlace && action('centerY', 'align', unless('centerY', centred)),
    isMedia && action('fit', 'media', unless('fit', 'fitted')),
    isMedia && action('fill', 'media', null, fillsFrame(layer)),
    layer.kind === 'image' && action('flip', 'media', null, layer.flip === true),
    hasPlace && layer.kind !== 'text' && action('home', 'home', unless('home', 'at-home')),
    action('whole', 'time', joinedLength(clip) > 0 ? null : 'empty-clip', spansWholeClip(layer, clip)),
    clipCount > 1 && action('allClips', 'time', spread.targets.length > 0 ? null : 'no-room'),
  ].filter((row) => row !== false);
}
