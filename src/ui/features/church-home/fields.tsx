// What the forms of the church screens are made of.
import type { ReactNode } from 'react';
import type { Choice } from '#ui/kit/fields.tsx';
import styles from './fields.module.css';

/** The choices of a table of names, in its order. */
export const choicesOf = <Value extends string>(names: Readonly<Record<Value, string>>) =>
  Object.entries(names).map(([value, label]) => ({ value, label }) as Choice<Value>);

/** Shows a name over a control. The control has its own for those who can't see it. */
export function Named({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className={styles.named}>
      <span aria-hidden="true">{name}</span>
      {children}
    </div>
  );
}
