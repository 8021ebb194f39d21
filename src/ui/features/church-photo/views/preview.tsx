/*
 * Shows the film as it stands, with a play button and a slider for the position. The player does
 * the drawing and keeps the time: Preview hands it the figure to draw in, while Transport reads
 * its store and sends toggles and seeks back. The work supplies just the aspect and whether there
 * is anything to show.
 */
import { Images, Pause, Play } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { clockText } from '#shared/time-text.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { Slider } from '#ui/kit/controls/fields.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Player } from '../flow/player.ts';
import type { Work } from '../flow/work.ts';
import { PREVIEW, WORK } from '../ko-photo.ts';
import styles from './work.module.css';

/** Steps of the slider per second, which also limit how often it is redrawn. */
const STEPS = 10;

/**
 * Kept apart from Preview so that the running time redraws this row and not the stage around it.
 */
function Transport({ player }: { player: Player }) {
  // Rounding inside the selector makes nearby times equal: 3.08 and 3.14 seconds both give step
  // 31, shown as 3.1, so nothing changes between them.
  const step = useStore(player.store, ({ t }) => Math.round(t * STEPS));
  const total = useStore(player.store, (state) => state.total);
  const isPlaying = useStore(player.store, (state) => state.isPlaying);
  const Icon = isPlaying ? Pause : Play;
  return (
    <div className={styles.transport}>
      <IconButton
        kind="plain"
        label={isPlaying ? PREVIEW.pause : PREVIEW.play}
        icon={<Icon size={15} fill="currentColor" />}
        off={total === 0 && WORK.empty}
        onClick={player.toggle}
      />
      <span className="figures">{`${clockText(step / STEPS)} / ${clockText(total)}`}</span>
      <Slider
        label={PREVIEW.place}
        value={step / STEPS}
        min={0}
        max={total}
        step={1 / STEPS}
        onChange={player.seek}
      />
      <small>{PREVIEW.small}</small>
    </div>
  );
}

interface PreviewProps {
  work: Work;
  player: Player;
  onText: (key: string) => void;
}

export function Preview({ work, player, onText }: PreviewProps) {
  const box = useRef<HTMLElement>(null);
  const aspect = useStore(work.store, ({ content }) => content.aspect);
  const isEmpty = useStore(work.store, ({ content }) => content.media.length === 0);
  const failure = useStore(player.store, (state) => state.failure);
  // What attach returns becomes the effect's cleanup. The figure is hidden rather than left out
  // while the film is empty, so the element exists when this runs and stays the same when the
  // first photo arrives.
  useEffect(() => player.attach(box.current!), [player]);
  return (
    <>
      <div className={styles.stage}>
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has the fields and the play button */}
        <figure
          ref={box}
          aria-label={PREVIEW.label}
          data-aspect={aspect}
          hidden={isEmpty}
          onClick={({ target }) => {
            // The click may land on a part inside a text, so the search goes up from there to the
            // nearest element with a key. A click on the title opens its field, and one on a plain
            // photo starts or pauses the film.
            const key = (target as Element).closest<HTMLElement>('[data-k]')?.dataset.k;
            if (key) onText(key);
            else player.toggle();
          }}
        />
        {isEmpty && (
          <PanelState kind="empty" icon={<Images size={28} />} title={WORK.empty} text={WORK.emptyHint} />
        )}
        {failure && <PanelState kind="failed" title={failure} />}
      </div>
      <Transport player={player} />
    </>
  );
}
