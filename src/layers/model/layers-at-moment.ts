/**
 * A still is the first picture of a short film that begins at the chosen moment. These pick the layers that are on at
 * that moment, so that they look there as they do in the clip.
 */
import { MOMENT_SLACK } from '#ass/ass-freeze.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { roundTo } from '#shared/numbers.ts';
import type { Layer } from '#shared/project/project-types.ts';
import type { CaptionRenderOptions } from '#shared/render/caption-types.ts';
import { isAssLayer } from './layer-kinds.ts';

/** In a still, a picture that moves knows how many seconds it has been on. */
export type LayerAtMoment = Layer & { animatedSince?: number };

/** Both ends count, as in the film. */
export function isLayerOn({ from, to }: Pick<Layer, 'from' | 'to'>, moment: JoinedSeconds): boolean {
  return from - MOMENT_SLACK <= moment && moment <= to + MOMENT_SLACK;
}

/** For the filter graph: copies that last for the whole short film. Null when no layer is on. */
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

/** For the subtitle document. The layers keep their times, which tell how far each has come. */
export function frameAssExtras(
  layers: readonly Layer[],
  moment: JoinedSeconds,
): Pick<CaptionRenderOptions, 'layers' | 'freezeLayersAt'> {
  const on = layers.filter((layer) => isAssLayer(layer) && isLayerOn(layer, moment));
  return on.length > 0 ? { layers: on, freezeLayersAt: moment } : {};
}
