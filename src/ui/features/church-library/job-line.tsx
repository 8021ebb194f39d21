import { FolderOpen, X } from 'lucide-react';
import { answered, church } from '#ui/features/church-thumbs/core-calls.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { JOB, STAGES } from './ko-library.ts';
import styles from './library.module.css';
import { libraryJob } from './library-job.ts';

export function JobLine() {
  const { title, stage, percent, outcome } = useStore(libraryJob, (state) => state);
  if (title === null && !outcome) return null;
  const filePath = outcome?.path;
  return (
    <div className={styles.job}>
      {title !== null && (
        <div>
          <strong>{title}</strong>
          <span role="status">{STAGES[stage]}</span>
          <span className={styles.bar}>
            <ProgressBar percent={percent} label={STAGES[stage]} />
          </span>
          <span className={styles.percent}>{percent !== null && `${percent}%`}</span>
          <Button onClick={() => answered(church().libraryCancel())}>{JOB.stop}</Button>
        </div>
      )}
      {outcome && (
        <div>
          <OutcomeLine outcome={outcome} />
          {filePath && (
            <Button
              icon={<FolderOpen size={15} />}
              onClick={() => pressed(church().libraryReveal({ filePath }), 'file')}
            >
              {JOB.reveal}
            </Button>
          )}
          <IconButton
            label={JOB.close}
            icon={<X size={15} />}
            onClick={() => libraryJob.set({ outcome: null })}
          />
        </div>
      )}
    </div>
  );
}
