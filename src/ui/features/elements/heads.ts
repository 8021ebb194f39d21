import type { Box } from '#geometry/crop-framing.ts';
import { cutLength } from '#shared/project/cuts/cut-times.ts';
import { type Clip, clipSpeed, type Layer } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { knownHeads } from '#ui/features/stage/picture/known-faces.ts';

/** The known heads in the cuts below a layer, in shares of the frame. Starts no search for faces. */
export function headsUnder(clip: Clip, { from, to }: Pick<Layer, 'from' | 'to'>): Box[] {
  let end = 0;
  const under = clip.segments.filter((cut) => {
    const start = end;
    end += cutLength(cut, clipSpeed(clip));
    return from < end && start < to;
  });
  return knownHeads(editor.get().project, clip, under);
}
