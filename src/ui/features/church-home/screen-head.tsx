import type { ReactNode } from 'react';
import styles from './screen-head.module.css';

export function ScreenHead({ title, hint, children }: { title: string; hint: string; children?: ReactNode }) {
  return (
    <header className={styles.head}>
      <div>
        <h1>{title}</h1>
        <p>{hint}</p>
      </div>
      {children}
    </header>
  );
}
