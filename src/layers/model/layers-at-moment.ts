/**
 * Selects the layers for a still picture. A still is the first picture of a short video that begins at the chosen
 * moment, and layers must look as they do in the clip at that moment.
 */
import { MOMENT_SLACK } from '#ass/ass-freeze.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { roundTo } from '#shared/numbers.ts';
import { isAssLayer } from '#shared/project/layers/layer-kinds.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';

/**
 * In a still or a part of a film, an animated picture needs to know for how many seconds it has been visible before
 * `from`.
 */
export type LayerAtMoment = Layer & { animatedSince?: number };

/** Includes both ends, as in the export. */
export function isLayerOn({ from, to }: Pick<Layer, 'from' | 'to'>, moment: JoinedSeconds): boolean {
  return from - MOMENT_SLACK <= moment && moment <= to + MOMENT_SLACK;
}

/** For the filter graph: returns copies that last for the whole short video, or null when no layer is visible. */
export function layersAtMoment(
  layers: readonly Layer[],
  moment: JoinedSeconds,
  spanSeconds: number,
): LayerAtMoment[] | null {
  const on = layers.filter((layer) => isLayerOn(layer, moment));
  if (on.length === 0) return null;
  return on.map((layer) => {
    const since = Math.max(0, moment - layer.from);
    const copy = { ...layer, from: 0, to: spanSeconds };
    if (copy.kind === 'video') return { ...copy, start: roundTo((copy.start ?? 0) + since, 3) };
    const moves = copy.kind === 'image' && (copy.animated || copy.anim);
    return moves ? { ...copy, animatedSince: roundTo(since, 3) } : copy;
  });
}

/** For the subtitle document: layers keep their times, which determine the progress of their animations. */
export function frameAssExtras(
  layers: readonly Layer[],
  moment: JoinedSeconds,
): Pick<CaptionRenderOptions, 'layers' | 'freezeLayersAt'> {
  const on = layers.filter((layer) => isAssLayer(layer) && isLayerOn(layer, moment));
  return on.length > 0 ? { layers: on, freezeLayersAt: moment } : {};
}
