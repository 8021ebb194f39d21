import type { MenuRow } from './messages.ts';
import type { PageLink } from './transport.ts';

/**
 * Draws the application's menus, since an app window has none. The page keeps its focus and selection, as with a system
 * menu. The text of this function is written into the document, so it must not use anything outside itself.
 */
export function showMenus(link: PageLink): void {
  const STYLE = `
    :host { all: initial; display: block; position: fixed; inset: 0; font-size: 13px; line-height: 1.45;
      font-family: inherit; }
    [role=menu] { position: fixed; min-width: 180px; max-height: calc(100% - 16px); overflow-y: auto;
      box-sizing: border-box; margin: 0; padding: 4px; cursor: default; user-select: none;
      color: var(--text-1, #eceef0); background: var(--ground-2, #1d1f22);
      border: 1px solid var(--line, #2c2f34); border-radius: var(--radius-button, 8px);
      box-shadow: var(--shadow-raised, 0 12px 32px #00000073); }
    [role^=menuitem] { display: flex; gap: 24px; align-items: center; min-height: 28px; padding: 0 10px 0 26px;
      border-radius: var(--radius-chip, 6px); position: relative; white-space: nowrap; }
    [role^=menuitem][data-on] { background: var(--ground-4, #30343a); }
    [aria-disabled=true] { color: var(--text-3, #6f757d); }
    [aria-checked=true]::before { content: '✓'; position: absolute; left: 9px; }
    span { flex: 1; }
    kbd { font: inherit; color: var(--text-3, #6f757d); }
    hr { border: 0; border-top: 1px solid var(--line, #2c2f34); margin: 4px 8px; }`;

  const host = document.createElement('div');
  host.popover = 'manual';
  const root = host.attachShadow({ mode: 'closed' });
  /** The open menus from the first to the deepest, each with its selected row. */
  let levels: { element: HTMLElement; rows: MenuRow[]; on: number }[] = [];
  let pointer = { x: 0, y: 0 };

  const close = () => {
    levels = [];
    host.remove();
  };
  const usable = (row: MenuRow) => row.enabled && (row.id !== undefined || row.rows !== undefined);

  function mark(level: number, index: number): void {
    for (const { element } of levels.splice(level + 1)) element.remove();
    levels[level]!.on = index;
    [...levels[level]!.element.children].forEach((child, at) => {
      child.toggleAttribute('data-on', at === index);
    });
  }

  function choose(level: number, index: number): void {
    const row = levels[level]?.rows[index];
    if (!row || !usable(row)) return;
    mark(level, index);
    if (row.rows) {
      const { right, top } = levels[level]!.element.children[index]!.getBoundingClientRect();
      open(row.rows, right, top - 5);
    } else {
      close();
      link.tell({ kind: 'command', id: row.id! });
    }
  }

  function open(rows: MenuRow[], x: number, y: number): void {
    const level = levels.length;
    const element = document.createElement('div');
    element.role = 'menu';
    rows.forEach((row, index) => {
      if (row.label === '') {
        element.append(document.createElement('hr'));
        return;
      }
      const item = document.createElement('div');
      item.role = row.checked ? 'menuitemradio' : 'menuitem';
      item.ariaChecked = String(row.checked);
      item.ariaDisabled = String(!usable(row));
      const label = document.createElement('span');
      label.textContent = row.label;
      const keys = document.createElement('kbd');
      keys.textContent = row.rows ? '›' : row.keys;
      item.append(label, keys);
      item.onpointerenter = () => (row.rows ? choose(level, index) : mark(level, usable(row) ? index : -1));
      item.onpointerup = () => choose(level, index);
      element.append(item);
    });
    root.append(element);
    levels.push({ element, rows, on: -1 });
    const { width, height } = element.getBoundingClientRect();
    // A submenu opens to the right of its parent, or to the left when there is no room.
    const parent = levels[level - 1]?.element.getBoundingClientRect();
    const left = x + width <= innerWidth - 8 ? x : parent ? parent.left - width : innerWidth - 8 - width;
    element.style.left = `${Math.max(8, left)}px`;
    element.style.top = `${Math.max(8, Math.min(y, innerHeight - 8 - height))}px`;
  }

  function step(by: number): void {
    const level = levels.length - 1;
    const { rows, on } = levels[level]!;
    for (let tries = 1, at = on; tries <= rows.length; tries += 1) {
      at = (at + by + rows.length) % rows.length;
      if (on < 0 && by < 0 && tries === 1) at = rows.length - 1;
      if (usable(rows[at]!)) {
        mark(level, at);
        return;
      }
    }
  }

  const KEYS: Record<string, () => void> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    ArrowRight: () => {
      const { rows, on } = levels.at(-1)!;
      if (rows[on]?.rows) {
        choose(levels.length - 1, on);
        step(1);
      }
    },
    ArrowLeft: () => {
      if (levels.length > 1) levels.pop()!.element.remove();
    },
    Enter: () => choose(levels.length - 1, levels.at(-1)!.on),
    Escape: close,
    F10: close,
  };

  link.on('menu', ({ rows, atPointer }) => {
    close();
    const style = document.createElement('style');
    style.textContent = STYLE;
    root.replaceChildren(style);
    // Only elements inside an open modal dialog can be clicked, so the menu is added there.
    ([...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body).append(host);
    host.showPopover();
    open(rows, atPointer ? pointer.x : 8, atPointer ? pointer.y : 8);
  });

  addEventListener(
    'contextmenu',
    (event) => {
      pointer = { x: event.clientX, y: event.clientY };
    },
    true,
  );
  addEventListener(
    'keydown',
    (event) => {
      if (levels.length === 0) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      KEYS[event.key]?.();
    },
    true,
  );
  addEventListener(
    'pointerdown',
    (event) => {
      if (levels.length > 0 && event.target === host && !isOnMenu(event)) {
        event.preventDefault();
        close();
      }
    },
    true,
  );
  // Keeps the focus in the page when the menu is clicked.
  host.addEventListener('mousedown', (event) => event.preventDefault());
  host.addEventListener('contextmenu', (event) => event.preventDefault());
  addEventListener('blur', close);
  addEventListener('resize', close);

  function isOnMenu(event: PointerEvent): boolean {
    return levels.some(({ element }) => {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      return (
        event.clientX >= left && event.clientX <= right && event.clientY >= top && event.clientY <= bottom
      );
    });
  }
}
