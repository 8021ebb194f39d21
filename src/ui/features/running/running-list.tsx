import type { RunRow } from '#shared/scratch/run.ts';
import { batchStore } from '#ui/features/batch/batch-store.ts';
import { useBatchLine } from '#ui/features/batch/use-batch-line.ts';
import { RUN } from '#ui/features/church-drama/ko-drama.ts';
import { runsStore } from '#ui/features/church-drama/runs-store.ts';
import { jobLabel, jobPlace } from '#ui/features/jobs/job-lines.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { JOB_TEXTS } from '#ui/features/jobs/ko-jobs.ts';
import { runs } from '#ui/features/scratch/flow/run-state.ts';
import { RUN_LINES, SETTINGS } from '#ui/features/scratch/ko-scratch.ts';
import { useScratchRuns } from '#ui/features/scratch/use-scratch-runs.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { go, usePlace } from '#ui/places/place.ts';
import styles from './running.module.css';

const WHEN = new Intl.DateTimeFormat('ko', {
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  hour12: false,
});

interface RowProps {
  label: string;
  film?: string;
  figure: string | null;
  warns?: boolean;
  /** Why a press can't do anything now. */
  off?: string | false;
  onPress?: () => void;
}

function Row({ label, film, figure, warns, off, onPress }: RowProps) {
  return (
    <button
      type="button"
      data-warn={warns || undefined}
      disabled={Boolean(off) || !onPress}
      title={off || undefined}
      onClick={onPress}
    >
      <strong>{film ? `${label} · ${film}` : label}</strong>
      {figure && <span className="figures">{figure}</span>}
    </button>
  );
}

async function goOn(flow: string): Promise<void> {
  go({ screen: 'scratch' });
  await (await import('#ui/features/scratch/flow/run-flow.ts')).goOn(flow);
}

/** A video without footage that is being made, or was interrupted. */
function FlowRow({ row }: { row: RunRow }) {
  const followed = useStore(runs, ({ progress }) => progress?.flow);
  const { flow, done, all, at, running, stalled, broken } = row;
  if (broken) return <Row label={RUN_LINES.broken} figure={null} />;
  const count = `${done}/${all}`;
  const next = done === all ? RUN_LINES.ready : RUN_LINES.resume;
  return (
    <Row
      label={running ? JOB_TEXTS.scratch.running : next}
      figure={running ? count : `${stalled ? RUN_LINES.stalled : WHEN.format(at)} · ${count}`}
      warns={stalled}
      off={followed !== undefined && followed !== flow && SETTINGS.running}
      onPress={() => void goOn(flow)}
    />
  );
}

/** What runs, wherever it was started, and what was interrupted: one row each, which leads there. */
export function RunningList() {
  const rows = useStore(jobs, (state) => state.rows);
  const now = useNow(
    1000,
    rows.some(({ endedAt }) => endedAt === null),
  );
  const batch = useBatchLine();
  const shownFlow = useStore(runs, ({ progress, paused }) => (progress ?? paused?.view)?.flow);
  const isOnPage = usePlace().screen === 'scratch';
  const dramas =
    useStore(runsStore, (state) => state.runs)?.filter(({ status }) => status === 'running') ?? [];
  const flows = useScratchRuns(rows, globalThis.qxDesktop !== undefined).filter(
    ({ flow }) => !(isOnPage && flow === shownFlow),
  );
  const others = rows.filter(
    ({ id, endedAt, kind }) => endedAt === null && kind !== 'scratch' && id !== batch?.jobId,
  );
  if (!batch && flows.length + others.length + dramas.length === 0) return null;
  return (
    <div className={styles.list}>
      {batch && (
        <Row
          label={batch.text}
          film={rows.find(({ id }) => id === batch.jobId)?.title}
          figure={batch.percent}
          warns={batch.state === 'noted'}
          onPress={() => batchStore.set({ isShown: true })}
        />
      )}
      {others.map((row) => {
        const { label, detail } = jobLabel(row, now);
        const place = jobPlace(row);
        return (
          <Row
            key={row.id}
            label={label}
            film={row.title}
            figure={detail}
            onPress={place && (() => go(place))}
          />
        );
      })}
      {dramas.map(({ runId, items }) => (
        <Row
          key={runId}
          label={RUN.listed}
          figure={`${items.filter(({ status }) => status === 'done').length}/${items.length}`}
          onPress={() => go({ screen: 'church-drama' })}
        />
      ))}
      {flows.map((row) => (
        <FlowRow key={row.flow} row={row} />
      ))}
    </div>
  );
}
