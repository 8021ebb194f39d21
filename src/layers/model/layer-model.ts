/**
 * Chooses the layers of a render request that can be drawn, so that a plan contains exactly what the export shows.
 */
import { MOTION_TEMPLATES } from '#motion/catalogue.ts';
import { type Layer, MAX_LAYERS } from '#shared/project/project-types.ts';

type LayerWarning = 'layer-limit' | 'layer-unavailable';

/** `isAllowed` decides which files a render may read. Without it, none are allowed. */
export function drawableLayers(
  sent: readonly Layer[] = [],
  { isAllowed }: { isAllowed?: (path: string) => boolean } = {},
): { layers: Layer[]; warnings: LayerWarning[] } {
  const layers: Layer[] = [];
  const warnings = new Set<LayerWarning>();
  for (const layer of sent) {
    if (layers.length === MAX_LAYERS) {
      warnings.add('layer-limit');
      break;
    }
    if (layer.kind === 'motion' && !MOTION_TEMPLATES.includes(layer.template)) continue;
    if ('path' in layer && !(layer.path && isAllowed?.(layer.path))) warnings.add('layer-unavailable');
    else layers.push(layer);
  }
  return { layers, warnings: [...warnings] };
}
