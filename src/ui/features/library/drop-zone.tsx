/*
 * Receives files dragged into the editor and shows what a drop would do or is doing. While files
 * are held, a hint follows the pointer. After the drop, the files and their position go to
 * `dropFilesOnEditor`, which counts running drops in the `library` store. That count brings up the
 * progress note, so the two sides share nothing but the store.
 */
import { FileDown } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Point } from '#shared/render/caption-types.ts';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { DROP_TEXTS } from './ko-library.ts';
import styles from './library.module.css';
import { library } from './library-store.ts';

/** The drop position in shares of the frame; null outside the picture, and where a zoomed one is covered by a panel. */
function pointOnStage({ target, clientX, clientY }: DragEvent): Point | null {
  const frame = target instanceof Element ? target.closest('[data-stage-frame]') : null;
  if (!frame) return null;
  // Measured for each event, so zooming or moving the stage needs no bookkeeping. With a left edge
  // at 100 and a width of 400, a pointer at 300 gives x 0.5.
  const { left, top, width, height } = frame.getBoundingClientRect();
  return { x: (clientX - left) / width, y: (clientY - top) / height };
}

export function DropZone() {
  const isHeld = useFileDrop(async (files, event) => {
    // Read before the import is awaited, because the layout may change while the module loads.
    const point = pointOnStage(event);
    await (await import('./file-drop.ts')).dropFilesOnEditor(files, point);
  });
  // A count rather than a flag: when two drops overlap, the note stays until both have ended.
  const isAdding = useStore(library, ({ adding }) => adding > 0);
  // A new drag hides the progress note, since the hint is what matters at that moment.
  if (isHeld) return <DropHint />;
  return isAdding && <DropProgress />;
}

function DropHint() {
  const [onStage, setOnStage] = useState(false);
  useEffect(() => {
    // The listener is on the document because the pointer can be anywhere in the window. Until its
    // first event the hint assumes a place outside the picture.
    const follow = (event: DragEvent) => setOnStage(pointOnStage(event) !== null);
    document.addEventListener('dragover', follow);
    return () => document.removeEventListener('dragover', follow);
  }, []);
  return (
    <div className={styles.dropArea}>
      <div className={styles.dropNote} role="status">
        <strong>
          <FileDown size={16} />
          {onStage ? DROP_TEXTS.onStage : DROP_TEXTS.elsewhere}
        </strong>
        {!onStage && <span>{DROP_TEXTS.hint}</span>}
      </div>
    </div>
  );
}

/** Only videos report their progress. */
function DropProgress() {
  const progress = useStore(library, (state) => state.progress);
  // At the end of a file, or without any report, there is no name and the percentage is null. With
  // 30 of 120 done it is 25.
  const copying = progress && progress.done < progress.total ? progress : null;
  return (
    <div className={styles.dropNote} role="status">
      <strong>{DROP_TEXTS.adding}</strong>
      {copying && <span>{copying.name}</span>}
      <ProgressBar
        label={DROP_TEXTS.adding}
        percent={copying && Math.round((100 * copying.done) / copying.total)}
      />
    </div>
  );
}
