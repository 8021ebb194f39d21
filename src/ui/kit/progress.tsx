import { classes } from './classes.ts';
import styles from './progress.module.css';

export function Spinner() {
  return <span className={styles.spinner} aria-hidden="true" />;
}

/** In the middle of a screen that is on its way. One that comes at once is drawn without it. */
export function LateSpinner() {
  return (
    <div className={styles.late}>
      <Spinner />
    </div>
  );
}

/** `percent` null means that nobody knows yet how far it is. */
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
