import { type ReactNode, type TextareaHTMLAttributes, useEffect, useState } from 'react';
import styles from './form.module.css';

interface CheckProps {
  checked: boolean;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
  children: ReactNode;
}

export function Check({ checked, disabled, onChange, children }: CheckProps) {
  return (
    <label className={styles.check}>
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      <span>{children}</span>
    </label>
  );
}

interface TextAreaProps extends Omit<TextareaHTMLAttributes<HTMLTextAreaElement>, 'onChange'> {
  label: string;
  onChange: (text: string) => void;
}

export function TextArea({ label, onChange, ...rest }: TextAreaProps) {
  return (
    <textarea
      {...rest}
      className={styles.area}
      aria-label={label}
      spellCheck={false}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}

export interface Outcome {
  text: string;
  failed?: boolean;
}

/** Shows whether the last action succeeded or failed. */
export function OutcomeLine({ outcome }: { outcome: Outcome | null }) {
  if (!outcome) return null;
  return (
    <div className={outcome.failed ? styles.failed : styles.done} role={outcome.failed ? 'alert' : 'status'}>
      {outcome.text}
    </div>
  );
}

export function SettingRow({
  name,
  note,
  children,
}: {
  name: string;
  note?: ReactNode;
  children?: ReactNode;
}) {
  return (
    <div className={styles.setting}>
      <div>
        <strong>{name}</strong>
        {note && <div className={styles.note}>{note}</div>}
      </div>
      {children}
    </div>
  );
}

/**
 * Loads a value from the core when the view is mounted. Returns null until it has arrived and after a failure. `read`
 * must be a stable function.
 */
export function useAnswer<Answer>(read: () => Promise<Answer>) {
  const [answer, setAnswer] = useState<Answer | null>(null);
  useEffect(() => {
    let isShown = true;
    read().then(
      (first) => isShown && setAnswer(first),
      () => {},
    );
    return () => {
      isShown = false;
    };
  }, [read]);
  return [answer, setAnswer] as const;
}
