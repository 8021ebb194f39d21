/** The clip's layers that consist of text or shapes: texts, motion graphics, effects and rankings. */

import { type AssEventOwner, freezeLayerEvents } from '#ass/ass-freeze.ts';
import { formatAssTime } from '#ass/ass-text.ts';
import { blendAssFiles } from '#layers/compositor/blend-files.ts';
import { buildLayerEvents } from '#layers/compositor/layer-events.ts';
import { getShortsFontConfig } from '#media/shorts-font-presets.ts';
import { isAssLayer } from '#shared/project/layers/layer-kinds.ts';
import { lineWidth } from '../titles/title-fit.ts';
import type { DocumentContext } from './context.ts';

interface DrawnLayers {
  styles: string[];
  events: string[];
  blendFiles: { name: string; text: string }[];
  /** Whether any part of the layer is visible. */
  visible: boolean;
}

/**
 * One object serves all clips without layers, so a caller must not add to its arrays.
 */
const NOTHING: DrawnLayers = { styles: [], events: [], blendFiles: [], visible: false };

const isDialogue = (line: string) => line.startsWith('Dialogue:');

export function layerLines({ options, playRes, duration, services }: DocumentContext): DrawnLayers {
  const { fonts } = services;
  if (!options.layers?.length) return NOTHING;
  const built = buildLayerEvents({
    layers: options.layers,
    playRes,
    // The preset that is asked for comes first, then the captions', then the general one. Only
    // null or undefined moves on to the next.
    resolveFontFamily: (preset) =>
      getShortsFontConfig(preset ?? options.captionFontPreset ?? options.fontPreset).family,
    // Without metrics or advances for the family, the result is no function, so the caller has no
    // widths to work with.
    measureText: (family) => {
      const metrics = fonts.metricsOf(family);
      const measure = metrics && fonts.advancesOf(family);
      return measure && ((text, size) => lineWidth({ ...metrics, text, measure }, size, 0));
    },
  });

  // Second 0 is a valid moment to freeze at. Undefined, NaN and infinity leave the layers moving.
  const at = options.freezeLayersAt;
  const freeze =
    at !== undefined && Number.isFinite(at)
      ? (events: readonly string[], owners: readonly AssEventOwner[]) =>
          freezeLayerEvents({ events, owners, atSeconds: at, spanSeconds: duration, formatAssTime })
      : undefined;
  const events = freeze ? freeze(built.assEvents, built.assEventOwners) : built.assEvents;
  // Blend files get the same freeze as the events, so both show the same moment.
  const blendFiles = blendAssFiles(built.blendTracks, playRes, freeze);
  // At a frozen moment there may be no line left to show, so the `Dialogue:` lines decide. Without
  // a freeze, one layer of text or shapes is enough.
  const visible = freeze
    ? events.some(isDialogue) || blendFiles.some(({ text }) => text.split('\n').some(isDialogue))
    : options.layers.some(isAssLayer);
  return { styles: built.assStyles, events, blendFiles, visible };
}
