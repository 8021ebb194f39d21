import type { ComponentProps, ReactNode } from 'react';
import { ProgressBar } from './progress.tsx';
import styles from './status-row.module.css';

interface StatusRowProps {
  text: string;
  warns?: true;
  progress?: ComponentProps<typeof ProgressBar>;
  children?: ReactNode;
}

export function StatusRow({ text, warns, progress, children }: StatusRowProps) {
  return (
    <div className={styles.row} role="status" data-warns={warns}>
      <span>{text}</span>
      {progress && (
        <span className={styles.bar}>
          <ProgressBar {...progress} />
        </span>
      )}
      {children}
    </div>
  );
}
