import { ChevronRight, CircleAlert, CircleSlash2 } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { Button } from './button.tsx';
import { classes } from './classes.ts';
import { Switch } from './fields.tsx';
import styles from './panel.module.css';
import { ProgressBar } from './progress.tsx';

interface PanelSectionProps {
  title: string;
  on?: boolean;
  onToggle?: (on: boolean) => void;
  disabled?: boolean;
  aside?: ReactNode;
  children?: ReactNode;
}

export function PanelSection({ title, on, onToggle, disabled, aside, children }: PanelSectionProps) {
  const off = on === false;
  return (
    <section className={styles.section} data-off={off || undefined}>
      <div className={styles.head}>
        <h3>{title}</h3>
        {aside && <span className={styles.aside}>{aside}</span>}
        {typeof on === 'boolean' && onToggle && (
          <Switch label={title} on={on} disabled={disabled} onToggle={onToggle} />
        )}
      </div>
      {children && <div className={classes(styles.content, off && styles.offContent)}>{children}</div>}
    </section>
  );
}

/** A section for rarely needed settings, closed until the user presses its title. */
export function Fold({ title, children }: { title: string; children: ReactNode }) {
  return (
    <details className={styles.section}>
      <summary className={styles.head}>
        <ChevronRight size={14} />
        <h3>{title}</h3>
      </summary>
      <div className={styles.content}>{children}</div>
    </details>
  );
}

interface PanelStateProps {
  /**
   * empty: no content yet. loading: a short wait. busy: longer work with a percentage. failed: says what to do next.
   * off: says why the panel can't be used now.
   */
  kind: 'empty' | 'loading' | 'busy' | 'failed' | 'off';
  title: string;
  text?: string;
  icon?: ReactNode;
  percent?: number | null;
  action?: { label: string; onClick: () => void };
}

/** Fills a panel or screen that has no content to show. */
export function PanelState({ kind, title, text, icon, percent = null, action }: PanelStateProps) {
  const sign = { failed: <CircleAlert size={24} />, off: <CircleSlash2 size={24} /> }[
    kind as 'failed' | 'off'
  ];
  return (
    <div className={classes(styles.state, styles[kind])} role={kind === 'failed' ? 'alert' : 'status'}>
      {icon ?? sign}
      <strong>{title}</strong>
      {text && <p>{text}</p>}
      {(kind === 'loading' || kind === 'busy') && (
        <div style={{ width: 200 }}>
          <ProgressBar percent={kind === 'busy' ? percent : null} label={title} />
        </div>
      )}
      {action && <Button onClick={action.onClick}>{action.label}</Button>}
    </div>
  );
}

export function Chip({ tone, children }: { tone?: 'ok' | 'warn' | 'fail' | 'accent'; children: ReactNode }) {
  return <span className={classes(styles.chip, tone && styles[tone])}>{children}</span>;
}

export function Key({ children }: { children: ReactNode }) {
  return <kbd className={styles.key}>{children}</kbd>;
}

interface TabsProps<Value extends string> {
  label: string;
  value: Value;
  tabs: readonly { value: Value; label: string; icon?: ReactNode }[];
  rail?: boolean;
  /** Home and End select the first and last tab. Off in the editor, where these keys move the playhead. */
  toEnds?: boolean;
  onChange: (value: Value) => void;
}

const ROW_STEPS: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };
const RAIL_STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

export function Tabs<Value extends string>({ label, value, tabs, rail, toEnds, onChange }: TabsProps<Value>) {
  const move = (event: KeyboardEvent<HTMLDivElement>) => {
    const at = tabs.findIndex((tab) => tab.value === value);
    const ends: Record<string, number> = toEnds ? { Home: -at, End: -at - 1 } : {};
    const step = (rail ? RAIL_STEPS : ROW_STEPS)[event.key] ?? ends[event.key];
    if (step === undefined || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    const next = (at + step + tabs.length) % tabs.length;
    onChange(tabs[next]!.value);
    (event.currentTarget.children[next] as HTMLElement).focus();
  };
  return (
    <div
      className={rail ? styles.rail : styles.tabs}
      role="tablist"
      aria-orientation={rail ? 'vertical' : undefined}
      aria-label={label}
      onKeyDown={move}
    >
      {tabs.map((tab) => (
        <button
          key={tab.value}
          type="button"
          role="tab"
          aria-selected={tab.value === value}
          tabIndex={tab.value === value ? 0 : -1}
          onClick={() => onChange(tab.value)}
        >
          {tab.icon}
          {tab.label}
        </button>
      ))}
    </div>
  );
}
