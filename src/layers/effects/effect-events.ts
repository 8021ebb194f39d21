/** Draws an effect, for layers and for emphasised captions. The same arguments always give the same events. */
import { assColorHex, getAssColor } from '#ass/ass-colour.ts';
import { parseAssTime } from '#ass/ass-freeze.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { DEFAULT_PLAY_RES } from '#shared/limits.ts';
import { clamp } from '#shared/numbers.ts';
import { type LayerEffect, LINE_EFFECTS } from '#shared/project/looks/effect-catalogue.ts';
import { type EffectLayer, isMemberOf } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { EFFECT_COLORS } from './effect-colours.ts';
import { fadeEvents } from './effect-drawing.ts';
import { lineEvents } from './effect-lines.ts';
import type { Tune } from './effect-tune.ts';
import { maxEventsAt, overlayEvents } from './overlay-effects.ts';
import { seedFrom } from './seeded-random.ts';

const UPRIGHT: PlayRes = { x: DEFAULT_PLAY_RES.width, y: DEFAULT_PLAY_RES.height };

export interface EffectOptions extends Partial<Tune> {
  effect: LayerEffect;
  from: number;
  to: number;
  /** A palette name or a hex colour. Without it, the effect keeps its own. */
  color?: string;
  x?: number;
  y?: number;
  playRes?: PlayRes;
  seed?: number;
}

/** Returns events in the style `EFFECT_STYLE`, below titles and captions. */
export function effectEvents(options: EffectOptions): string[] {
  const { effect, from, to, color, x = 0.5, y = 0.45, playRes = UPRIGHT, seed = 1 } = options;
  const { opacity = 1, rate = 1, loop = false } = options;
  if (!Number.isFinite(to - from) || to <= from) return [];
  const { x: W, y: H } = playRes;
  const tint = assColorHex(getAssColor(color ?? EFFECT_COLORS[effect]))!;
  const setting = {
    from,
    to,
    W,
    H,
    U: Math.min(W, H) / 1080,
    cx: clamp(x, 0, 1) * W,
    cy: clamp(y, 0, 1) * H,
    tint,
    seed,
  };
  const events = isMemberOf(LINE_EFFECTS, effect)
    ? lineEvents(effect, setting, rate)
    : overlayEvents(effect, setting, { opacity, rate, loop });
  return fadeEvents(events, opacity);
}

/** The layer's id determines the random places of its shapes. */
export function effectLayerEvents(layer: EffectLayer, playRes?: PlayRes): string[] {
  return effectEvents({ ...layer, color: layer.color ?? 'white', playRes, seed: seedFrom(layer.id) });
}

/** Returns when an effect reaches its limit of events before its layer ends; null when it lasts. */
export function effectRunsOutAt(layer: EffectLayer): JoinedSeconds | null {
  const events = effectLayerEvents(layer);
  if (events.length < maxEventsAt(layer.rate ?? 1)) return null;
  const end = Math.max(...events.map((event) => parseAssTime(event.split(',', 3)[2]!) ?? 0));
  // Event times are rounded to hundredths of a second.
  return end < layer.to - 0.01 ? end : null;
}
