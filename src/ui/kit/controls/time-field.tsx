import { useState } from 'react';
import { tenthsText } from '#shared/time-text.ts';
import { parseClock } from '../words/clock-input.ts';
import { TextField } from './fields.tsx';
import styles from './time-field.module.css';

const STEPS: Readonly<Record<string, number>> = { ArrowUp: 0.1, ArrowDown: -0.1 };

interface TimeFieldProps {
  label: string;
  seconds: number;
  onSend: (seconds: number) => void;
}

/** A moment, shown and typed as on the clocks. Invalid input leaves it unchanged. The arrow keys move it in tenths. */
export function TimeField({ label, seconds, onSend }: TimeFieldProps) {
  const [draft, setDraft] = useState<string | null>(null);
  const send = (step = 0) => {
    const typed = draft === null ? seconds : parseClock(draft);
    if (typed !== null && (draft !== null || step !== 0)) onSend(Math.max(0, typed + step));
    setDraft(null);
  };
  return (
    <TextField
      className={styles.time}
      label={label}
      value={draft ?? tenthsText(seconds)}
      wrong={draft !== null && parseClock(draft) === null}
      onChange={setDraft}
      onFocus={(event) => event.target.select()}
      onBlur={() => send()}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing) return;
        const step = STEPS[event.key];
        if (step) event.preventDefault();
        if (step || event.key === 'Enter') send(step);
        else if (event.key === 'Escape' && draft !== null) {
          event.stopPropagation();
          setDraft(null);
        }
      }}
    />
  );
}
