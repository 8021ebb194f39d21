import { Bookmark, X } from 'lucide-react';
import { type KeyboardEvent, memo } from 'react';
import { markerLanes, type TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import { tenthsText } from '#shared/time-text.ts';
import { pickedByFocus } from '#ui/editor/controls/picked-by-focus.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor, usePickedId } from '#ui/editor/project/editor-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { openAddCut } from '../add-cut/add-cut-store.ts';
import { headAt } from '../cuts/cut-gestures.ts';
import { stackOutsideMarks } from '../scale/timeline-layout.ts';
import { bookmarks, removeBookmark } from './bookmarks.ts';
import { MARK_TEXTS } from './ko-marks.ts';
import styles from './marks.module.css';

const STACK_STEP_PX = 9;

/**
 * Bookmarks on the ruler. If the clip doesn't contain a bookmark's moment, it is shown as an outline at the place of
 * the omission.
 */
export const BookmarkFlags = memo(function BookmarkFlags({
  axis,
  pxPerSecond,
}: {
  axis: TimelineAxis;
  pxPerSecond: number;
}) {
  const times = useStore(bookmarks, (state) => state.times);
  const lanes = markerLanes(
    times.map((at) => ({ id: String(at), at })),
    axis,
  );
  const places = stackOutsideMarks(lanes);
  const pickedId = usePickedId('bookmark');
  return lanes.map(({ id, lane }, index) => {
    const at = times[index]!;
    const { offset, hidden, more } = places.get(id)!;
    if (hidden) return null;
    const isShown = axis.spans.some(({ sourceStart, sourceEnd }) => sourceStart <= at && at <= sourceEnd);
    const name = MARK_TEXTS.flag(tenthsText(at));
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Delete' && event.key !== 'Backspace') return;
      event.preventDefault();
      removeBookmark(at);
    };
    return (
      <span
        key={id}
        className={styles.flag}
        style={{ left: lane * pxPerSecond - offset * STACK_STEP_PX }}
        data-flag
        data-outside={!isShown || undefined}
        onPointerDown={(event) => event.stopPropagation()}
      >
        <button
          type="button"
          aria-label={name}
          title={`${name}\n${isShown ? MARK_TEXTS.inside : MARK_TEXTS.outside}`}
          aria-pressed={id === pickedId}
          {...pickedByFocus({ kind: 'bookmark', id })}
          onClick={() => {
            editor.pick({ kind: 'bookmark', id });
            if (isShown) playhead.seek(headAt(axis, lane));
            else openAddCut(at);
          }}
          onKeyDown={onKeyDown}
        >
          <Bookmark size={14} />
          {more > 0 && `+${more}`}
        </button>
        <button
          type="button"
          tabIndex={-1}
          aria-label={MARK_TEXTS.remove}
          title={MARK_TEXTS.remove}
          onClick={() => removeBookmark(at)}
        >
          <X size={12} />
        </button>
      </span>
    );
  });
});
