import type { FailCode } from '#shared/fail-codes.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FAILED } from './ko-prepare.ts';
import styles from './prepare.module.css';
import { type FailChoice, failChoices } from './prepare.ts';

interface FailChoicesProps {
  /** Null when the user stopped the transcription. */
  code: FailCode | null;
  canLocal: boolean;
  onRetry: () => void;
  onLocal: () => void;
  onAttach: () => void;
  onSkip: () => void;
}

/** Alternatives after a failure, the most helpful first. */
export function FailChoices({ code, canLocal, onRetry, onLocal, onAttach, onSkip }: FailChoicesProps) {
  const run: Record<FailChoice, () => void> = {
    retry: onRetry,
    local: onLocal,
    attach: onAttach,
    skip: onSkip,
  };
  return (
    <div className={styles.choices}>
      {failChoices(code, canLocal).map((choice, place) => (
        <Button key={choice} kind={place === 0 ? 'main' : 'plain'} size="large" onClick={run[choice]}>
          {FAILED[choice]}
        </Button>
      ))}
    </div>
  );
}
