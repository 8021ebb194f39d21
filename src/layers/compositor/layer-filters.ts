/**
 * The layers that a filter graph draws, under the subtitle document and before the clip's speed. From the bottom:
 * pictures and videos that fill the frame, the other ones and the mosaics in their order, the blended effects.
 */

import { buildAssFilter } from '#media/ffmpeg/ffmpeg-paths.ts';
import type { LayerVideo } from '#shared/render/render-types.ts';
import { effectLayerEvents } from '../effects/effect-events.ts';
import { blendedLayers } from '../model/blend-modes.ts';
import { isAssLayer } from '../model/layer-kinds.ts';
import type { LayerAtMoment } from '../model/layers-at-moment.ts';
import { blendChain } from './blend-chain.ts';
import { blendAssName } from './blend-files.ts';
import { SPARE_FRAME } from './filter-text.ts';
import { blurChain, imageOverlay, type Plate, videoOverlay } from './picture-layers.ts';
import { burnAtTime } from './stretch.ts';

interface LayerBuildOptions {
  /** As a plan has cleaned them. */
  layers: readonly LayerAtMoment[];
  plate: Plate;
  /** Files that it refuses are not drawn. */
  isAllowed?: (path: string) => boolean;
  /** EXIF orientation of a photo. */
  imageOrientation?: (path: string) => number;
  /** By path. */
  videos?: Readonly<Record<string, LayerVideo>>;
  /** Where the blend file of this name lies; null when there is none. */
  findBlendFile?: (name: string) => string | null;
  fontsDir?: string | null;
  /** Length of the body, where it is known. */
  blendTotalSeconds?: number;
  /** When the picture begins in the film. The layers' times are its own, those of the documents the film's. */
  at?: number;
  /** The graph goes on to change the video's speed. */
  retimed?: boolean;
}

/** Each is empty when it has nothing to draw. */
export interface LayerChains {
  /** Pictures and videos over the whole frame, `[lf0]` to `[lfout]`. */
  under: string;
  /** All others, `[lv0]` to `[lvout]`. */
  over: string;
}

/** Gives each fragment the label that the next one takes. */
function chainText(label: 'lf' | 'lv', fragments: readonly string[]): string {
  return fragments.map((text, n) => `${text}[${label}${n + 1 < fragments.length ? n + 1 : 'out'}]`).join(';');
}

export function buildLayerFilters(options: LayerBuildOptions): LayerChains {
  const { layers, plate, isAllowed, imageOrientation = () => 1, videos, findBlendFile } = options;
  const fills: string[] = [];
  const overs: string[] = [];

  for (const layer of layers) {
    if (isAssLayer(layer)) continue;
    if (layer.kind === 'blur') {
      overs.push(blurChain(overs.length, layer, plate));
      continue;
    }
    if (!isAllowed?.(layer.path)) continue;
    const overlay =
      layer.kind === 'image'
        ? imageOverlay(layer, plate, imageOrientation)
        : videoOverlay(layer, plate, videos?.[layer.path]);
    const chain = layer.fill ? fills : overs;
    const n = chain.length;
    const [below, picture] = layer.fill ? [`[lf${n}]`, `[lyf${n}]`] : [`[lv${n}]`, `[lyr${n}]`];
    chain.push(`${overlay.picture}${picture};${below}${picture}overlay=${overlay.options}`);
  }

  const { fontsDir, at = 0, blendTotalSeconds: totalSeconds } = options;
  for (const [mode, spans] of blendedLayers(layers)) {
    const path = findBlendFile?.(blendAssName(mode));
    if (!path) continue;
    // Each burn holds its own copy of all fonts, which few effects need.
    const hasLetters = spans
      .flatMap((layer) => effectLayerEvents(layer))
      .some((event) => event.includes('\\fn'));
    const burn = burnAtTime(at, buildAssFilter(path, hasLetters ? fontsDir : null));
    overs.push(blendChain(overs.length, { mode, burn, spans, totalSeconds, frameRate: plate.frameRate }));
  }
  const last = overs.length > 0 ? overs : fills;
  if (options.retimed && last.length > 0) last[last.length - 1] += `,${SPARE_FRAME}`;
  return { under: chainText('lf', fills), over: chainText('lv', overs) };
}
