import { Check, ListVideo } from 'lucide-react';
import { memo } from 'react';
import { sourceToAxis, type TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import { shownChapters } from '#editing/script/caption-lines.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { headAt } from '../cuts/cut-gestures.ts';
import { MARK_TEXTS } from './ko-marks.ts';
import styles from './marks.module.css';

interface ChapterMarksProps {
  axis: TimelineAxis;
  pxPerSecond: number;
}

/** The starts of a long clip's chapters. Chapters that were already reviewed have a tick. */
export const ChapterMarks = memo(function ChapterMarks({ axis, pxPerSecond }: ChapterMarksProps) {
  const clip = useEditor(({ clip }) => (clip?.plan?.chapters ? clip : null));
  if (!clip) return null;
  return shownChapters(clip).map(({ title, start, cutId, key }) => {
    const at = sourceToAxis(axis, start, cutId);
    const isDone = clip.reviewSkip?.includes(key) ?? false;
    const name = MARK_TEXTS.chapter(title, isDone);
    return (
      <button
        key={key}
        type="button"
        className={styles.chapter}
        style={{ left: at * pxPerSecond }}
        title={name}
        aria-label={name}
        data-flag
        onPointerDown={(event) => event.stopPropagation()}
        onClick={() => playhead.seek(headAt(axis, at))}
      >
        {isDone ? <Check size={12} /> : <ListVideo size={12} />}
        <span>{title}</span>
      </button>
    );
  });
});
