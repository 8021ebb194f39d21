/*
 * Shows a line and the time under the pointer while it hovers over the timeline. The effect
 * listens on the scroller and writes position and text directly to the elements, so moving the
 * pointer renders nothing. A new zoom or end attaches fresh listeners, because the handlers keep
 * the values they were created with.
 */
import { type RefObject, useEffect, useRef } from 'react';
import { tenthsText } from '#shared/time-text.ts';
import styles from '../timeline.module.css';
import { gesture } from '../timeline-store.ts';
import { TRACK_PAD_PX } from './use-scale.ts';

interface HoverLineProps {
  scroller: RefObject<HTMLDivElement | null>;
  pxPerSecond: number;
  /** The end of the area that reacts to the pointer. */
  end: number;
}

export function HoverLine({ scroller, pxPerSecond, end }: HoverLineProps) {
  const line = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const view = scroller.current!;
    const hide = () => {
      line.current!.hidden = true;
    };
    const follow = (event: PointerEvent) => {
      if (event.buttons !== 0 || gesture.get().trim) return hide();
      // Counted from the start of the track, not of the view. A pointer 316 px from the view's
      // edge, scrolled by 200, gives 316 + 200 - 16 = 500 px, which is 10 seconds at 50 px per
      // second.
      const x = event.clientX - view.getBoundingClientRect().left + view.scrollLeft - TRACK_PAD_PX;
      const seconds = x / pxPerSecond;
      const isOnFlag = (event.target as Element).closest('[data-flag]') !== null;
      if (isOnFlag || seconds < 0 || seconds > end) return hide();
      const element = line.current!;
      element.hidden = false;
      element.style.transform = `translateX(${x}px)`;
      element.firstChild!.textContent = tenthsText(seconds);
    };
    // After a zoom, the line would be at the wrong time.
    hide();
    view.addEventListener('pointermove', follow);
    view.addEventListener('pointerleave', hide);
    return () => {
      view.removeEventListener('pointermove', follow);
      view.removeEventListener('pointerleave', hide);
    };
  }, [scroller, pxPerSecond, end]);
  return (
    <div ref={line} className={styles.hover} hidden aria-hidden="true">
      <span className="figures">0:00</span>
    </div>
  );
}
