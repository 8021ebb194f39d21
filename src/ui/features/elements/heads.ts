import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import { cutLength, cutRate } from '#shared/project/cuts/cut-times.ts';
import { type Clip, clipSpeed, type Layer } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { knownHeads } from '#ui/features/stage/picture/known-faces.ts';

/** The known heads in the shots below a layer, in shares of the frame. Starts no search for faces. */
export function headsUnder(clip: Clip, { from, to }: Pick<Layer, 'from' | 'to'>): Box[] {
  const { project } = editor.get();
  const speed = clipSpeed(clip);
  let end = 0;
  return clip.segments.flatMap((cut) => {
    const start = end;
    end += cutLength(cut, speed);
    if (from >= end || start >= to) return [];
    const sourceAt = (time: number) =>
      clamp(cut.sourceStart + (time - start) * cutRate(cut, speed), cut.sourceStart, cut.sourceEnd);
    return knownHeads(project, clip, [cut], { start: sourceAt(from), end: sourceAt(to) });
  });
}
