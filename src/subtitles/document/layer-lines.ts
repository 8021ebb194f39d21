/** The clip's own layers as far as they are text or shapes: texts, motion graphics, effects and rank boards. */

import { getAssColor } from '#ass/ass-colour.ts';
import { type AssEventOwner, freezeLayerEvents } from '#ass/ass-freeze.ts';
import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import { getShortsFontConfig } from '#media/shorts-font-presets.ts';
import { asRecord } from '#shared/record.ts';
import { lineWidth } from '../titles/title-fit.ts';
import type { DocumentContext } from './context.ts';

export interface DrawnLayers {
  styles: string[];
  events: string[];
  blendFiles: { name: string; text: string }[];
  /** Whether any of it can be seen. */
  visible: boolean;
}

const NOTHING: DrawnLayers = { styles: [], events: [], blendFiles: [], visible: false };

/** Layers that the subtitle document draws; pictures, videos and blurs are laid over by filters. */
const ASS_DRAWN_LAYER_KINDS: readonly string[] = ['text', 'motion', 'effect', 'rank'];

function hasAssDrawnLayers(layers: unknown): boolean {
  return (
    Array.isArray(layers) &&
    layers.some((layer) => ASS_DRAWN_LAYER_KINDS.includes(String(asRecord(layer)?.kind)))
  );
}

const isDialogue = (line: string) => line.startsWith('Dialogue:');

export function layerLines({ options, playRes, duration, services }: DocumentContext): DrawnLayers {
  const { layers: drawing, fonts } = services;
  if (!drawing || !options.layers?.length) return NOTHING;
  const built = drawing.buildLayerFilters({
    layers: options.layers,
    playRes,
    formatAssTime,
    getAssColor,
    escapeAssText,
    resolveFontFamily: (preset) =>
      getShortsFontConfig(preset ?? options.captionFontPreset ?? options.fontPreset).family,
    measureText: (family) => {
      const metrics = fonts.metricsOf(family);
      const measure = metrics && fonts.advancesOf(family);
      return measure && ((text, size) => lineWidth({ ...metrics, text, measure }, size, 0));
    },
  });

  const at = options.freezeLayersAt;
  const freeze =
    at !== undefined && Number.isFinite(at)
      ? (events: readonly string[], owners: readonly AssEventOwner[]) =>
          freezeLayerEvents({ events, owners, atSeconds: at, spanSeconds: duration, formatAssTime })
      : undefined;
  const events = freeze ? freeze(built.assEvents, built.assEventOwners ?? []) : built.assEvents;
  const blendFiles = drawing.blendAssFiles(built.blendTracks ?? [], {
    playResX: playRes.x,
    playResY: playRes.y,
    freeze,
  });
  const visible = freeze
    ? events.some(isDialogue) || blendFiles.some(({ text }) => text.split('\n').some(isDialogue))
    : hasAssDrawnLayers(options.layers);
  return { styles: built.assStyles, events, blendFiles, visible };
}
