import type { CSSProperties, InputHTMLAttributes, ReactNode, Ref } from 'react';
import { useId, useState } from 'react';
import { classes } from './classes.ts';
import styles from './fields.module.css';
import { type NumberEdit, nextNumberDraft } from './number-draft.ts';

interface TextFieldProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'size' | 'onChange'> {
  /** The accessible name, which isn't visible. */
  label: string;
  value: string;
  onChange: (text: string) => void;
  icon?: ReactNode;
  size?: 'normal' | 'large';
  wrong?: boolean;
  ref?: Ref<HTMLInputElement>;
}

export function TextField({
  label,
  icon,
  size,
  wrong,
  className,
  onChange,
  disabled,
  ...rest
}: TextFieldProps) {
  return (
    <label
      className={classes(
        styles.field,
        size === 'large' && styles.large,
        wrong && styles.wrong,
        disabled && styles.off,
        className,
      )}
    >
      {icon}
      <input
        spellCheck={false}
        autoComplete="off"
        {...rest}
        disabled={disabled}
        aria-label={label}
        aria-invalid={wrong || undefined}
        onChange={(event) => onChange(event.target.value)}
      />
    </label>
  );
}

interface NumberInputProps {
  label: string;
  value: number;
  unit?: string;
  step?: number;
  onSend: (value: number) => void;
}

export function NumberInput({ label, value, unit, step = 0.1, onSend }: NumberInputProps) {
  const [draft, setDraft] = useState<string | null>(null);
  const edit = (change: NumberEdit) => {
    const next = nextNumberDraft(change, draft);
    setDraft(next.draft);
    if (next.send !== null) onSend(next.send);
  };
  return (
    <span className={classes(styles.field, styles.number)}>
      <input
        type="number"
        step={step}
        aria-label={label}
        value={draft ?? String(value)}
        onChange={(event) => {
          // Typing sets an input type on the event; the field's arrow buttons don't.
          const typed = (event.nativeEvent as InputEvent).inputType;
          edit({ kind: typed ? 'typed' : 'stepped', text: event.target.value });
        }}
        onKeyDown={(event) => {
          if (event.key === 'Enter') {
            event.preventDefault();
            edit({ kind: 'enter' });
          } else if (event.key === 'Escape' && draft !== null) {
            event.stopPropagation();
            edit({ kind: 'escape' });
          }
        }}
        onBlur={() => edit({ kind: 'left' })}
      />
      {unit && <span className={styles.unit}>{unit}</span>}
    </span>
  );
}

interface SliderProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  disabled?: boolean;
  /** Called on every move of the slider. The caller merges the moves of one drag into one undo step. */
  onChange: (value: number) => void;
  onRelease?: () => void;
}

export function Slider({ label, value, min, max, step = 1, disabled, onChange, onRelease }: SliderProps) {
  const filled = max > min ? ((value - min) / (max - min)) * 100 : 0;
  return (
    <input
      type="range"
      className={styles.slider}
      style={{ '--filled': `${filled}%` } as CSSProperties}
      aria-label={label}
      value={value}
      min={min}
      max={max}
      step={step}
      disabled={disabled}
      onChange={(event) => onChange(event.target.valueAsNumber)}
      onPointerUp={onRelease}
      onKeyUp={onRelease}
    />
  );
}

interface SwitchProps {
  label: string;
  on: boolean;
  disabled?: boolean;
  onToggle: (on: boolean) => void;
}

export function Switch({ label, on, disabled, onToggle }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      className={styles.switch}
      aria-label={label}
      aria-checked={on}
      disabled={disabled}
      onClick={() => onToggle(!on)}
    />
  );
}

export interface Choice<Value extends string> {
  value: Value;
  label: string;
  icon?: ReactNode;
  disabled?: boolean;
  title?: string;
}

/** Makes choices from a table of names and, if given, one of explanations. */
export const choicesOf = <Value extends string>(
  names: Readonly<Record<Value, string>>,
  help?: Readonly<Record<Value, string>>,
): Choice<Value>[] =>
  (Object.keys(names) as Value[]).map((value) => ({ value, label: names[value], title: help?.[value] }));

interface ChoiceProps<Value extends string> {
  label: string;
  value: Value;
  choices: readonly Choice<Value>[];
  disabled?: boolean;
  onChange: (value: Value) => void;
}

/** A choice among a few options, shown side by side. */
export function Segmented<Value extends string>({
  label,
  value,
  choices,
  disabled,
  onChange,
}: ChoiceProps<Value>) {
  return (
    <div className={styles.segmented} role="radiogroup" aria-label={label}>
      {choices.map((choice) => (
        // biome-ignore lint/a11y/useSemanticElements: a button keeps arrow keys free for the editor
        <button
          key={choice.value}
          type="button"
          role="radio"
          aria-checked={choice.value === value}
          disabled={disabled || choice.disabled}
          title={choice.title}
          onClick={() => onChange(choice.value)}
        >
          {choice.icon}
          {choice.label}
        </button>
      ))}
    </div>
  );
}

export function Select<Value extends string>({
  label,
  value,
  choices,
  disabled,
  onChange,
}: ChoiceProps<Value>) {
  return (
    <select
      className={styles.select}
      aria-label={label}
      value={value}
      disabled={disabled}
      onChange={(event) => onChange(event.target.value as Value)}
    >
      {choices.map((choice) => (
        <option key={choice.value} value={choice.value} disabled={choice.disabled}>
          {choice.label}
        </option>
      ))}
    </select>
  );
}

export function FieldRow({ label, children }: { label: string; children: ReactNode }) {
  const id = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a flex line in every engine
    <div className={styles.row} role="group" aria-labelledby={id}>
      <span id={id} className={styles.label}>
        {label}
      </span>
      {children}
    </div>
  );
}
