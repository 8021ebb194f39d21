/*
 * Draws the captions that are in view as blocks, placed and sized by their played times and the
 * zoom. The lane filters and positions the lines, and a memoized block draws each one and reports
 * presses with the caption's id. Nothing is edited here: picking, opening and trimming are left to
 * the callbacks. Each block follows the `heard` store by itself, so the lane needn't render for
 * that.
 */
import { memo, type PointerEvent } from 'react';
import type { Edge } from '#editing/cuts/trim-drag.ts';
import type { PlayedLine } from '#ui/editor/played-lines.ts';
import { classes } from '#ui/kit/classes.ts';
import { useStore } from '#ui/kit/store.ts';
import { TIMELINE_TEXTS } from './ko-timeline.ts';
import styles from './timeline.module.css';
import { heard } from './timeline-store.ts';
import type { Scale } from './use-scale.ts';

/** Of a narrower one only a piece of a letter would be seen. */
const READABLE_PX = 28;

/**
 * The values also serve as class names in the stylesheet.
 */
const EDGES = ['start', 'end'] as const;

export interface CaptionLaneProps {
  lines: readonly PlayedLine[];
  scale: Scale;
  onPick: (captionId: string) => void;
  /**
   * The browser sends two clicks before a double click, so `onPick` has already run twice when
   * this is called.
   */
  onOpen: (captionId: string) => void;
  /**
   * Comes only from blocks wide enough to be readable, because narrower ones have no edge handles.
   */
  onEdgePress: (event: PointerEvent<HTMLElement>, captionId: string, edge: Edge) => void;
}

/** What is said, under the cuts in which it is. */
export function CaptionLane({ lines, scale, ...handlers }: CaptionLaneProps) {
  // A line that only touches the view is left out. With a view from 4 to 10, a line from 0 to 4 is
  // dropped and one from 3 to 5 stays.
  const seen = lines.filter(({ from, to }) => to > scale.from && from < scale.to);
  return (
    <ul className={styles.captions} aria-label={TIMELINE_TEXTS.caption}>
      {seen.map(({ caption, from, to }) => {
        // At 20 pixels per second, a line of 1.5 seconds is 30 wide and shows its text, while one
        // of 1 second is 20 wide and doesn't.
        const width = (to - from) * scale.pxPerSecond;
        return (
          <li
            key={caption.captionId}
            style={{ transform: `translateX(${from * scale.pxPerSecond}px)`, width }}
          >
            <CaptionBlock
              id={caption.captionId}
              text={caption.text}
              isShown={!caption.hidden && !caption.excluded}
              isReadable={width >= READABLE_PX}
              {...handlers}
            />
          </li>
        );
      })}
    </ul>
  );
}

interface CaptionBlockProps extends Pick<CaptionLaneProps, 'onPick' | 'onOpen' | 'onEdgePress'> {
  id: string;
  text: string;
  /**
   * False for hidden and excluded captions. They stay in the lane, with another style and a prefix
   * in the title.
   */
  isShown: boolean;
  isReadable: boolean;
}

/**
 * Skips rendering while the props are equal, which requires the parent to pass the same callback
 * functions each time.
 */
const CaptionBlock = memo(function CaptionBlock({
  id,
  text,
  isShown,
  isReadable,
  onPick,
  onOpen,
  onEdgePress,
}: CaptionBlockProps) {
  // Selects a boolean rather than the id, so only the blocks whose answer changes are affected.
  const isHeard = useStore(heard, ({ captionId }) => captionId === id);
  // The button stops pointer presses, so handlers on the elements around it don't get them as
  // well.
  return (
    <>
      <button
        type="button"
        className={classes(styles.caption, !isShown && styles.hidden, isHeard && styles.heard)}
        aria-label={text}
        title={isShown ? text : `${TIMELINE_TEXTS.hidden}: ${text}`}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={() => onPick(id)}
        onDoubleClick={() => onOpen(id)}
      >
        {isReadable && text}
      </button>
      {isReadable &&
        EDGES.map((edge) => (
          <span
            key={edge}
            className={classes(styles.captionEdge, styles[edge])}
            title={TIMELINE_TEXTS.captionEdge}
            onPointerDown={(event) => onEdgePress(event, id, edge)}
          />
        ))}
    </>
  );
});
