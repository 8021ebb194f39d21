import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { nudgeLine } from '#church/worship/sheet/lyric-lines.ts';
import type { LyricLine } from '#shared/project/project-types.ts';
import { tenthsText } from '#shared/time-text.ts';
import { momentAt, usePlayhead } from '#ui/editor/playing/playhead.ts';
import { useClip } from '#ui/editor/project/editor-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { seekSource, setLines, timeFrom } from './hand-timing.ts';
import { SHEET } from './ko-worship.ts';
import styles from './sheet.module.css';

const NUDGE_SECONDS = 0.1;

function LineTools({ lines, index }: { lines: readonly LyricLine[]; index: number }) {
  const { unsure, heard, ...sure } = lines[index]!;
  const nudge = (seconds: number) => setLines(nudgeLine(lines, index, seconds));
  return (
    <div className={styles.lineTools}>
      {sure.time && (
        <>
          <IconButton
            label={SHEET.earlier}
            icon={<ChevronLeft size={15} />}
            onClick={() => nudge(-NUDGE_SECONDS)}
          />
          <IconButton
            label={SHEET.later}
            icon={<ChevronRight size={15} />}
            onClick={() => nudge(NUDGE_SECONDS)}
          />
        </>
      )}
      <Button kind="quiet" onClick={() => timeFrom(index)}>
        {SHEET.fromHere}
      </Button>
      {unsure && <Button onClick={() => setLines(lines.with(index, sure))}>{SHEET.confirm}</Button>}
    </div>
  );
}

interface LyricRowsProps {
  lines: readonly LyricLine[];
  /** Timed lines that no caption shows. */
  unshown: readonly LyricLine[];
  /** Index of the line that the next press starts, while lines are timed by hand. */
  next: number | null;
  isLocked: boolean;
}

export function LyricRows({ lines, unshown, next, isLocked }: LyricRowsProps) {
  const clip = useClip();
  const list = useRef<HTMLOListElement>(null);
  const [pickedId, pick] = useState<string | null>(null);
  const sung = usePlayhead(({ seconds }) => {
    // A small addition, because the player may report a line's start slightly too early due to rounding.
    const at = momentAt(clip, seconds).sourceSeconds + 0.001;
    return lines.findIndex(({ time }) => time && time.start <= at && at < time.end);
  });
  const followed = next ?? sung;
  useEffect(() => {
    list.current?.children[followed]?.scrollIntoView({ block: 'nearest' });
  }, [followed]);
  return (
    <ol ref={list} className={styles.lines} aria-label={SHEET.name}>
      {lines.map((line, index) => {
        const { id, text, time, unsure, heard } = line;
        const isPicked = id === pickedId && next === null && !isLocked;
        return (
          <li key={id} data-next={index === next || undefined} data-picked={isPicked || undefined}>
            <button
              type="button"
              className={styles.line}
              aria-current={index === sung || undefined}
              onClick={() => {
                pick(id);
                if (time) seekSource(time.start);
              }}
            >
              <span className="figures">{time ? tenthsText(time.start) : SHEET.untimed}</span>
              <span className={styles.words}>
                {text}
                {heard && <small>{SHEET.heard(heard)}</small>}
              </span>
              {unshown.includes(line) ? (
                <Chip>{SHEET.unshown}</Chip>
              ) : (
                unsure && <Chip tone="warn">{SHEET.unsure}</Chip>
              )}
            </button>
            {isPicked && <LineTools lines={lines} index={index} />}
          </li>
        );
      })}
    </ol>
  );
}
