import { overallJobBar } from '#ui/features/jobs/job-lines.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import styles from './home.module.css';

export function JobBar() {
  const rows = useStore(jobs, (state) => state.rows);
  const now = useNow(
    1000,
    rows.some(({ endedAt }) => endedAt === null),
  );
  const bar = overallJobBar(rows, () => true, now);
  return (
    bar && (
      <div className={styles.line} style={{ justifyItems: 'stretch' }}>
        <span className="figures">{bar.label}</span>
        <ProgressBar percent={bar.percent} label={bar.label} />
      </div>
    )
  );
}
