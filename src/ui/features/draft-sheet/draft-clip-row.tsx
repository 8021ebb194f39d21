/*
 * Shows one clip of the draft sheet, first as a choice and then as a result. Before the run, the
 * parent passes onChoose, and the row offers a checkbox, the planned time, warnings and the clip's
 * existing posts. Once the run reports on the clip, its result line comes from the shared sheetRun
 * store, with a retry button where a retry is allowed.
 */
import { scheduleText } from '#channel/publish/rules/calendar-days.ts';
import type { SeenMark } from '#exports/library/requests.ts';
import { clockText } from '#shared/time-text.ts';
import { ToneLine } from '#ui/features/posts/post-parts.tsx';
import { refreshPosts } from '#ui/features/posts/post-store.ts';
import { ScheduledPosts } from '#ui/features/posts/scheduled-posts.tsx';
import { warned } from '#ui/features/stage/ko-stage.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { type DraftClip, type DraftScheduleRow, mayRetry, UNRANKED } from './draft-publish.ts';
import { SHEET } from './ko-sheet.ts';
import styles from './sheet.module.css';
import { retryClip, rowLine } from './sheet-actions.ts';
import { sheetRun } from './sheet-store.ts';

export interface ShownClip extends DraftClip {
  outdated?: string;
  durationSeconds: number;
  still: { src: string; at: number };
}

interface DraftClipRowProps {
  clip: ShownClip;
  isChosen: boolean;
  /** Missing once the run has started. */
  onChoose?: (isChosen: boolean) => void;
  /**
   * The planned time. It is hidden as soon as the clip has a result.
   */
  at?: string;
  /** What the user should know before choosing the clip. */
  warning: string | null;
  /** The posts of all its films. */
  marks: readonly SeenMark[];
  /** Why the clip isn't sent again: it may have been posted some other way while the sheet was closed. */
  sentSince: string | null;
  /**
   * Like the warning and the outdated text, shown only while the clip can still be chosen.
   */
  problem: string | null;
}

/**
 * A scheduled post with warnings gets the plain tone, not the done one. So do the reasons
 * "uncertain" and "stopped", since neither says that the post was refused; a reason such as "late"
 * gets the fail tone.
 */
function toneOf(row: DraftScheduleRow) {
  if (row.state === 'scheduled') return warned(row.warnings) ? 'plain' : 'done';
  return row.reason === 'uncertain' || row.reason === 'stopped' ? 'plain' : 'fail';
}

export function DraftClipRow(props: DraftClipRowProps) {
  const { clip, isChosen, onChoose, at, warning, marks, sentSince, problem } = props;
  const { clipId, title, outdated, rank, durationSeconds, still } = clip;
  // Results are keyed by clip id, while working lists the ids still being handled. A clip in
  // working without a result shows the spinner.
  const { rows, working } = useStore(sheetRun, (run) => run);
  const row = rows[clipId];
  // Parts that don't apply are false and get filtered out. A rank of 3 is shown, but 100 or more
  // only sorts the clips and stays hidden.
  const facts = [
    rank < UNRANKED && SHEET.rank(rank),
    clockText(durationSeconds),
    !row && at && SHEET.planned(scheduleText(at)),
  ];
  return (
    <li className={styles.clip} data-draft-clip={clipId} data-draft-state={row?.state ?? 'ready'}>
      <label>
        <input
          type="checkbox"
          checked={isChosen}
          disabled={!onChoose}
          onChange={(event) => onChoose?.(event.target.checked)}
        />
        <span className={styles.frame} aria-hidden>
          <VideoStill {...still} />
        </span>
        <span className={styles.words}>
          <strong>{title.trim() || SHEET.untitled}</strong>
          <span>{facts.filter(Boolean).join(' · ')}</span>
          {row && <ToneLine tone={toneOf(row)}>{rowLine(row)}</ToneLine>}
          {onChoose && warning && <em>{warning}</em>}
          {onChoose && outdated && <em>{outdated}</em>}
          {onChoose && problem && <em data-draft-prep-clip>{problem}</em>}
        </span>
      </label>
      {onChoose && <ScheduledPosts marks={marks} onCanceled={refreshPosts} />}
      {!row && working.includes(clipId) && <Spinner />}
      {row && mayRetry(row) && (
        <Button
          data-draft-retry={clipId}
          busy={working.length === 1 && working[0] === clipId}
          off={working.length > 0 ? SHEET.running : sentSince}
          onClick={(event) => retryClip(event.nativeEvent, clipId)}
        >
          {SHEET.retry}
        </Button>
      )}
    </li>
  );
}
