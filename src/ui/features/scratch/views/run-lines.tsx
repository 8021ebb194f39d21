import type { RunRow } from '#shared/scratch/run.ts';
import { HomeLine } from '#ui/features/home/home-lines-view.tsx';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { go, usePlace } from '#ui/places/place.ts';
import { runs } from '../flow/run-state.ts';
import { RUN_LINES, SETTINGS } from '../ko-scratch.ts';
import { useScratchRuns } from '../use-scratch-runs.ts';
import styles from './run.module.css';

const WHEN = new Intl.DateTimeFormat('ko', {
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  hour12: false,
});

async function follow(flow: string): Promise<void> {
  go({ screen: 'scratch' });
  await (await import('../flow/run-flow.ts')).goOn(flow);
}

function RunLine({ row, off }: { row: RunRow; off: string | false }) {
  const { flow, done, all, at, running, stalled, broken } = row;
  const next = running ? RUN_LINES.running : done === all ? RUN_LINES.ready : RUN_LINES.resume;
  const why = broken ? RUN_LINES.broken : off;
  return (
    <button
      type="button"
      className={styles.runLine}
      disabled={Boolean(why)}
      title={why || undefined}
      onClick={() => void follow(flow)}
    >
      <b>{broken ? RUN_LINES.broken : next}</b>
      <small className="figures" data-warn={stalled}>
        {stalled ? RUN_LINES.stalled : WHEN.format(at)}
        {!broken && ` · ${RUN_LINES.count(done, all)}`}
      </small>
    </button>
  );
}

export function RunLines() {
  const rows = useScratchRuns(
    useStore(jobs, (state) => state.rows),
    globalThis.qxDesktop !== undefined,
  );
  const followed = useStore(runs, ({ progress }) => progress?.flow);
  const shown = useStore(runs, ({ progress, paused }) => (progress ?? paused?.view)?.flow);
  const isOnPage = usePlace().screen === 'scratch';
  const others = rows.filter(({ flow }) => !(isOnPage && flow === shown));
  if (others.length === 0) return null;
  return (
    <HomeLine text={RUN_LINES.title}>
      <div className={styles.runLines}>
        {others.map((row) => (
          <RunLine
            key={row.flow}
            row={row}
            off={followed !== undefined && followed !== row.flow && SETTINGS.running}
          />
        ))}
      </div>
    </HomeLine>
  );
}
