/*
 * Draws the progress of a running job and the notice that a work leaves behind. Both views get
 * their data as props and report a stop or a close through callbacks, so the work itself stays
 * with the caller.
 */
import { CircleAlert, Info, X } from 'lucide-react';
import { waitText } from '#ui/features/jobs/job-lines.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { KIT } from '#ui/kit/controls/ko-kit.ts';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { useNow } from '#ui/kit/state/use-now.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { type Job, type Notice, nameOf } from '../flow/state.ts';
import { JOB } from '../ko-photo.ts';
import styles from './start.module.css';

/**
 * The project stage keeps its own title even while stopping, in step with the stop button, which
 * is off in that stage.
 */
export const jobTitle = ({ stage, isStopping }: Job) =>
  isStopping && stage !== 'project' ? JOB.stopping : JOB[stage];

export function JobProgress({ job, onStop }: { job: Job; onStop: () => void }) {
  const { stage, done, total, endsAt, isStopping } = job;
  const now = useNow(1000, endsAt !== null);
  // 3 of 12 passes 25 on. Until something is done the percentage isn't shown: the bar gets null
  // and, outside the look stage, the text says that the job is being prepared.
  const percent = runningPercent((100 * done) / total);
  const amount = stage === 'look' ? JOB.looked(done, total) : done > 0 ? `${percent}%` : JOB.waiting;
  // The times are in milliseconds and waitText gets seconds. Without an estimate, or once
  // everything is done, this is false and the join below skips it.
  const left = endsAt !== null && done < total && JOB.left(waitText((endsAt - now) / 1000));
  return (
    <div className={styles.job}>
      <ProgressBar percent={done > 0 ? percent : null} label={JOB[stage]} />
      <span className="figures">{[amount, left].filter(Boolean).join(' · ')}</span>
      <Button busy={isStopping} off={stage === 'project' && JOB.project} onClick={onStop}>
        {JOB.stop}
      </Button>
    </div>
  );
}

export function NoticeBox({ notice, onClose }: { notice: Notice; onClose: () => void }) {
  const { text, failed, files = [] } = notice;
  // Files with the same reason share one paragraph, with their names joined by commas. The Set
  // below yields each reason once, in the order of its first file.
  const namesFor = (why: string) =>
    files.flatMap((each) => (each.text === why ? nameOf(each.file) : [])).join(', ');
  return (
    <div className={styles.notice} role={failed ? 'alert' : 'status'}>
      {failed ? <CircleAlert size={16} /> : <Info size={16} />}
      <div>
        <strong>{text}</strong>
        {[...new Set(files.map((each) => each.text))].map((why) => (
          <p key={why}>
            <span>{namesFor(why)}</span> {why}
          </p>
        ))}
      </div>
      <IconButton label={KIT.close} icon={<X size={15} />} onClick={onClose} />
    </div>
  );
}
