import type { ReactNode } from 'react';
import { type Choice, Segmented } from '#ui/kit/fields.tsx';
import styles from './frame.module.css';
import { SCOPE_TEXTS } from './ko-frame.ts';

export function Hint({ children }: { children: ReactNode }) {
  return <p className={styles.hint}>{children}</p>;
}

/** From a table of names, and one of what each choice does. */
export function choicesOf<Value extends string>(
  names: Record<Value, string>,
  help?: Record<Value, string>,
): Choice<Value>[] {
  return (Object.keys(names) as Value[]).map((value) => ({
    value,
    label: names[value],
    title: help?.[value],
  }));
}

/** Whether the cut that is shown has a setting of its own. */
export function Scope({ isOwn, onChange }: { isOwn: boolean; onChange: (isOwn: boolean) => void }) {
  const { label, ...names } = SCOPE_TEXTS;
  return (
    <Segmented
      label={label}
      value={isOwn ? 'cut' : 'clip'}
      choices={choicesOf(names)}
      onChange={(scope) => (scope === 'cut') !== isOwn && onChange(scope === 'cut')}
    />
  );
}
