/*
 * Shows a number that can be typed or moved by a fixed step. The value belongs to the caller and
 * comes back through `value`; only the text being typed is kept here. The buttons are switched off
 * at the limits.
 */
import { Minus, Plus } from 'lucide-react';
import { useState } from 'react';
import { finiteNumber, fixedText, roundTo } from '#shared/numbers.ts';
import { SPEED_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import styles from './speed-panel.module.css';

interface PauseStepLimits {
  min: number;
  max: number;
  step: number;
}

interface PauseStepProps {
  name: string;
  value: number;
  limits: PauseStepLimits;
  /** May receive typed values outside the limits; the caller limits them. */
  onChange: (value: number) => void;
}

/** A number of seconds between a minus and a plus button. */
export function PauseStep({ name, value, limits: { min, max, step }, onChange }: PauseStepProps) {
  // Null unless someone is typing. Without it, a half-typed text would be replaced by the
  // formatted value after each key.
  const [typed, setTyped] = useState<string | null>(null);
  const shown = fixedText(value, 1);
  // Drops the typed text, which would otherwise hide the new value. Rounding removes binary
  // remainders: 0.2 + 0.1 is reported as 0.3, not 0.30000000000000004.
  const move = (by: number) => () => {
    setTyped(null);
    onChange(roundTo(value + by, 1));
  };
  return (
    <span className={styles.step}>
      <IconButton
        icon={<Minus size={14} />}
        label={SPEED_TEXTS.less(name)}
        off={value <= min && SPEED_TEXTS.least}
        onClick={move(-step)}
      />
      <input
        className="figures"
        inputMode="decimal"
        aria-label={name}
        placeholder={shown}
        value={typed ?? shown}
        onChange={(event) => {
          setTyped(event.target.value);
          // A text that gives null stays visible but isn't reported, and leaving the field brings
          // the last value back.
          const seconds = finiteNumber(event.target.value);
          if (seconds !== null) onChange(seconds);
        }}
        onBlur={() => setTyped(null)}
      />
      <span className={styles.unit}>{SPEED_TEXTS.seconds}</span>
      <IconButton
        icon={<Plus size={14} />}
        label={SPEED_TEXTS.more(name)}
        off={value >= max && SPEED_TEXTS.most}
        onClick={move(step)}
      />
    </span>
  );
}
