import type { PlayedSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { deletionOf } from '../script/script-cuts.ts';
import { timelineAxis } from './clip-clocks.ts';

/** Returns the commands that remove a stretch of a clip's played time, whichever cuts it runs through. */
export function cutStretch(
  clip: Clip,
  { from, to }: { from: PlayedSeconds; to: PlayedSeconds },
  newId: () => string,
): EditCommand[] {
  const cuts = cutSpans(clip);
  return timelineAxis(clip, 'output').spans.flatMap((span, place) => {
    const { axisStart, axisEnd, sourceStart, rate } = span;
    const sourceAt = (time: PlayedSeconds) =>
      sourceStart + (clamp(time, axisStart, axisEnd) - axisStart) * rate;
    return deletionOf(clip.id, cuts[place]!, { from: sourceAt(from), to: sourceAt(to) }, newId) ?? [];
  });
}
