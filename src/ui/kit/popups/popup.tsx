import { X } from 'lucide-react';
import {
  type AriaAttributes,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Button, IconButton } from '../controls/button.tsx';
import { classes } from '../controls/classes.ts';
import { KIT } from '../controls/ko-kit.ts';
import { useStore } from '../state/store.ts';
import { type Box, type PopoverPlacement, placePopover, type Size } from './place-popover.ts';
import styles from './popup.module.css';
import { isCovered, openPopups, type PopupKind, usePopupKeys } from './popup-keys.ts';

type Placement = PopoverPlacement & { maxHeight?: number };

/**
 * Returns the focus to the previous element if the popup was opened by keyboard. After a click the focus stays free, so
 * that page shortcuts work.
 */
function useFocusReturn(): void {
  const [opener] = useState(() => document.querySelector<HTMLElement>(':focus-visible'));
  useEffect(
    () => () => {
      if (document.activeElement === document.body) opener?.focus({ preventScroll: true });
    },
    [opener],
  );
}

interface PopoverProps {
  anchor: RefObject<HTMLElement | null>;
  label: string;
  onClose: () => void;
  /** Replaces the default placement; it may also limit the popover's height. */
  place?: (anchor: Box, popover: Size, view: Size) => Placement;
  children: ReactNode;
}

/** A popover beside its anchor and above everything else, open while it is mounted. */
export function Popover({ anchor, label, onClose, place = placePopover, children }: PopoverProps) {
  const box = useRef<HTMLDivElement>(null);
  usePopupKeys(box, 'popover', onClose);
  useFocusReturn();
  useLayoutEffect(() => {
    const element = box.current!;
    element.showPopover();
    const move = () => {
      if (!anchor.current) return;
      const { left, top, maxHeight } = place(
        anchor.current.getBoundingClientRect(),
        { width: element.offsetWidth, height: element.offsetHeight },
        { width: innerWidth, height: innerHeight },
      );
      element.style.left = `${left}px`;
      element.style.top = `${top}px`;
      if (maxHeight !== undefined) element.style.maxHeight = `${maxHeight}px`;
    };
    move();
    const watcher = new ResizeObserver(move);
    watcher.observe(element);
    window.addEventListener('resize', move);
    return () => {
      watcher.disconnect();
      window.removeEventListener('resize', move);
    };
  }, [anchor, place]);
  useEffect(() => {
    const outside = (event: PointerEvent) => {
      const target = event.target as Node;
      if (!box.current?.contains(target) && !anchor.current?.contains(target)) onClose();
    };
    window.addEventListener('pointerdown', outside, true);
    return () => window.removeEventListener('pointerdown', outside, true);
  }, [anchor, onClose]);
  return (
    <div ref={box} popover="manual" className={styles.popover} role="dialog" aria-label={label}>
      {children}
    </div>
  );
}

interface MenuItemProps {
  children: ReactNode;
  icon?: ReactNode;
  aside?: ReactNode;
  off?: string | false | null;
  chosen?: boolean;
  onClick: () => void;
}

export function MenuItem({ children, icon, aside, off, chosen, onClick }: MenuItemProps) {
  return (
    <button
      type="button"
      className={styles.menuItem}
      role={chosen === undefined ? 'menuitem' : 'menuitemradio'}
      aria-checked={chosen}
      aria-disabled={off ? true : undefined}
      title={off || undefined}
      onClick={off ? undefined : onClick}
    >
      {icon}
      <span>{children}</span>
      {aside && <span>{aside}</span>}
    </button>
  );
}

interface DialogProps extends AriaAttributes {
  title: string;
  /** Without `onClose`, only the dialog's own buttons close it. */
  onClose?: () => void;
  /** Pressing outside the dialog closes it, too. */
  closesOutside?: boolean;
  kind?: Exclude<PopupKind, 'popover'>;
  role?: 'alertdialog';
  wide?: boolean;
  above?: ReactNode;
  children?: ReactNode;
  /** The first button gets the focus, unless a control is marked `data-start`. Put irreversible actions last. */
  actions?: ReactNode;
}

export function Dialog({
  title,
  onClose,
  closesOutside,
  kind = 'dialog',
  wide,
  above,
  children,
  actions,
  ...rest
}: DialogProps) {
  const box = useRef<HTMLDialogElement>(null);
  usePopupKeys(box, kind, onClose);
  useFocusReturn();
  // Hidden while a more urgent popup is open, so that the visible popup is the one with the keyboard.
  const isBehind = useStore(openPopups, () => isCovered(kind));
  useLayoutEffect(() => {
    if (isBehind) return box.current?.close();
    box.current?.showModal();
    box.current?.querySelector<HTMLElement>('[data-start]')?.focus();
  }, [isBehind]);
  const closeOutside = ({ target, currentTarget, clientX, clientY }: MouseEvent) => {
    const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
    const isInside = clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
    if (target === currentTarget && !isInside) onClose?.();
  };
  return (
    <dialog
      {...rest}
      ref={box}
      className={classes(styles.dialog, wide && styles.wide)}
      onPointerDown={closesOutside ? closeOutside : undefined}
      aria-label={title}
      onCancel={(event) => {
        event.preventDefault();
        onClose?.();
      }}
    >
      {above && <div className={styles.above}>{above}</div>}
      <h2>{title}</h2>
      {children}
      {actions && <div className={styles.actions}>{actions}</div>}
      {onClose && (
        <span className={styles.close}>
          <IconButton icon={<X size={16} />} label={KIT.close} onClick={onClose} />
        </span>
      )}
    </dialog>
  );
}

interface RiskDialogProps {
  title: string;
  text: string;
  /** Label of the button that loses nothing. It closes the dialog. */
  safe: string;
  risk: string;
  onRisk: () => void;
  onClose: () => void;
}

export function RiskDialog({ title, text, safe, risk, onRisk, onClose }: RiskDialogProps) {
  return (
    <Dialog
      title={title}
      role="alertdialog"
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{safe}</Button>
          <Button kind="danger" onClick={onRisk}>
            {risk}
          </Button>
        </>
      }
    >
      <p>{text}</p>
    </Dialog>
  );
}

export interface ToastProps {
  text: string;
  tone?: 'fail';
  action?: { label: string; onClick: () => void };
  /** Set for a message that stays until the user closes it. */
  onClose?: () => void;
}

/** A one-line message on how an action went. The caller removes it. */
export function Toast({ text, tone, action, onClose }: ToastProps) {
  return (
    <div className={classes(styles.toast, tone && styles[tone])} role={tone === 'fail' ? 'alert' : 'status'}>
      <span>{text}</span>
      {action && (
        <Button kind="quiet" onClick={action.onClick}>
          {action.label}
        </Button>
      )}
      {onClose && <IconButton icon={<X size={16} />} label={KIT.close} onClick={onClose} />}
    </div>
  );
}
