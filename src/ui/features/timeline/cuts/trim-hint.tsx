import { memo } from 'react';
import { fixedText } from '#shared/numbers.ts';
import { durationText } from '#shared/time-text.ts';
import { classes } from '#ui/kit/controls/classes.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { TRIM_TEXTS } from '../ko-timeline.ts';
import styles from '../timeline.module.css';
import { gesture } from '../timeline-store.ts';

export const TrimHint = memo(function TrimHint() {
  const trim = useStore(gesture, (state) => state.trim);
  if (!trim) return null;
  const { x, length, change, snapped, stop, word, edge } = trim;
  const sign = change > 0 ? '+' : change < 0 ? '−' : '';
  const why = stop ? TRIM_TEXTS.stop[stop] : snapped && TRIM_TEXTS.snapped[snapped];
  return (
    <div
      className={classes(styles.hint, styles[edge], snapped && styles.snapped, stop && styles.stopped)}
      style={{ transform: `translateX(${x}px)` }}
      role="status"
    >
      <div>
        <strong className="figures">{durationText(length)}</strong>
        {sign && <span className="figures">{`${sign}${fixedText(Math.abs(change), 1)}`}</span>}
        {word && <span>{word}</span>}
        {why && <em>{why}</em>}
      </div>
    </div>
  );
});

export const DropLine = memo(function DropLine() {
  const x = useStore(gesture, (state) => state.dropX);
  return x === null ? null : <div className={styles.drop} style={{ transform: `translateX(${x}px)` }} />;
});
