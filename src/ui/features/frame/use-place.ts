import type { Segment } from '#shared/project/project-types.ts';
import { useClip } from '#ui/editor/editor-store.ts';
import { momentAt, usePlayhead } from '#ui/editor/playhead.ts';

/** Returns the cut at the playhead. */
export function useShownCut(): Segment | undefined {
  const clip = useClip();
  const cutId = usePlayhead(({ seconds }) => momentAt(clip, seconds).segmentId);
  return clip.segments.find(({ id }) => id === cutId);
}
