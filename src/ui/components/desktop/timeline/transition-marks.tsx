/*
 * Draws a button at the boundaries between neighbouring cuts on the timeline and opens a
 * transition picker from it. The row of marks works out from the axis spans and the scale which
 * boundaries are in view and have room, then hands each mark an id, a transition and a position.
 * Each mark keeps its own open state; a press picks its cut in the editor and toggles the picker.
 */
import { Blend } from 'lucide-react';
import { memo, useRef, useState } from 'react';
import type { CutTransition, Segment } from '../../../../shared/project-types.ts';
import { TRANSITION_NAMES, TRANSITION_TEXTS } from '../../../copy/ko-looks.ts';
import type { TimelineAxis } from '../../../state/clip-clocks.ts';
import { editor } from '../../../state/editor-store.ts';
import { TransitionPicker } from '../transitions/transition-picker.tsx';
import styles from './timeline.module.css';
import type { Scale } from './use-scale.ts';

/** Between narrower cuts a mark would leave nothing of their edges. */
const NARROWEST_PX = 48;

export interface TransitionMarksProps {
  /**
   * Matched to the axis spans by index, so both need the same order, and every span needs its cut.
   */
  cuts: readonly Segment[];
  axis: TimelineAxis;
  scale: Scale;
}

/** Between two cuts: how one goes over into the next. A press opens the choice. */
export function TransitionMarks({ cuts, axis: { spans }, scale }: TransitionMarksProps) {
  const { pxPerSecond, from, to } = scale;
  // At 20 px per second a span of 2 s is 40 px and too narrow; one of 2.4 s is exactly 48 px and
  // passes.
  const isWide = (place: number) =>
    (spans[place]!.axisEnd - spans[place]!.axisStart) * pxPerSecond >= NARROWEST_PX;
  return spans.map(({ axisStart }, place) => {
    const isSeen = axisStart > from && axisStart < to;
    // The first cut has no boundary before it. This check must stay in front, because `isWide(-1)`
    // would read a span that does not exist.
    if (place === 0 || !isSeen || !isWide(place - 1) || !isWide(place)) return null;
    // A transition belongs to the later of the two cuts, the one it leads into.
    const { id, transitionIn } = cuts[place]!;
    return <TransitionMark key={id} cutId={id} transition={transitionIn} x={axisStart * pxPerSecond} />;
  });
}

interface TransitionMarkProps {
  cutId: string;
  transition: CutTransition | undefined;
  x: number;
}

/**
 * With `memo`, a mark whose cut, transition and x are unchanged is not drawn again when the row
 * is.
 */
const TransitionMark = memo(function TransitionMark({ cutId, transition, x }: TransitionMarkProps) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const name = transition ? TRANSITION_NAMES[transition] : TRANSITION_TEXTS.none;
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.transition}
        style={{ translate: `${x}px` }}
        data-on={transition !== undefined || undefined}
        title={`${TRANSITION_TEXTS.picker} · ${name}`}
        aria-label={`${TRANSITION_TEXTS.picker} · ${name}`}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={() => {
          editor.pick({ cutId });
          setOpen(!isOpen);
        }}
      >
        <Blend size={11} />
      </button>
      {isOpen && <TransitionPicker anchor={button} cutId={cutId} onClose={() => setOpen(false)} />}
    </>
  );
});
