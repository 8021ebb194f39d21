import type { Segment } from '#shared/project/project-types.ts';
import { momentAt, usePlayhead } from '#ui/editor/playing/playhead.ts';
import { useClip } from '#ui/editor/project/editor-store.ts';

/** Returns the cut at the playhead. */
export function useShownCut(): Segment | undefined {
  const clip = useClip();
  const cutId = usePlayhead(({ seconds }) => momentAt(clip, seconds).segmentId);
  return clip.segments.find(({ id }) => id === cutId);
}
