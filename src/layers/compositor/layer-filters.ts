/**
 * Layers drawn by the filter graph, below the subtitle document and before the speed change. From bottom to top:
 * pictures and videos that fill the frame, other ones and mosaics in their order, and blended effects.
 */

import { buildAssFilter } from '#media/ffmpeg/ffmpeg-paths.ts';
import { blendedLayers } from '#shared/project/layers/blend-modes.ts';
import { isAssLayer } from '#shared/project/layers/layer-kinds.ts';
import type { LayerVideo } from '#shared/render/render-types.ts';
import { effectLayerEvents } from '../effects/effect-events.ts';
import { layersOnFrame } from '../model/hidden-places.ts';
import type { LayerAtMoment } from '../model/layers-at-moment.ts';
import { blendChain } from './blend-chain.ts';
import { blendAssName } from './blend-files.ts';
import { SPARE_FRAME } from './filter-text.ts';
import { type BaseVideo, blurChain, imageOverlay, videoOverlay } from './picture-layers.ts';
import { burnAtTime, type StretchStart } from './stretch.ts';

interface LayerBuildOptions {
  layers: readonly LayerAtMoment[];
  base: BaseVideo;
  /** Files for which this returns false are not drawn. */
  isAllowed?: (path: string) => boolean;
  imageOrientation?: (path: string) => number;
  /** Facts about videos, by path. */
  videos?: Readonly<Record<string, LayerVideo>>;
  /** Returns the path of a blend file, or null when there is none. */
  findBlendFile?: (name: string) => string | null;
  fontsDir?: string | null;
  /** Length of the clip without cards in seconds, if known. */
  blendTotalSeconds?: number;
  /**
   * When this picture begins in the exported video. Layer times are relative to the picture, those of subtitle
   * documents to the whole video.
   */
  start?: StretchStart;
  /** The graph changes the video's speed afterwards. */
  retimed?: boolean;
}

/** Each chain is empty when it has nothing to draw. */
export interface LayerChains {
  /** Pictures and videos that fill the frame, from `[lf0]` to `[lfout]`. */
  under: string;
  /** All other layers, from `[lv0]` to `[lvout]`. */
  over: string;
}

/** Connects fragments by giving each one the label that the next one reads. */
function chainText(label: 'lf' | 'lv', fragments: readonly string[]): string {
  return fragments.map((text, n) => `${text}[${label}${n + 1 < fragments.length ? n + 1 : 'out'}]`).join(';');
}

export function buildLayerFilters(options: LayerBuildOptions): LayerChains {
  const { layers, base, isAllowed, imageOrientation = () => 1, videos, findBlendFile } = options;
  const fills: string[] = [];
  const overs: string[] = [];

  for (const layer of layersOnFrame(layers)) {
    if (isAssLayer(layer)) continue;
    if (layer.kind === 'blur') {
      overs.push(blurChain(overs.length, layer, base));
      continue;
    }
    if (!isAllowed?.(layer.path)) continue;
    const overlay =
      layer.kind === 'image'
        ? imageOverlay(layer, base, imageOrientation)
        : videoOverlay(layer, base, videos?.[layer.path]);
    const chain = layer.fill ? fills : overs;
    const n = chain.length;
    const [below, picture] = layer.fill ? [`[lf${n}]`, `[lyf${n}]`] : [`[lv${n}]`, `[lyr${n}]`];
    chain.push(`${overlay.picture}${picture};${below}${picture}overlay=${overlay.options}`);
  }

  const { fontsDir, start = { at: 0 }, blendTotalSeconds: totalSeconds } = options;
  for (const [mode, spans] of blendedLayers(layers)) {
    const path = findBlendFile?.(blendAssName(mode));
    if (!path) continue;
    // Every subtitle filter loads its own copy of all fonts, so fonts are passed only for effects with letters.
    const hasLetters = spans
      .flatMap((layer) => effectLayerEvents(layer))
      .some((event) => event.includes('\\fn'));
    const burn = burnAtTime(start, buildAssFilter(path, hasLetters ? fontsDir : null));
    overs.push(blendChain(overs.length, { mode, burn, spans, totalSeconds, frameRate: base.frameRate }));
  }
  const last = overs.length > 0 ? overs : fills;
  if (options.retimed && last.length > 0) last[last.length - 1] += `,${SPARE_FRAME}`;
  return { under: chainText('lf', fills), over: chainText('lv', overs) };
}
