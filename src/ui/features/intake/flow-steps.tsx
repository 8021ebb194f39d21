import { Check, ChevronLeft } from 'lucide-react';
import { Button } from '#ui/kit/controls/button.tsx';
import styles from './intake.module.css';
import { STEPS } from './ko-intake.ts';

interface FlowStepsProps {
  /** Index of the current step, from 0. */
  at: number;
  /** The video becomes a long cut instead of shorts. */
  long?: boolean;
}

export function FlowSteps({ at, long }: FlowStepsProps) {
  const names = [STEPS.source, STEPS.text, long ? STEPS.pickLong : STEPS.pick, STEPS.edit];
  return (
    <ol className={styles.steps} aria-label={STEPS.label}>
      {names.map((name, place) => (
        <li
          key={name}
          className={place < at ? styles.done : place === at ? styles.now : undefined}
          aria-current={place === at ? 'step' : undefined}
        >
          <span>{place < at ? <Check size={11} strokeWidth={3} /> : place + 1}</span>
          {name}
        </li>
      ))}
    </ol>
  );
}

export function FlowHomeButton({ onHome }: { onHome: () => void }) {
  return (
    <Button kind="quiet" icon={<ChevronLeft size={16} />} onClick={onHome}>
      {STEPS.home}
    </Button>
  );
}
