import { Scissors } from 'lucide-react';
import { type PauseBand, pauseLengthText } from '#editing/cuts/pause-batch.ts';
import { PAUSE_TEXTS } from '#ui/features/timeline/ko-timeline.ts';
import { classes } from '#ui/kit/controls/classes.ts';
import { SCRIPT_TEXTS } from './ko-script.ts';
import styles from './script.module.css';

interface ScriptPausePillProps {
  band: PauseBand;
  seconds: number;
  off: boolean;
  /** Returns why a pause can't be selected for cutting; null when it can. */
  lockOf: (band: PauseBand) => string | null;
  onToggle: (key: string) => void;
  /** Cuts only this pause, immediately. */
  onShorten: (band: PauseBand) => void;
}

/** A pause between two words. The user can select it for cutting with the others, or cut it alone. */
export function ScriptPausePill({ band, seconds, off, lockOf, onToggle, onShorten }: ScriptPausePillProps) {
  const lock = off ? lockOf(band) : null;
  const length = pauseLengthText(seconds);
  return (
    <span className={classes(styles.pill, off && styles.off, lock && styles.locked)} data-band={band.key}>
      <button
        type="button"
        aria-pressed={!off}
        aria-disabled={lock !== null || undefined}
        aria-label={PAUSE_TEXTS.band(length)}
        title={lock ?? PAUSE_TEXTS[off ? 'off' : 'on']}
        onClick={() => lock === null && onToggle(band.key)}
      >
        <i />
        {SCRIPT_TEXTS.pause(length)}
      </button>
      {lock === null && (
        <button
          type="button"
          aria-label={SCRIPT_TEXTS.shorten}
          title={SCRIPT_TEXTS.shorten}
          onClick={() => onShorten(band)}
        >
          <Scissors size={11} />
        </button>
      )}
    </span>
  );
}
