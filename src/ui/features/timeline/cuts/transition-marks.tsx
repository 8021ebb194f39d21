import { Blend } from 'lucide-react';
import { memo } from 'react';
import type { TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import type { CutTransition, Segment } from '#shared/project/project-types.ts';
import { pickedByFocus } from '#ui/editor/controls/picked-by-focus.ts';
import { TRANSITION_NAMES, TRANSITION_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import type { Scale } from '../scale/use-scale.ts';
import styles from '../timeline.module.css';

/** Cuts narrower than this show no mark, because it would leave no space to press the cut. */
const NARROWEST_PX = 48;

type OnOpen = (cutId: string, mark: HTMLElement) => void;

interface TransitionMarksProps {
  cuts: readonly Segment[];
  axis: TimelineAxis;
  scale: Scale;
  onOpen: OnOpen;
}

/** Marks the transition at a cut's start. A press opens the choice. */
export function TransitionMarks({ cuts, axis: { spans }, scale, onOpen }: TransitionMarksProps) {
  const { pxPerSecond, from, to } = scale;
  return spans.map(({ axisStart, axisEnd }, place) => {
    const isSeen = axisStart > from && axisStart < to;
    if (place === 0 || !isSeen || (axisEnd - axisStart) * pxPerSecond < NARROWEST_PX) return null;
    const { id, transitionIn } = cuts[place]!;
    const x = axisStart * pxPerSecond;
    return <TransitionMark key={id} cutId={id} transition={transitionIn} x={x} onOpen={onOpen} />;
  });
}

interface TransitionMarkProps {
  cutId: string;
  transition: CutTransition | undefined;
  x: number;
  onOpen: OnOpen;
}

const TransitionMark = memo(function TransitionMark({ cutId, transition, x, onOpen }: TransitionMarkProps) {
  const name = `${TRANSITION_TEXTS.picker} · ${transition ? TRANSITION_NAMES[transition] : TRANSITION_TEXTS.none}`;
  return (
    <button
      type="button"
      className={styles.transition}
      style={{ translate: `${x}px` }}
      data-on={transition !== undefined || undefined}
      title={name}
      aria-label={name}
      aria-haspopup="dialog"
      {...pickedByFocus({ kind: 'transition', id: cutId })}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={(event) => onOpen(cutId, event.currentTarget)}
    >
      <Blend size={11} />
    </button>
  );
});
