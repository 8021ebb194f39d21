// Form rows whose questions are answered by pressing a chip.
import type { ReactNode } from 'react';
import styles from './choice-rows.module.css';

export function FormRow({ name, note, children }: { name: string; note?: string; children: ReactNode }) {
  return (
    <section className={styles.row} aria-label={name}>
      <header>
        <strong>{name}</strong>
        {note && <small className="figures">{note}</small>}
      </header>
      <div>{children}</div>
    </section>
  );
}

/** With `on`, the chip is a choice that can be selected. Without `on`, it is a plain button. */
export function ChoiceChip({
  on,
  onClick,
  children,
}: {
  on?: boolean;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <button type="button" className={styles.chip} aria-pressed={on} onClick={onClick}>
      {children}
    </button>
  );
}
