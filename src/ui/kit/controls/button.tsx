import type { ButtonHTMLAttributes, ReactNode, Ref } from 'react';
import styles from './button.module.css';
import { classes } from './classes.ts';
import { Spinner } from './progress.tsx';

export interface ButtonProps extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'disabled'> {
  /** A screen has at most one "main" button: the next step. */
  kind?: 'main' | 'plain' | 'quiet' | 'danger';
  size?: 'normal' | 'large';
  icon?: ReactNode;
  /** Why the button can't be pressed now. The button stays focusable, so that the user can read the reason. */
  off?: string | false | null;
  busy?: boolean;
  /** For a toggle button: whether it is on. */
  pressed?: boolean;
  ref?: Ref<HTMLButtonElement>;
}

export function Button({
  kind = 'plain',
  size = 'normal',
  icon,
  off,
  busy,
  pressed,
  className,
  title,
  children,
  onClick,
  ...rest
}: ButtonProps) {
  const dead = Boolean(off) || busy;
  return (
    <button
      type="button"
      {...rest}
      className={classes(
        styles.button,
        styles[kind],
        size === 'large' && styles.large,
        !children && styles.icon,
        pressed && styles.pressed,
        busy && styles.busy,
        className,
      )}
      title={off || title}
      aria-disabled={dead || undefined}
      aria-busy={busy || undefined}
      aria-pressed={pressed}
      onClick={dead ? undefined : onClick}
    >
      {busy ? <Spinner /> : icon}
      {children}
    </button>
  );
}

interface IconButtonProps extends Omit<ButtonProps, 'children' | 'icon'> {
  /** The accessible name and the tooltip: what a press does. */
  label: string;
  icon: ReactNode;
}

export function IconButton({ label, kind = 'quiet', ...rest }: IconButtonProps) {
  return <Button {...rest} kind={kind} aria-label={label} title={rest.title ?? label} />;
}
