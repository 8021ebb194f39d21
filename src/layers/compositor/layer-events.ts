/** Layers drawn by the subtitle document: texts, animations and rankings on top, effects below the captions. */

import type { AssEventOwner } from '#ass/ass-freeze.ts';
import { presentFamily } from '#media/font-coverage.ts';
import type { BlendMode } from '#shared/project/layers/blend-modes.ts';
import { isAssLayer, type KindsDrawnBy } from '#shared/project/layers/layer-kinds.ts';
import type { Layer, LayerKind } from '#shared/project/project-types.ts';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { EFFECT_STYLE } from '../effects/effect-drawing.ts';
import { effectLayerEvents } from '../effects/effect-events.ts';
import type { BlendTrack } from './blend-files.ts';
import type { DrawnLayer } from './drawn-layer.ts';
import { drawnMotion } from './motion-layer.ts';
import { rankBoardEvents } from './rank-board.ts';
import { type TextStyleNames, textLayerEvents } from './text-layer.ts';

interface LayerEventOptions {
  layers: readonly Layer[];
  playRes: PlayRes;
  /** Returns the font family of a preset, or that of the captions without one. */
  resolveFontFamily: (preset?: string) => string;
  /** Measures text widths in pixels of the grid. Returns null for a family that can't be measured. */
  measureText?: (family: string) => ((text: string, size: number) => number) | null;
}

interface LayerEvents {
  assStyles: string[];
  assEvents: string[];
  /** Has the same indexes as the events. */
  assEventOwners: AssEventOwner[];
  /**
   * One track for each mode that drew something, in the order of their first drawn layer.
   */
  blendTracks: BlendTrack[];
}

/**
 * Draws one layer, or returns null if there is nothing to draw. `textStyles` is one map for the
 * whole build, through which text layers share their styles.
 */
type Drawing<Kind extends LayerKind> = (
  layer: Extract<Layer, { kind: Kind }>,
  options: LayerEventOptions,
  textStyles: TextStyleNames,
) => DrawnLayer | null;

/**
 * The mapped type demands a drawing for each kind that the subtitles draw, so a new kind fails to
 * compile until it has one.
 */
const DRAWINGS: { [Kind in KindsDrawnBy<'subtitles'>]: Drawing<Kind> } = {
  text: (layer, { playRes, resolveFontFamily }, textStyles) =>
    textLayerEvents(
      layer,
      playRes,
      presentFamily(layer.fontFamily) ?? resolveFontFamily(layer.fontPreset),
      textStyles,
    ),
  rank(layer, { playRes, resolveFontFamily, measureText }) {
    const family = resolveFontFamily();
    return rankBoardEvents(layer, playRes, family, measureText?.(family) ?? undefined);
  },
  motion(layer, { playRes, resolveFontFamily, measureText }) {
    const family = resolveFontFamily();
    return drawnMotion(layer, playRes, family, measureText?.(family));
  },
  effect(layer, { playRes }) {
    const events = effectLayerEvents(layer, playRes);
    return events.length > 0 ? { styles: [EFFECT_STYLE], events } : null;
  },
};

/**
 * Draws the layers in their given order, since events are appended as they come. Blended effects
 * go to the track of their mode, everything else to the main document.
 */
export function buildLayerEvents(options: LayerEventOptions): LayerEvents {
  const textStyles: TextStyleNames = new Map();
  const styles = new Map<string, string>();
  const document: Omit<BlendTrack, 'mode'> = { events: [], owners: [] };
  const tracks = new Map<BlendMode, BlendTrack>();

  for (const layer of options.layers) {
    if (!isAssLayer(layer)) continue;
    // The cast is needed because TypeScript does not link the looked-up function to the kind of
    // `layer`. It holds because the function is looked up by that layer's own kind.
    const drawn = (DRAWINGS[layer.kind] as Drawing<typeof layer.kind>)(layer, options, textStyles);
    if (!drawn) continue;
    const mode = layer.kind === 'effect' && layer.blend;
    // Stands after the check for null, so that a mode whose effects drew nothing gets no track and
    // no empty file.
    if (mode && !tracks.has(mode)) tracks.set(mode, { mode, events: [], owners: [] });
    const { events, owners } = mode ? tracks.get(mode)! : document;
    const owner = { layer, settle: drawn.settle ?? null };
    events.push(...drawn.events);
    // Repeats the same owner for each event of the layer, which keeps both lists equally long.
    owners.push(...drawn.events.map(() => owner));
    // Styles of blended effects are left out, because `blendAssFiles` writes `EFFECT_STYLE` into
    // each of its documents.
    for (const style of mode ? [] : drawn.styles) {
      const name = style.slice(0, style.indexOf(','));
      if (!styles.has(name)) styles.set(name, style);
    }
  }
  return {
    assStyles: [...styles.values()],
    assEvents: document.events,
    assEventOwners: document.owners,
    blendTracks: [...tracks.values()],
  };
}
