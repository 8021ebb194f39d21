/*
 * Draws the captions of a clip that are in view, as blocks where they are wide enough and as plain
 * bands where they are too narrow. Lines get their played times from the axis, are filtered by the
 * visible range, and are then divided by width. The blocks hold no state of their own: they show
 * what is picked and heard, and pass presses and keys with the caption's id to the gesture
 * handlers.
 */
import { memo, useMemo, useState } from 'react';
import { tenthsText } from '#shared/time-text.ts';
import { pickedByFocus } from '#ui/editor/controls/picked-by-focus.ts';
import { linesOn } from '#ui/editor/lines/played-lines.ts';
import { usePickedId } from '#ui/editor/project/editor-store.ts';
import { classes } from '#ui/kit/controls/classes.ts';
import { useStore } from '#ui/kit/state/store.ts';
import type { LaneProps } from '#ui/places/stage-parts.ts';
import { TIMELINE_TEXTS } from '../ko-timeline.ts';
import { bandNarrow, PRESSABLE_PX } from '../scale/timeline-layout.ts';
import styles from '../timeline.module.css';
import { heard } from '../timeline-store.ts';
import { type CaptionHandlers, createCaptionHandlers } from './caption-gestures.ts';

/** Captions narrower than this show no text. */
const READABLE_PX = 28;

/**
 * Each value is also the key of its class name and of its label.
 */
const EDGES = ['start', 'end'] as const;

export function CaptionLane({ clip, axis, scale, facts }: LaneProps) {
  // Kept while only the picked caption changes, because the lines depend on nothing but these
  // three.
  const lines = useMemo(() => linesOn(clip, axis, scale), [clip, axis, scale]);
  const pickedId = usePickedId('caption');
  // Created once, so the functions stay the same and the memoized blocks can skip rendering. They
  // don't go stale, because `facts` is a ref.
  const [handlers] = useState(() => createCaptionHandlers(facts));
  // Comparisons are strict, so a line that ends exactly where the view begins is left out.
  const seen = lines.filter(({ from, to }) => to > scale.from && from < scale.to);
  // Bands have no handlers. A caption inside one can be pressed only after zooming in makes it
  // wide enough.
  const { wide, bands } = bandNarrow(seen, scale, PRESSABLE_PX);
  const px = (seconds: number) => seconds * scale.pxPerSecond;
  return (
    <ul className={styles.captions} aria-label={TIMELINE_TEXTS.caption}>
      {bands.map(({ from, to }, place) => (
        <li
          // biome-ignore lint/suspicious/noArrayIndexKey: a band is its place
          key={place}
          className={styles.captionBand}
          style={{ transform: `translateX(${px(from)}px)`, width: px(to - from) }}
          title={TIMELINE_TEXTS.captionBand}
        />
      ))}
      {wide.map(({ caption, from, to }) => {
        // The played width, which depends on the zoom. At 20 pixels per second, a caption of 1.2
        // seconds is 24 wide, so it has neither text nor edge handles.
        const width = px(to - from);
        // The first cue gets no break mark, because it begins with the block. The others are
        // placed as a share of the caption's own length: a cue at 2 in a caption of 2.5 seconds
        // sits at 80%.
        return (
          <li key={caption.captionId} style={{ transform: `translateX(${px(from)}px)`, width }}>
            <CaptionBlock
              id={caption.captionId}
              text={caption.text}
              isShown={!caption.hidden && !caption.excluded}
              isReadable={width >= READABLE_PX}
              isPicked={caption.captionId === pickedId}
              from={caption.fromSeconds}
              to={caption.toSeconds}
              {...handlers}
            />
            {caption.cues?.slice(1).map((cue) => (
              <i
                key={cue.from}
                className={styles.cueBreak}
                style={{ left: `${(100 * cue.from) / (caption.toSeconds - caption.fromSeconds)}%` }}
              />
            ))}
          </li>
        );
      })}
    </ul>
  );
}

/**
 * The handlers are separate props rather than one object, so `memo` compares each function by
 * itself.
 */
interface CaptionBlockProps extends CaptionHandlers {
  id: string;
  text: string;
  isShown: boolean;
  /**
   * Also decides whether the edge handles exist.
   */
  isReadable: boolean;
  /**
   * Only the picked caption's handles can be reached with Tab, which keeps the tab order short in
   * a long clip.
   */
  isPicked: boolean;
  /** When the line is shown, in seconds of its cut. */
  from: number;
  /**
   * Both times are the values that the edge sliders announce, so they must be the caption's own
   * times and not the played ones.
   */
  to: number;
}

/**
 * Scrolling renders the lane again, but a block whose props are equal is skipped.
 */
const CaptionBlock = memo(function CaptionBlock({
  id,
  text,
  isShown,
  isReadable,
  isPicked,
  from,
  to,
  onPick,
  onOpen,
  onEdgePress,
  onEdgeKey,
}: CaptionBlockProps) {
  // The selector gives a boolean, so a block is affected only when it starts or stops being the
  // heard one.
  const isHeard = useStore(heard, ({ captionId }) => captionId === id);
  return (
    <>
      <button
        type="button"
        className={classes(styles.caption, !isShown && styles.hidden, isHeard && styles.heard)}
        aria-label={text}
        aria-pressed={isPicked}
        title={isShown ? text : `${TIMELINE_TEXTS.hidden}: ${text}`}
        onPointerDown={(event) => event.stopPropagation()}
        {...pickedByFocus({ kind: 'caption', id })}
        onClick={() => onPick(id)}
        onDoubleClick={() => onOpen(id)}
      >
        {isReadable && text}
      </button>
      {isReadable &&
        EDGES.map((edge) => (
          <div
            key={edge}
            className={classes(styles.captionEdge, styles[edge])}
            role="slider"
            tabIndex={isPicked ? 0 : -1}
            aria-label={TIMELINE_TEXTS.captionEdges[edge]}
            aria-valuenow={edge === 'start' ? from : to}
            aria-valuetext={tenthsText(edge === 'start' ? from : to)}
            title={TIMELINE_TEXTS.captionEdge}
            onPointerDown={(event) => onEdgePress(event, id, edge)}
            onKeyDown={(event) => onEdgeKey(event, id, edge)}
          />
        ))}
    </>
  );
});
