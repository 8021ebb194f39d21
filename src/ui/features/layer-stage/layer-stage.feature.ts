import type { Feature } from '#ui/places/feature.ts';
import { OVERLAY_ORDER, PAINT_ORDER } from '#ui/places/stage-parts.ts';
import { layerRows } from './lane/layer-rows.ts';
import { LAYER_CONTROLS } from './layer-controls.ts';

export const feature: Feature = {
  controls: LAYER_CONTROLS,
  painters: [
    {
      id: 'hidden-places',
      order: PAINT_ORDER.picture + 10,
      load: async () => (await import('./paint/hidden-painter.ts')).createHiddenPainter,
    },
    {
      id: 'layers',
      order: PAINT_ORDER.layers,
      load: async () => (await import('./paint/layer-painter.ts')).createLayerPainter,
    },
  ],
  overlays: [
    {
      id: 'layers',
      order: OVERLAY_ORDER.layers,
      view: async () => (await import('./hand/layer-overlay.tsx')).LayerOverlay,
    },
  ],
  lanes: [
    {
      id: 'layers',
      order: 300,
      name: '요소',
      height: ({ clip }) => layerRows(clip?.design.layers).height,
      lock: 'layersLocked',
      view: async () => (await import('./lane/layer-lane.tsx')).LayerLane,
    },
  ],
};
