import type { MenuRow, Shortcut } from '../page/messages.ts';
import type { MenuItem, Shell } from '../types.ts';
import type { OwnWindow } from './main-window.ts';

interface Role {
  /** The default shortcut. It isn't needed for editing commands, since text fields already have theirs. */
  keys?: string;
  /** The shortcut on a Mac, where it differs. */
  macKeys?: string;
  run(win: OwnWindow, shell: Shell): void;
}

const zoomBy = (step: number) => (win: OwnWindow) => win.page.setZoomLevel(win.page.zoomLevel() + step);

/** The standard commands by their role's name in lower case. Roles that exist only on macOS are absent. */
const ROLES: Record<string, Role> = {
  quit: { keys: 'CmdOrCtrl+Q', run: (_, shell) => shell.quit() },
  undo: { run: (win) => win.page.edit('undo') },
  redo: { run: (win) => win.page.edit('redo') },
  cut: { run: (win) => win.page.edit('cut') },
  copy: { run: (win) => win.page.edit('copy') },
  paste: { run: (win) => win.page.edit('paste') },
  pasteandmatchstyle: { run: (win) => win.page.edit('pastePlain') },
  delete: { run: (win) => win.page.edit('delete') },
  selectall: { run: (win) => win.page.edit('selectAll') },
  reload: { keys: 'CmdOrCtrl+R', run: (win) => win.page.reload() },
  forcereload: { keys: 'CmdOrCtrl+Shift+R', run: (win) => win.page.reload(true) },
  resetzoom: { keys: 'CmdOrCtrl+0', run: (win) => win.page.setZoomLevel(0) },
  zoomin: { keys: 'CmdOrCtrl+Plus', run: zoomBy(0.5) },
  zoomout: { keys: 'CmdOrCtrl+-', run: zoomBy(-0.5) },
  togglefullscreen: {
    keys: 'F11',
    macKeys: 'Ctrl+Cmd+F',
    run: (win) => win.setFullScreen(!win.isFullScreen()),
  },
  toggledevtools: {
    keys: 'CmdOrCtrl+Shift+I',
    macKeys: 'Alt+Cmd+I',
    run: (win) => win.page.toggleInspector(),
  },
  minimize: { keys: 'CmdOrCtrl+M', run: (win) => win.enter('minimized') },
  zoom: { run: (win) => win.enter(win.isMaximized() ? 'normal' : 'maximized') },
  close: { keys: 'CmdOrCtrl+W', run: (win) => win.close() },
};

/** Roles of a menu bar that have no meaning in a browser's window. */
const WITHOUT_EFFECT = ['about', 'hide', 'hideothers', 'unhide', 'front'];

const roleOf = (item: MenuItem) => ROLES[item.role?.toLowerCase() ?? ''];

function parseKeys(keys: string, id: number, isMac: boolean): Shortcut | null {
  if (keys === '') return null;
  // The key "+" is written as a word, because "+" separates the parts of a shortcut.
  const parts = keys.split('+');
  const key = parts.pop()!;
  const held = new Set(parts.map((part) => part.toLowerCase()));
  const main = ['cmdorctrl', 'commandorcontrol', isMac ? 'command' : 'control', isMac ? 'cmd' : 'ctrl'];
  return {
    id,
    key: key.toLowerCase() === 'plus' ? '+' : key,
    main: main.some((name) => held.has(name)),
    ctrl: isMac && (held.has('ctrl') || held.has('control')),
    alt: held.has('alt') || held.has('option'),
    shift: held.has('shift'),
  };
}

function writeKeys({ key, main, ctrl, alt, shift }: Shortcut, isMac: boolean): string {
  const names = isMac
    ? [ctrl && '⌃', alt && '⌥', shift && '⇧', main && '⌘', key]
    : [main && 'Ctrl', alt && 'Alt', shift && 'Shift', key];
  return names.filter(Boolean).join(isMac ? '' : '+');
}

/** Converts menu templates to rows and shortcuts for the page, and runs the command that the user chooses. */
export function createMenus(shell: () => Shell, isMac: boolean) {
  const keysOf = (item: MenuItem) => {
    const { keys = '', macKeys = keys } = roleOf(item) ?? {};
    return item.accelerator ?? (isMac ? macKeys : keys);
  };

  const commands = new Map<number, MenuItem>();
  /** The ids of the commands in the menu that was shown last. Only one menu is open at a time. */
  const drawn: number[] = [];
  let bar: MenuItem[] = [];
  let shortcuts: Shortcut[] = [];
  let lastId = 0;

  const number = (item: MenuItem) => {
    lastId += 1;
    commands.set(lastId, item);
    return lastId;
  };

  const numberDrawn = (item: MenuItem) => {
    const id = number(item);
    drawn.push(id);
    return id;
  };

  function draw(items: readonly MenuItem[]): MenuRow[] {
    for (const id of drawn.splice(0)) commands.delete(id);
    return rowsOf(items);
  }

  function allItems(items: readonly MenuItem[]): MenuItem[] {
    return items.flatMap((item) => [item, ...allItems(item.submenu ?? [])]);
  }

  function rowsOf(items: readonly MenuItem[]): MenuRow[] {
    const shown = items.filter(
      ({ visible, role }) => visible !== false && !WITHOUT_EFFECT.includes(role?.toLowerCase() ?? ''),
    );
    const rows = shown.map((item): MenuRow => {
      const keys = parseKeys(keysOf(item), 0, isMac);
      return {
        id: item.submenu || item.type === 'separator' ? undefined : numberDrawn(item),
        label: item.type === 'separator' ? '' : (item.label ?? ''),
        keys: keys ? writeKeys(keys, isMac) : '',
        enabled: item.enabled !== false,
        checked: item.checked === true,
        rows: item.submenu && rowsOf(item.submenu),
      };
    });
    // Removes separators that have no items beside them, since some items may be left out.
    return rows.filter(
      ({ label }, at) => label !== '' || (at > 0 && at < rows.length - 1 && rows[at - 1]!.label !== ''),
    );
  }

  return {
    setBar(template: MenuItem[]): Shortcut[] {
      bar = template;
      for (const { id } of shortcuts) commands.delete(id);
      shortcuts = allItems(template)
        .filter((item) => item.enabled !== false && !item.submenu)
        .flatMap((item) => {
          const keys = keysOf(item);
          return keys ? (parseKeys(keys, number(item), isMac) ?? []) : [];
        });
      return shortcuts;
    },
    shortcuts: () => shortcuts,
    drawBar: () => draw(bar),
    draw,
    run(id: number, win: OwnWindow): void {
      const item = commands.get(id);
      if (item?.click) item.click();
      else if (item) roleOf(item)?.run(win, shell());
    },
  };
}
