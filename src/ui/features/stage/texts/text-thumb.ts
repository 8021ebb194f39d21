/*
 * Makes thumbnails of the title or the visible caption from the stage last passed to
 * `setThumbStage`, and returns null while none is set or that text has no rect.
 */
import type { LiveStage } from '../picture/live-stage.ts';
import { captionThumb, type TextPick } from './caption-surface.ts';

let shown: LiveStage | null = null;

export function setThumbStage(stage: LiveStage | null): void {
  shown = stage;
}

/** Returns null while the stage doesn't show that text. */
export function stageThumb(kind: TextPick): string | null {
  if (!shown) return null;
  const { caption, document } = shown.get();
  const rect = kind === 'caption' ? caption : document.captions?.textRects?.title;
  return rect && document.captions ? captionThumb(shown.texts(), rect, document.captions.playRes) : null;
}
