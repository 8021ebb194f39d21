import { type RefObject, useLayoutEffect, useRef } from 'react';
import { createStore, useStore } from '../state/store.ts';

/** Kinds of popups. Some kinds take the keyboard from others. */
export type PopupKind = 'popover' | 'dialog' | 'notice' | 'update' | 'invite' | 'consent';

/** For each kind, the open kinds that take the keyboard from it. */
const COVERED_BY: Record<PopupKind, readonly PopupKind[]> = {
  popover: ['dialog', 'notice', 'update', 'invite', 'consent'],
  dialog: ['notice', 'update', 'invite', 'consent'],
  invite: ['notice', 'update', 'consent'],
  notice: ['update', 'consent'],
  update: ['consent'],
  consent: [],
};

export const openPopups = createStore<Record<PopupKind, number>>({
  popover: 0,
  dialog: 0,
  notice: 0,
  update: 0,
  invite: 0,
  consent: 0,
});

export const isPopupOpen = () => Object.values(openPopups.get()).some((count) => count > 0);
/** Whether only popovers are open. Beside them, shortcuts with Ctrl or Command can work. */
export const isPopoverAlone = () =>
  Object.entries(openPopups.get()).every(([kind, count]) => kind === 'popover' || count === 0);
export const useIsPopupOpen = () => useStore(openPopups, isPopupOpen);

function mark(kind: PopupKind, by: 1 | -1): void {
  openPopups.set({ [kind]: openPopups.get()[kind] + by });
  // Page shortcuts check this attribute and do nothing while a popup is open.
  document.documentElement.toggleAttribute('data-popup', isPopupOpen());
}

export function isCovered(kind: PopupKind): boolean {
  return COVERED_BY[kind].some((other) => openPopups.get()[other] > 0);
}

interface KeyFacts {
  key: string;
  shift: boolean;
  inside: boolean;
  at: number;
  count: number;
  repeat: boolean;
  downSeen: boolean;
}

/**
 * Tab and the arrow keys cycle through the popup's buttons. Enter and space work only when pressed inside the popup.
 */
function popupKeyRule({ key, shift, inside, at, count, repeat, downSeen }: KeyFacts): {
  prevent: boolean;
  focus?: number;
} {
  const step =
    key === 'Tab' ? (shift ? -1 : 1) : { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[key];
  if (step && count > 0) {
    const next = at < 0 ? (step > 0 ? 0 : count - 1) : (at + step + count) % count;
    return { prevent: true, focus: next };
  }
  if (key === 'Enter' || key === ' ') return { prevent: !inside || repeat || !downSeen };
  return { prevent: false };
}

interface PopupKeyOptions {
  getBox: () => HTMLElement | null;
  kind: PopupKind;
  onEscape?: () => void;
  covers?: (kind: PopupKind) => boolean;
}

const isTextField = (element: Element | null) =>
  element instanceof HTMLTextAreaElement ||
  element instanceof HTMLSelectElement ||
  (element instanceof HTMLInputElement && element.type !== 'button' && element.type !== 'checkbox');

export function popupKeyHandler({ getBox, kind, onEscape, covers = isCovered }: PopupKeyOptions) {
  const down = new Set<string>();
  return (event: KeyboardEvent): void => {
    const box = getBox();
    if (!box || covers(kind)) return;
    const isDown = event.type === 'keydown';
    const id = event.code || event.key;
    const downSeen = isDown || down.has(id);
    if (isDown && !event.repeat) down.add(id);
    if (!isDown) down.delete(id);

    const focused = document.activeElement;
    const inside = box.contains(focused);
    // A text field inside the popup gets all keys but Escape and Tab.
    if (inside && isTextField(focused) && event.key !== 'Escape' && event.key !== 'Tab') return;
    if (kind === 'popover' && (event.ctrlKey || event.metaKey)) return;
    event.stopImmediatePropagation();
    if (event.isComposing) return;
    if (event.key === 'Escape') {
      event.preventDefault();
      if (isDown) onEscape?.();
      return;
    }
    // In a menu the arrow keys move between buttons only, while Tab also stops at fields.
    const isMenuStep = kind === 'popover' && event.key !== 'Tab';
    const stops = isMenuStep ? 'button' : 'button, input, textarea, select, [tabindex="0"]';
    const buttons = [...box.querySelectorAll<HTMLButtonElement>(`:is(${stops}):not(:disabled)`)];
    const answer = popupKeyRule({
      key: event.key,
      shift: event.shiftKey,
      inside,
      at: buttons.indexOf(focused as HTMLButtonElement),
      count: buttons.length,
      repeat: event.repeat,
      downSeen,
    });
    if (answer.prevent) event.preventDefault();
    if (isDown && answer.focus !== undefined) buttons[answer.focus]?.focus();
  };
}

const HELD_KEY_MS = 1000;
const PRESSES = new Set(['Enter', ' ']);

/** After a popup has closed, keeps a held Enter from pressing the newly focused button. */
export function swallowHeldKeys(): void {
  const held = new AbortController();
  const options = { capture: true, signal: held.signal };
  const swallow = (event: KeyboardEvent) => {
    if (!PRESSES.has(event.key) || !event.repeat) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('keydown', swallow, options);
  window.addEventListener('keyup', ({ key }) => PRESSES.has(key) && held.abort(), options);
  setTimeout(() => held.abort(), HELD_KEY_MS);
}

export function usePopupKeys(
  box: RefObject<HTMLElement | null>,
  kind: PopupKind,
  onEscape?: () => void,
): void {
  const latest = useRef(onEscape);
  latest.current = onEscape;
  // A layout effect runs before the popup is painted, so that no key press is missed.
  useLayoutEffect(() => {
    const handler = popupKeyHandler({
      getBox: () => box.current,
      kind,
      onEscape: () => latest.current?.(),
    });
    mark(kind, 1);
    window.addEventListener('keydown', handler, true);
    window.addEventListener('keyup', handler, true);
    return () => {
      mark(kind, -1);
      window.removeEventListener('keydown', handler, true);
      window.removeEventListener('keyup', handler, true);
      swallowHeldKeys();
    };
  }, [box, kind]);
}
