import { Check, CircleAlert, X } from 'lucide-react';
import { useState } from 'react';
import { isOutdated } from '#shared/project/clip-digest.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { useFollowedClip, useStateNow } from '#ui/editor/films/clips-now.ts';
import { secondsLeft } from '#ui/editor/films/make-jobs.ts';
import { showOutput } from '#ui/editor/films/show-output.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { renderProgressText } from '#ui/features/jobs/job-lines.ts';
import { PROGRESS_LABELS } from '#ui/features/jobs/ko-jobs.ts';
import { useOpenClipPosts } from '#ui/features/posts/earlier-posts.ts';
import { warned } from '#ui/features/stage/ko-stage.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { ProgressBar, Spinner } from '#ui/kit/controls/progress.tsx';
import { FilmDialog } from '#ui/kit/films/film-dialog.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { Slot } from '#ui/places/placed.tsx';
import styles from './export-line.module.css';

/** Shows an export's progress and outcome. It is part of the top bar, so that the user can go on editing. */
export function ExportLine() {
  const { running, waiting, failure, finished, isMoving, preview } = useStore(makeJobs, (state) => state);
  const [plays, setPlays] = useState(false);
  const projectId = useEditor((state) => state.project.id);
  const clipId = useEditor((state) => state.clip?.id);
  const earlier = useOpenClipPosts();
  const stateNow = useStateNow();
  useFollowedClip(Boolean(running ?? finished));
  /** Retrying applies to the open clip. Other clips are named. */
  const isOpen = (of: { projectId: string; clipId: string }) =>
    of.projectId === projectId && of.clipId === clipId;
  const named = (of: { projectId: string; clipId: string; title: string }, text: string) =>
    isOpen(of) ? text : MAKE_TEXTS.ofClip(of.title, text);
  const film = plays || preview?.opens ? (preview ?? finished) : null;

  const line = () => {
    if (running) {
      const { kind, progress } = running;
      const told = progress && { ...progress, percent: runningPercent(progress.percent) };
      const text = renderProgressText(kind, told, secondsLeft(running, Date.now()));
      return (
        <>
          <Spinner />
          <span className="figures">{named(running, text)}</span>
          <span className={styles.progress}>
            <ProgressBar percent={progress?.percent ?? null} label={PROGRESS_LABELS[kind]} />
          </span>
          {running.stop && (
            <Button kind="quiet" onClick={running.stop}>
              {MAKE_TEXTS.cancel}
            </Button>
          )}
        </>
      );
    }
    if (waiting) {
      return (
        <>
          <Spinner />
          <span>{MAKE_TEXTS.waiting}</span>
          <Button kind="quiet" onClick={makeJobs.cancelWaiting}>
            {MAKE_TEXTS.cancel}
          </Button>
        </>
      );
    }
    if (failure) {
      const again = failure.kind === 'preview' ? makeJobs.renderFullPreview : makeJobs.exportOneClip;
      return (
        <>
          <CircleAlert size={16} className={styles.failed} />
          <span title={failure.detail}>
            <strong>
              {named(failure, failure.kind === 'preview' ? MAKE_TEXTS.previewFailed : MAKE_TEXTS.failed)}
            </strong>{' '}
            {failure.detail}
          </span>
          {isOpen(failure) && <Button onClick={() => void again()}>{MAKE_TEXTS.retry}</Button>}
          <IconButton icon={<X size={15} />} label={MAKE_TEXTS.close} onClick={makeJobs.dismiss} />
        </>
      );
    }
    if (preview && !preview.opens) {
      return (
        <>
          <Check size={16} className={styles.done} />
          <span>{named(preview, MAKE_TEXTS.previewDone)}</span>
          <Button kind="quiet" onClick={() => setPlays(true)}>
            {MAKE_TEXTS.play}
          </Button>
          <IconButton icon={<X size={15} />} label={MAKE_TEXTS.close} onClick={makeJobs.dismiss} />
        </>
      );
    }
    if (finished?.projectId !== projectId) return null;
    const { filePath, warnings, folder, note } = finished;
    const text = folder ? MAKE_TEXTS.doneIn(folder) : MAKE_TEXTS.done;
    const isOlder = isOutdated(finished, stateNow(finished));
    const isPostOlder = isOpen(finished) && earlier.length > 0;
    const age = isOlder ? MAKE_TEXTS.older : isPostOlder && MAKE_TEXTS.postOlder;
    const lacks = [note, warned(warnings), age].filter(Boolean).join(' ');
    return (
      <>
        {note ? (
          <CircleAlert size={16} className={styles.noted} />
        ) : (
          <Check size={16} className={styles.done} />
        )}
        <span className={styles.result}>
          <span title={filePath}>{isOpen(finished) ? text : MAKE_TEXTS.withClip(text, finished.title)}</span>
          {lacks && (
            <span className={styles.lacks} title={lacks}>
              {lacks}
            </span>
          )}
        </span>
        <Button kind="quiet" onClick={() => setPlays(true)}>
          {MAKE_TEXTS.play}
        </Button>
        <Button kind="quiet" onClick={() => showOutput(filePath)}>
          {MAKE_TEXTS.showFolder}
        </Button>
        <Slot name="film-done" props={{ filePath }} failure="none" />
        {folder && (
          <Button kind="quiet" busy={isMoving} onClick={makeJobs.moveLastOutput}>
            {MAKE_TEXTS.move}
          </Button>
        )}
        {isOpen(finished) && (
          <Button kind="quiet" onClick={() => void makeJobs.exportOneClip({ replace: filePath })}>
            {MAKE_TEXTS.again}
          </Button>
        )}
        <IconButton icon={<X size={15} />} label={MAKE_TEXTS.close} onClick={makeJobs.dismiss} />
      </>
    );
  };

  return (
    <div className={styles.line} role={failure ? 'alert' : 'status'}>
      {line()}
      {film && (
        <FilmDialog
          {...film}
          note={warned(film.warnings)}
          onClose={() => {
            setPlays(false);
            if (preview) makeJobs.dismiss();
          }}
        />
      )}
    </div>
  );
}
