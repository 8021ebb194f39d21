import type { ReactNode } from 'react';
import styles from './fields.module.css';

/** Shows a name above a control. The control also needs its own accessible name. */
export function Named({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className={styles.named}>
      <span aria-hidden="true">{name}</span>
      {children}
    </div>
  );
}
