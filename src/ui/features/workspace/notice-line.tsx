import { useEffect } from 'react';
import { SAVE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { nameOf } from '#ui/editor/controls/workspace-actions.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import type { ProjectSaver } from '#ui/editor/project/project-saver.ts';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import styles from './notice-line.module.css';

const SHOWN_MS = 5000;

/** Shows the outcome of the last action in one line. A failed save is shown until it succeeds. */
export function NoticeLine({ saver }: { saver: ProjectSaver }) {
  const failure = useStore(saver, (state) => state.failure);
  const notice = useEditor((state) => state.notice);
  const canUndo = useEditor((state) => notice?.undoes !== undefined && notice.undoes === state.project);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => {
      if (editor.get().notice === notice) editor.hush();
    }, SHOWN_MS);
    return () => clearTimeout(timer);
  }, [notice]);
  return (
    <div className={styles.place} data-notices>
      {failure !== null && (
        <Toast
          tone="fail"
          text={SAVE_TEXTS.failed(reasonText(failure))}
          action={{ label: SAVE_TEXTS.retry, onClick: () => void saver.flush() }}
        />
      )}
      {failure === null && notice && (
        <Toast
          text={notice.text}
          tone={notice.tone}
          action={canUndo ? { label: nameOf('undo'), onClick: editor.undo } : notice.action}
        />
      )}
    </div>
  );
}
