import type { CloseRequest } from '../types.ts';
import type { Shortcut } from './messages.ts';
import type { PageLink } from './transport.ts';

/**
 * Makes a browser page behave like an application's window. It blocks the browser's own shortcuts, menus and windows,
 * and reports events that only the page can notice. The text of this function is written into the document, so it must
 * not use anything outside itself.
 */
export function guardWindow(link: PageLink, isMac: boolean, shortcutsAtFirst: Shortcut[]): void {
  let shortcuts = shortcutsAtFirst;
  let left = false;

  /**
   * Prevents the browser's reaction to an event. `act` runs instead, unless the page handles the event. The page can't
   * tell that the event was prevented, and it may also stop it.
   */
  function claim(event: Event, act?: () => void): void {
    event.preventDefault();
    let handled = false;
    Object.defineProperties(event, {
      defaultPrevented: { get: () => handled },
      preventDefault: {
        value: () => {
          handled = true;
        },
      },
    });
    setTimeout(() => {
      if (!handled) act?.();
    });
  }

  const TEXT_KEYS =
    /^(Key[ACVXYZ]|Shift\+Key[VZ]|Delete|Insert|(Shift\+)?(Arrow\w+|Home|End|Backspace|Enter|NumpadEnter|(Control|Meta|Shift|Alt)(Left|Right)))$/;

  /** Whether the browser would react to this key: open a window or its task manager, print, search or reload. */
  function isBrowserKey(event: KeyboardEvent): boolean {
    if (/^F\d+$/.test(event.key) || (event.shiftKey && event.key === 'Escape')) return true;
    if (!isMac && event.altKey && /^(Arrow(Left|Right)|Home)$/.test(event.code)) return true;
    // On a Mac these keys hide the application, or all others.
    if (isMac && event.metaKey && event.code === 'KeyH') return false;
    return (
      (isMac ? event.metaKey : event.ctrlKey) &&
      !TEXT_KEYS.test((event.shiftKey ? 'Shift+' : '') + event.code)
    );
  }

  function isPressed(shortcut: Shortcut, event: KeyboardEvent): boolean {
    const main = isMac ? event.metaKey : event.ctrlKey;
    const ctrl = isMac && event.ctrlKey;
    // Shift is ignored for signs such as "+", since only some keyboards need it to type them.
    const shift = /^[a-z0-9]$|^.{2,}$/i.test(shortcut.key) ? event.shiftKey : shortcut.shift;
    return (
      (event.key.toLowerCase() === shortcut.key.toLowerCase() ||
        event.code === `Key${shortcut.key}` ||
        event.code === `Digit${shortcut.key}`) &&
      main === shortcut.main &&
      ctrl === shortcut.ctrl &&
      event.altKey === shortcut.alt &&
      shift === shortcut.shift
    );
  }

  /** How many milliseconds an input method gets to end its syllable after a command key. */
  const SYLLABLE_MS = 100;
  let afterSyllable: { code: string; timer: ReturnType<typeof setTimeout> } | null = null;

  /**
   * Repeats a command key when the syllable that the user is still writing has ended. The key itself belongs to the
   * input method, so the page ignores it, and saving in the middle of a Korean word did nothing.
   */
  function pressAfterSyllable(event: KeyboardEvent): void {
    event.preventDefault();
    event.stopImmediatePropagation();
    if (afterSyllable || event.repeat) return;
    const { code, ctrlKey, metaKey, shiftKey, altKey, target } = event;
    const key = /^(?:Key|Digit)(.)$/.exec(code)?.[1]?.toLowerCase() ?? event.key;
    const init = {
      key,
      code,
      ctrlKey,
      metaKey,
      shiftKey,
      altKey,
      bubbles: true,
      cancelable: true,
      composed: true,
    };
    const timer = setTimeout(() => {
      afterSyllable = null;
      target?.dispatchEvent(new KeyboardEvent('keydown', init));
    }, SYLLABLE_MS);
    afterSyllable = { code, timer };
  }

  function onKey(event: KeyboardEvent): void {
    if (event.isComposing) {
      if (isBrowserKey(event) && (isMac ? event.metaKey : event.ctrlKey)) pressAfterSyllable(event);
      return;
    }
    if (event.getModifierState('AltGraph')) return;
    // Some systems send the key again by themselves.
    if (event.code === afterSyllable?.code) {
      clearTimeout(afterSyllable.timer);
      afterSyllable = null;
    }
    const shortcut = shortcuts.find((each) => isPressed(each, event));
    if (shortcut) claim(event, () => link.tell({ kind: 'command', id: shortcut.id }));
    else if (event.key === 'F10' && !event.shiftKey) claim(event, () => link.tell({ kind: 'open-menu' }));
    else if (event.key !== 'F10' && isBrowserKey(event)) claim(event);
  }

  function onContextMenu(event: MouseEvent): void {
    const [target] = event.composedPath();
    const field = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement ? target : null;
    // Only text fields have a selection, unlike sliders and checkboxes.
    const isText = field !== null && !field.disabled && field.selectionStart !== null;
    const selectionText = isText
      ? field.value.slice(field.selectionStart!, field.selectionEnd!)
      : String(getSelection());
    const isEditable = isText || (target instanceof HTMLElement && target.isContentEditable);
    claim(event, () => link.tell({ kind: 'context-menu', isEditable, selectionText }));
  }

  function onClick(event: MouseEvent): void {
    const anchor = event
      .composedPath()
      .find((element) => element instanceof HTMLAnchorElement && element.href !== '') as
      | HTMLAnchorElement
      | undefined;
    const opensWindow =
      anchor?.target === '_blank' ||
      event.button === 1 ||
      event.shiftKey ||
      (isMac ? event.metaKey : event.ctrlKey);
    if (anchor && opensWindow && event.button < 2 && !anchor.download) {
      claim(event, () => link.tell({ kind: 'new-window', url: anchor.href }));
    }
  }

  // Zooms with the mouse wheel unless the page handles the gesture itself. It listens only while the key is held down,
  // because such a listener slows down normal scrolling.
  const onWheel = (event: WheelEvent) => {
    if (event.ctrlKey) {
      claim(event, () => link.tell({ kind: 'user-zoom', direction: event.deltaY < 0 ? 'in' : 'out' }));
    }
  };
  const watchWheel = (on: boolean) => {
    if (on) addEventListener('wheel', onWheel, { capture: true, passive: false });
    else removeEventListener('wheel', onWheel, { capture: true });
  };

  const place = () =>
    [screenX, screenY, outerWidth, outerHeight, screen.availWidth, screen.availHeight].join();
  let lastPlace = place();
  const lookAtPlace = () => {
    if (place() === lastPlace) return;
    lastPlace = place();
    link.tell({ kind: 'window-changed' });
  };
  // There is no event for a moved window, so its position is checked regularly.
  setInterval(lookAtPlace, 400);
  addEventListener('resize', lookAtPlace);
  document.addEventListener('visibilitychange', () => link.tell({ kind: 'window-changed' }));

  addEventListener('keydown', onKey, true);
  addEventListener('keydown', (event) => event.key === 'Control' && watchWheel(true), true);
  addEventListener('keyup', (event) => event.key === 'Control' && watchWheel(false), true);
  addEventListener('contextmenu', onContextMenu, true);
  addEventListener('click', onClick, true);
  addEventListener('auxclick', onClick, true);
  link.tell({ kind: 'focus', on: document.hasFocus() });
  addEventListener('focus', () => link.tell({ kind: 'focus', on: true }));
  addEventListener('blur', () => {
    watchWheel(false);
    link.tell({ kind: 'focus', on: false });
  });

  window.open = (url) => {
    if (url) link.tell({ kind: 'new-window', url: new URL(url, location.href).href });
    return null;
  };

  // Without this, a file dropped outside every drop area would replace the page.
  for (const name of ['dragover', 'drop'] as const) {
    addEventListener(name, (event) => {
      if (event.defaultPrevented) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    });
  }

  // Browsers discard messages that a page sends while it unloads. So the unloading is always cancelled first, the page
  // sends its last messages, and then the core closes or reloads it.
  addEventListener('beforeunload', (event) => {
    if (!left) event.preventDefault();
  });
  addEventListener(
    'pagehide',
    (event) => {
      if (left && event.isTrusted) event.stopImmediatePropagation();
    },
    true,
  );
  link.on('may-close', async ({ reason }) => {
    link.tell({ kind: 'close-heard' });
    const detail: CloseRequest = { reason, answers: [] };
    dispatchEvent(new CustomEvent('close-request', { detail }));
    const agreed = await Promise.all(detail.answers).catch(() => []);
    link.tell({ kind: 'close-answer', agrees: agreed.every(Boolean) });
  });
  link.on('unload', () => {
    left = true;
    dispatchEvent(new PageTransitionEvent('pagehide', { persisted: false }));
    // Waits until promises of the page have sent their messages.
    setTimeout(() => link.tell({ kind: 'unloaded' }));
  });

  link.on('shortcuts', (message) => {
    shortcuts = message.shortcuts;
  });
  link.on('notice', ({ id, title, body }) => {
    const notice = new Notification(title, { body });
    notice.onclick = () => link.tell({ kind: 'notice-click', id });
  });
}
