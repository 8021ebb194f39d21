// Makes the stage's data available to new layers, which must avoid its texts or lie on its video.
import { useEffect } from 'react';
import { filmLayers } from '#ui/editor/layers/shown-layers.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { LiveStage } from '#ui/features/stage/picture/live-stage.ts';
import { useStore } from '#ui/kit/state/store.ts';
import type { OverlayProps } from '#ui/places/stage-parts.ts';
import { panelView } from './panel-view.ts';

let shown: LiveStage | null = null;

export const stageDocument = () => shown?.get().document ?? null;

/** Draws nothing. It is an overlay only because overlays have access to the stage. */
export function StageFacts({ live }: OverlayProps) {
  useEffect(() => {
    shown = live;
    return () => {
      shown = null;
    };
  }, [live]);
  const captions = useStore(live, (view) => view.document.captions);
  useEffect(() => {
    const own = captions?.warnings?.includes('layer-unavailable')
      ? editor.get().clip?.design.layers
      : undefined;
    const drawn = filmLayers(own, captions).map(({ id }) => id);
    panelView.set({
      leftOut:
        own?.filter((layer) => 'path' in layer && !drawn.includes(layer.id)).map(({ id }) => id) ?? null,
    });
  }, [captions]);
  return null;
}
