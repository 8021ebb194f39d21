import { Check, CircleAlert, Folder, Play, RotateCcw } from 'lucide-react';
import { useState } from 'react';
import { useStatesOf } from '#ui/editor/films/clips-now.ts';
import { showOutput } from '#ui/editor/films/show-output.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { ProgressBar, Spinner } from '#ui/kit/controls/progress.tsx';
import { FilmDialog } from '#ui/kit/films/film-dialog.tsx';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { Slot } from '#ui/places/placed.tsx';
import styles from './batch.module.css';
import { batchRunner } from './batch-actions.ts';
import { type BakingRow, bakingRows } from './batch-rows.ts';
import { batchLine } from './batch-state.ts';
import { batchStore } from './batch-store.ts';
import { BATCH } from './ko-batch.ts';
import { useBatchLine } from './use-batch-line.ts';

const ROW_TEXTS = {
  wait: BATCH.rowWait,
  looking: BATCH.rowLooking,
  baking: BATCH.rowBaking,
  done: BATCH.rowDone,
  stopped: BATCH.stopped,
};

const isUnmade = ({ state }: BakingRow) => state === 'failed' || state === 'stopped';

export function BatchDialog() {
  const view = useStore(batchStore, (state) => state);
  const [played, setPlayed] = useState<{ title: string; url: string } | null>(null);
  const { batch, progress, note, isMoving, isShown } = view;
  const made = batch?.phase === 'done' ? batch.done : [];
  const stateNow = useStatesOf(made.map(({ clipId }) => ({ projectId: batch!.projectId, clipId })));
  if (!batch || !isShown) return null;
  if (played) return <FilmDialog {...played} onClose={() => setPlayed(null)} />;
  const rows = bakingRows(view, stateNow);
  const unmade = rows.filter(isUnmade).map(({ clipId }) => clipId);
  const [first] = batch.done;
  const close =
    batch.phase === 'done' && unmade.length === 0 && !isMoving ? batchRunner.forget : batchRunner.putAway;
  const actions =
    batch.phase === 'done' ? (
      <>
        {unmade.length > 1 && (
          <Button busy={isMoving} onClick={() => batchRunner.retry(unmade)}>
            {BATCH.retryAll(unmade.length)}
          </Button>
        )}
        {first && <Button onClick={() => showOutput(first.outputPath)}>{BATCH.showFolder}</Button>}
        {first && (
          <Slot
            name="batch-done"
            props={{
              projectId: batch.projectId,
              clipIds: batch.done.map(({ clipId }) => clipId),
              onLeave: close,
            }}
          />
        )}
        <Button key="finish" kind="main" data-start busy={isMoving} onClick={batchRunner.forget}>
          {BATCH.finish}
        </Button>
      </>
    ) : (
      <>
        <span className={styles.hint}>{BATCH.goOn}</span>
        <Button busy={batch.phase === 'stopping'} onClick={batchRunner.stop}>
          {BATCH.stop}
        </Button>
        <Button key="close" data-start onClick={close}>
          {BATCH.close}
        </Button>
      </>
    );
  return (
    <Dialog title={BATCH.title} wide onClose={close} actions={actions}>
      <p role="status" className="figures">
        {batchLine(batch, progress)}
      </p>
      <ul className={styles.rows}>
        {rows.map((row) => (
          <ClipRow key={row.clipId} row={row} onPlay={(url) => setPlayed({ title: row.title, url })} />
        ))}
      </ul>
      {batch.phase === 'done' && batch.folder && (
        <div className={styles.folder}>
          <Folder size={15} />
          <span title={batch.folder}>
            {BATCH.inFolder(batch.folder.split(/[\\/]/).findLast(Boolean) ?? batch.folder)}
          </span>
          <Button kind="quiet" busy={isMoving} onClick={batchRunner.changeExportFolder}>
            {BATCH.changeFolder}
          </Button>
        </div>
      )}
      <OutcomeLine outcome={note} />
    </Dialog>
  );
}

function ClipRow({ row, onPlay }: { row: BakingRow; onPlay: (url: string) => void }) {
  const { clipId, title, still } = row;
  const caution = row.state === 'done' && row.note;
  const text = row.state === 'failed' ? row.note : caution || ROW_TEXTS[row.state];
  return (
    <li className={styles.row} data-state={caution ? 'caution' : row.state}>
      <div className={styles.still}>
        <VideoStill src={still.src} at={still.at} />
      </div>
      <div className={styles.about}>
        <strong title={title}>{title}</strong>
        <div className={styles.state}>
          {row.state === 'done' && !caution && <Check size={14} />}
          {(row.state === 'failed' || caution) && <CircleAlert size={14} />}
          <span title={text}>{text}</span>
          {row.state === 'baking' && row.percent !== null && (
            <span className="figures">{runningPercent(row.percent)}%</span>
          )}
        </div>
        {row.state === 'baking' && <ProgressBar percent={row.percent} label={title} />}
      </div>
      {row.state === 'done' && <Slot name="film-done" props={{ filePath: row.film.outputPath }} />}
      {row.state === 'done' && (
        <IconButton
          icon={<Play size={16} />}
          label={BATCH.play(title)}
          onClick={() => onPlay(row.film.outputUrl)}
        />
      )}
      {isUnmade(row) && (
        <Button
          icon={<RotateCcw size={14} />}
          aria-label={BATCH.retryOne(title)}
          onClick={() => batchRunner.retry([clipId])}
        >
          {BATCH.retry}
        </Button>
      )}
    </li>
  );
}

export function BatchButton() {
  const line = useBatchLine();
  if (!line) return null;
  const icon = { running: <Spinner />, noted: <CircleAlert size={15} />, done: <Check size={15} /> };
  const text = [line.text, line.percent].filter(Boolean).join(' · ');
  return (
    <Button
      className={styles.button}
      data-state={line.state}
      icon={icon[line.state]}
      title={`${text} · ${BATCH.show}`}
      onClick={() => batchStore.set({ isShown: true })}
    >
      <span className="figures">{text}</span>
    </Button>
  );
}
