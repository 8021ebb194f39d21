/*
 * Shows the playhead's time, the play button, the clip's speed and, once known, the length of the
 * file. The button takes its name, tooltip and action from the `play` control.
 */
import { Pause, Play } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { clipSpeed } from '#shared/project/project-types.ts';
import { tenthsText } from '#shared/time-text.ts';
import { useControl } from '#ui/editor/controls/workspace-actions.ts';
import { lengthPlan } from '#ui/editor/films/length-plan.ts';
import { playhead, usePlayhead } from '#ui/editor/playing/playhead.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { STAGE_TEXTS, speedText } from './ko-stage.ts';
import styles from './transport.module.css';

/** Shows the playhead's time to a tenth of a second. It updates the page directly, without React renders. */
function Clock() {
  const now = useRef<HTMLElement>(null);
  const length = usePlayhead((head) => head.length);
  useEffect(() => {
    const write = () => {
      const text = tenthsText(playhead.get().seconds);
      // The playhead can report many times within a tenth of a second, so the page is only touched
      // when the text differs.
      if (now.current && now.current.textContent !== text) now.current.textContent = text;
    };
    // The `<strong>` is rendered empty, so the first time is written before any change is
    // reported.
    write();
    return playhead.subscribe(write);
  }, []);
  return (
    <span className={`figures ${styles.clock}`}>
      <strong ref={now} /> / {tenthsText(length)}
    </span>
  );
}

export function Transport() {
  // A card on the playhead counts as playing too, so the button then shows the pause icon.
  const isPlaying = usePlayhead((head) => head.playing || head.card !== null);
  const fileSeconds = useStore(lengthPlan, (state) => state.fileSeconds);
  const speed = useEditor(({ clip }) => (clip ? clipSpeed(clip) : 1));
  // `why` holds the reason when playing isn't possible and replaces the tooltip. The button is
  // only marked with `aria-disabled`, so it keeps its focus and a click still reaches `run`.
  const { name, title, why, run } = useControl('play');
  return (
    <div className={styles.transport}>
      <Clock />
      <button
        type="button"
        className={styles.play}
        aria-label={name}
        aria-disabled={why ? true : undefined}
        title={why ?? title}
        onClick={run}
      >
        {isPlaying ? <Pause size={18} /> : <Play size={18} />}
      </button>
      <div className={styles.beside}>
        <button type="button" className={styles.speed} onClick={() => editor.openTab('speed')}>
          {speedText(speed)}
        </button>
        {fileSeconds !== null && (
          <span className="figures" title={STAGE_TEXTS.fileTip}>
            {STAGE_TEXTS.file(tenthsText(fileSeconds))}
          </span>
        )}
      </div>
    </div>
  );
}
