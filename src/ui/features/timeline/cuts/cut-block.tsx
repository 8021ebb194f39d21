import { type KeyboardEvent, memo, type PointerEvent } from 'react';
import type { Edge } from '#editing/cuts/trim-drag.ts';
import type { Rotation, Segment } from '#shared/project/project-types.ts';
import { clockText, durationText } from '#shared/time-text.ts';
import { pickedByFocus } from '#ui/editor/controls/picked-by-focus.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { classes } from '#ui/kit/controls/classes.ts';
import { CUT_TEXTS } from '../ko-timeline.ts';
import { TimelineThumbs } from '../media/timeline-thumbs.tsx';
import styles from '../timeline.module.css';

export interface CutHandlers {
  onPress: (event: PointerEvent<HTMLElement>, cut: Segment) => void;
  onKey: (event: KeyboardEvent<HTMLElement>, cut: Segment) => void;
  onEdgePress: (event: PointerEvent<HTMLElement>, cut: Segment, edge: Edge) => void;
  onEdgeKey: (event: KeyboardEvent<HTMLElement>, cut: Segment, edge: Edge) => void;
}

interface CutBlockProps extends CutHandlers {
  cut: Segment;
  /** The cut's number, from 1. */
  place: number;
  /** The visible part of the cut, in pixels from its left edge. */
  seenFrom: number;
  seenTo: number;
  /** Pixels per second of the source. */
  pxPerSecond: number;
  picked: boolean;
  /** The clip also shows a part of this cut elsewhere. */
  isShownAgain: boolean;
  rotate: Rotation;
}

/** A cut on the timeline. Its position isn't a property, so that later cuts needn't render while an edge is dragged. */
export const CutBlock = memo(function CutBlock(props: CutBlockProps) {
  const { cut, place, picked, isShownAgain, onPress, onKey } = props;
  const { sourceStart, sourceEnd, speed } = cut;
  const length = durationText(sourceEnd - sourceStart);
  return (
    <>
      <button
        type="button"
        className={styles.cutBody}
        aria-label={CUT_TEXTS.cut(place, length)}
        aria-pressed={picked}
        title={picked ? CUT_TEXTS.move : undefined}
        {...pickedByFocus({ kind: 'cut', id: cut.id })}
        onPointerDown={(event) => onPress(event, cut)}
        onKeyDown={(event) => onKey(event, cut)}
        // Handles the space bar only. Pointer presses are handled above, where they are distinguished from drags.
        onClick={(event) => event.detail === 0 && editor.pick({ kind: 'cut', id: cut.id })}
      >
        <Film {...props} />
        <span className={styles.marks}>
          {speed !== undefined && <span className="figures">{CUT_TEXTS.speed(speed)}</span>}
          {cut.focus && <span>{CUT_TEXTS.focus[cut.focus]}</span>}
          {cut.coldOpen && <span>{CUT_TEXTS.coldOpen}</span>}
          {isShownAgain && <span>{CUT_TEXTS.repeat}</span>}
        </span>
      </button>
      <EdgeHandle edge="start" {...props} />
      <EdgeHandle edge="end" {...props} />
    </>
  );
});

/** The cut's pictures that are visible and already prepared. */
function Film({ cut, seenFrom, seenTo, pxPerSecond, rotate }: CutBlockProps) {
  return (
    <span className={styles.film} style={{ left: seenFrom, width: seenTo - seenFrom }}>
      <TimelineThumbs
        zoom={{ pxPerSecond }}
        scrollLeftPx={cut.sourceStart * pxPerSecond + seenFrom}
        viewportPx={seenTo - seenFrom}
        rotate={rotate}
        cut={cut}
      />
    </span>
  );
}

function EdgeHandle({ edge, cut, picked, onEdgePress, onEdgeKey }: CutBlockProps & { edge: Edge }) {
  const time = edge === 'start' ? cut.sourceStart : cut.sourceEnd;
  return (
    <div
      className={classes(styles.edge, styles[edge])}
      role="slider"
      tabIndex={picked ? 0 : -1}
      aria-label={CUT_TEXTS[edge]}
      aria-valuenow={time}
      aria-valuetext={clockText(time)}
      title={CUT_TEXTS.trimKeys}
      onPointerDown={(event) => onEdgePress(event, cut, edge)}
      onKeyDown={(event) => onEdgeKey(event, cut, edge)}
    />
  );
}
