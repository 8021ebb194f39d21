/*
 * Keeps a line at the playhead's place on the axis and turns the view like a page when the line
 * leaves it. `playheadOn` converts the playhead's seconds to the axis, and `PlayheadLine` applies
 * the zoom, once when axis or zoom change and then with every notice from the playhead store.
 */
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { sourceToAxis, type TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import { momentAt, playhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import styles from '../timeline.module.css';
import { gesture } from '../timeline-store.ts';
import { TRACK_PAD_PX } from './use-scale.ts';

/** Shares of the view: how far the line moves before the view scrolls, and where the line is afterwards. */
const TURN_SHARE = 0.96;
const AFTER_TURN_SHARE = 0.08;

export function playheadOn(axis: TimelineAxis): number {
  const { clip } = editor.get();
  const { seconds } = playhead.get();
  if (!clip || axis.kind === 'output') return seconds;
  const { sourceSeconds, segmentId } = momentAt(clip, seconds);
  return sourceToAxis(axis, sourceSeconds, segmentId);
}

interface PlayheadLineProps {
  axis: TimelineAxis;
  pxPerSecond: number;
  scroller: RefObject<HTMLDivElement | null>;
}

/** Moves the playhead line without rendering, and scrolls the view with it. */
export function PlayheadLine({ axis, pxPerSecond, scroller }: PlayheadLineProps) {
  const line = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // A counter that differs from this one means that the playhead jumped, which scrolls the view
    // even while nothing is playing.
    let { jumps } = playhead.get();
    const place = () => {
      const x = playheadOn(axis) * pxPerSecond;
      line.current!.style.transform = `translateX(${x}px)`;
      return x + TRACK_PAD_PX;
    };
    const follow = () => {
      const x = place();
      const head = playhead.get();
      const jumped = head.jumps !== jumps;
      jumps = head.jumps;
      const view = scroller.current!;
      // `jumps` is already updated here, so a jump during a drag or a trim isn't made up for
      // afterwards.
      if (head.dragging || gesture.get().trim || (!jumped && !head.playing)) return;
      const at = x - view.scrollLeft;
      // In a view 1000 px wide, a line beyond 960 px, or left of the view, is brought to 80 px.
      if (at < 0 || at > view.clientWidth * TURN_SHARE)
        view.scrollLeft = x - view.clientWidth * AFTER_TURN_SHARE;
    };
    // Only places the line, so a new zoom alone doesn't scroll the view.
    place();
    return playhead.subscribe(follow);
  }, [axis, pxPerSecond, scroller]);
  return <div ref={line} className={styles.playhead} />;
}
