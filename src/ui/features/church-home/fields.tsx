import type { ReactNode } from 'react';
import type { Choice } from '#ui/kit/controls/fields.tsx';
import styles from './fields.module.css';

export const choicesOf = <Value extends string>(names: Readonly<Record<Value, string>>) =>
  Object.entries(names).map(([value, label]) => ({ value, label }) as Choice<Value>);

/** Shows a name above a control. The control also needs its own accessible name. */
export function Named({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className={styles.named}>
      <span aria-hidden="true">{name}</span>
      {children}
    </div>
  );
}
