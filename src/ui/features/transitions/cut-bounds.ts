import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, CutTransition, Segment, TransitionLength } from '#shared/project/project-types.ts';

/**
 * joined: the speech continues. skipped: something in between was cut out. moved: the cuts are in another order than in
 * the source.
 */
export type BoundKind = 'joined' | 'skipped' | 'moved';

interface CutBound {
  /** The cut after the boundary, which stores the transition. */
  cut: Segment;
  /** The boundary's position in the clip, from 1. */
  index: number;
  kind: BoundKind;
}

const TOUCHING_SECONDS = 0.05;

function kindOf(before: Segment, cut: Segment): BoundKind {
  const gap = cut.sourceStart - before.sourceEnd;
  if (Math.abs(gap) <= TOUCHING_SECONDS) return 'joined';
  return gap > 0 ? 'skipped' : 'moved';
}

export function cutBounds({ segments }: Clip): CutBound[] {
  return segments
    .slice(1)
    .map((cut, place) => ({ cut, index: place + 1, kind: kindOf(segments[place]!, cut) }));
}

interface TransitionChoice {
  transition: CutTransition | null;
  length: TransitionLength | null;
  sound: string | null;
}

export const transitionOf = ({
  transitionIn,
  transitionLength,
  transitionSound,
}: Segment): TransitionChoice => ({
  transition: transitionIn ?? null,
  length: transitionLength ?? null,
  sound: transitionSound ?? null,
});

export function everywhereCommands(clip: Clip, cut: Segment): EditCommand[] {
  const { transition, length, sound } = transitionOf(cut);
  return clip.segments.slice(1).flatMap(({ id: segmentId }): EditCommand[] => {
    const at = { clipId: clip.id, segmentId };
    const plain: EditCommand = { type: 'set-segment-transition', ...at, transition };
    if (!transition) return [plain];
    return [
      plain,
      { type: 'set-segment-transition-style', ...at, length },
      { type: 'set-segment-transition-sound', ...at, sound },
    ];
  });
}
