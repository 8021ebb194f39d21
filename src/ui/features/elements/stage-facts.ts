// What the stage knows of the open clip, for new layers that must keep clear of its texts or lie on its video.
import { useEffect } from 'react';
import type { LiveStage } from '#ui/features/stage/live-canvas.ts';
import type { OverlayProps } from '#ui/places/stage-parts.ts';

let shown: LiveStage | null = null;

export const stageDocument = () => shown?.get().document ?? null;

/** An overlay that draws nothing: only overlays are given the stage. */
export function StageFacts({ live }: OverlayProps) {
  useEffect(() => {
    shown = live;
    return () => {
      shown = null;
    };
  }, [live]);
  return null;
}
