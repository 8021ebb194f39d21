import type { ReactNode } from 'react';
import type { Project } from '#shared/project/project-types.ts';
import { clockText } from '#shared/time-text.ts';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { FlowHomeButton, FlowSteps } from './flow-steps.tsx';
import styles from './intake.module.css';
import { INTAKE } from './ko-intake.ts';
import { wholeInstead } from './whole-instead.ts';

interface FlowBarProps {
  project: Project;
  /** Index of the current step. */
  at: number;
  /** The video becomes a long cut instead of shorts. */
  long?: boolean;
  onHome: () => void;
  children?: ReactNode;
}

export function FlowBar({ project: { id, name, source }, at, long, onHome, children }: FlowBarProps) {
  const isWholeInstead = useStore(wholeInstead, ({ projectId }) => projectId === id);
  return (
    <header className={styles.bar}>
      <div className={styles.barStart}>
        <FlowHomeButton onHome={onHome} />
        <strong title={name}>{name}</strong>
        {source?.durationSeconds ? (
          <span className="figures">{clockText(source.durationSeconds)}</span>
        ) : null}
      </div>
      <FlowSteps at={at} long={long} />
      <div className={styles.barEnd}>{children}</div>
      {isWholeInstead && (
        <Toast
          text={INTAKE.wholeInstead}
          action={{ label: INTAKE.ok, onClick: () => wholeInstead.set({ projectId: null }) }}
        />
      )}
    </header>
  );
}
