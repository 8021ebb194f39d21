import type { Box } from '#geometry/crop-framing.ts';
import { cutLength } from '#shared/project/cut-times.ts';
import { type Clip, clipSpeed, type Layer } from '#shared/project/project-types.ts';
import { headOnFrame } from '#ui/features/stage/face-on-frame.ts';

/** The heads that are known of the cuts under a layer, in shares of the frame. Nothing is searched for them. */
export function headsUnder(clip: Clip, { from, to }: Pick<Layer, 'from' | 'to'>): Box[] {
  let end = 0;
  return clip.segments.flatMap((cut) => {
    const start = end;
    end += cutLength(cut, clipSpeed(clip));
    const isSeen = from < end && start < to && cut.face && !cut.angle;
    return (isSeen && headOnFrame(clip, cut, cut.face!)) || [];
  });
}
