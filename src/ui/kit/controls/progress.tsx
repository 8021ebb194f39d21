import { classes } from './classes.ts';
import styles from './progress.module.css';

export function Spinner() {
  return <span className={styles.spinner} aria-hidden="true" />;
}

/** A spinner for a loading screen. It appears late, so that fast screens never show it. */
export function LateSpinner() {
  return (
    <div className={styles.late}>
      <Spinner />
    </div>
  );
}

/** `percent` is null while the progress is unknown. */
export function ProgressBar({ percent, label }: { percent: number | null; label: string }) {
  return (
    <span
      className={styles.bar}
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent ?? undefined}
    >
      {percent === null ? (
        <span className={classes(styles.filled, styles.unknown)} style={{ display: 'block' }} />
      ) : (
        <span className={styles.filled} style={{ display: 'block', transform: `scaleX(${percent / 100})` }} />
      )}
    </span>
  );
}
