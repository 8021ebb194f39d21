import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Shell } from '#platform/types.ts';
import { createMainWindow, type MainWindowOptions } from './main-window.ts';

let userData: string;
beforeEach(() => {
  vi.useFakeTimers();
  userData = mkdtempSync(join(tmpdir(), 'main-window-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(userData, { recursive: true });
});

const UI = pathToFileURL('/app/ui/index.html').href;

/** Opens the window on a fake desktop that only records calls. */
function openWindow(options: Partial<MainWindowOptions> = {}) {
  const listeners = new Map<string, (...args: never[]) => void>();
  const on = (name: string, listener: (...args: never[]) => void) => void listeners.set(name, listener);
  const calls: string[] = [];
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push([name, ...args].join(' '));
  const bounds = { x: 0, y: 0, width: 1440, height: 920 };
  let url = UI;
  let isVisible = true;
  const win = {
    isDestroyed: () => false,
    isMaximized: () => false,
    isFullScreen: () => false,
    isMinimized: () => false,
    isVisible: () => isVisible,
    bounds: () => bounds,
    hide() {
      isVisible = false;
      note('hide')();
    },
    on,
    page: {
      on,
      url: () => url,
      zoomLevel: () => 0,
      setMuted: note('muted'),
      run: async () => {},
      reload: note('reload'),
      loadFile: async () => note('load')(),
      loadURL: async (address: string) => {
        url = address;
        note('load')(address.slice(0, 5));
      },
      onNewWindow: () => {},
    },
  };
  const createWindow = vi.fn(() => win);
  const shell = {
    appDir: '/app',
    getPath: () => userData,
    displays: {
      primary: () => ({ x: 0, y: 0, width: 1366, height: 728 }),
    },
    createWindow,
    quit: note('quit'),
    on,
  } as unknown as Shell;
  const main = createMainWindow({
    shell,
    brand: { flavor: 'pomka', productName: 'Name', shortName: 'Name' },
    channel: 'production',
    readBridge: () => '',
    devUiUrl: '',
    openExternal: async () => true,
    fontSteps: null,
    drafts: () => ({ areOn: () => false }),
    log: note('log'),
    onCrash: note('marker'),
    onLoadFailed() {},
    pushHidden: note('push hidden'),
    platform: 'linux',
    ...options,
  });
  main.open();
  const tell = (name: string, ...args: unknown[]) => listeners.get(name)!(...(args as never[]));
  calls.length = 0;
  return { main, createWindow, tell, taken: () => calls.splice(0) };
}

const isPrevented = (tell: (name: string, ...args: unknown[]) => void, name: string, ...args: unknown[]) => {
  const preventDefault = vi.fn();
  tell(name, ...args, { preventDefault });
  return preventDefault.mock.calls.length > 0;
};

test('the window comes back where it was, as far as the display allows, and is remembered when it closes', () => {
  writeFileSync(join(userData, 'window-state.json'), '{"width":1500,"height":700,"y":5}');
  const { createWindow, tell } = openWindow({
    channel: 'dev',
    brand: { flavor: 'church', productName: 'Name Church', shortName: '교회' },
  });
  expect(createWindow.mock.calls).toEqual([
    [
      expect.objectContaining({
        width: 1366,
        height: 700,
        title: '교회 Dev',
        pageArgs: ['--qx-flavor=church'],
      }),
    ],
  ]);
  expect(createWindow.mock.calls[0]).not.toHaveProperty('[0].y');
  expect(isPrevented(tell, 'close')).toBe(false);
  expect(JSON.parse(readFileSync(join(userData, 'window-state.json'), 'utf8'))).toMatchObject({
    width: 1440,
  });
});

test('only the own page may take its place in the window', () => {
  const { tell } = openWindow();
  const others = [
    UI.replace('index', 'other'),
    'https://site.invalid/',
    'file:///tmp/dropped.html',
    'data:text/html,',
  ];
  expect([UI, `${UI}?a=1#b`, ...others].map((url) => isPrevented(tell, 'navigate', url))).toEqual([
    false,
    false,
    true,
    true,
    true,
    true,
  ]);
});

test('a page that dies is loaded again, but not over and over', () => {
  const { tell, taken } = openWindow();
  const crash = (reason = 'crashed') => {
    tell('gone', { reason, exitCode: 5 });
    vi.advanceTimersByTime(300);
    return taken();
  };
  expect(crash('clean-exit')).toEqual([]);
  expect(crash()).toEqual(['log crash render-gone crashed 5', 'marker', 'reload']);
  vi.advanceTimersByTime(10_000);
  expect(crash()).toContain('load data:');
  vi.advanceTimersByTime(20_000);
  expect(crash()).toContain('reload');
});

test('a white first page after a refused keychain is loaded once more', () => {
  const { main, taken } = openWindow();
  main.noteSealError('decrypt: no');
  main.noteSealError('decrypt: no');
  vi.advanceTimersByTime(1500);
  expect(taken()).toEqual([
    'log auth secret store: decrypt: no',
    'log auth 키체인 뒤 빈 첫 화면 — 다시 싣기',
    'load',
  ]);
  const loaded = openWindow();
  loaded.tell('loaded');
  loaded.main.noteSealError('decrypt: no');
  vi.advanceTimersByTime(1500);
  expect(loaded.taken()).toEqual(['log auth secret store: decrypt: no']);
});

test('on macOS the window hides while automatic drafts need its page, unless the user quits or closes it again', () => {
  const drafts = () => ({ areOn: () => true });
  expect(isPrevented(openWindow({ drafts }).tell, 'close')).toBe(false);
  const { tell, taken } = openWindow({ drafts, platform: 'darwin' });
  expect(isPrevented(tell, 'close')).toBe(false);
  tell('loaded');
  expect(isPrevented(tell, 'close')).toBe(true);
  expect(taken()).toEqual(['muted true', 'push hidden', 'hide', 'log window hidden']);
  expect(isPrevented(tell, 'close')).toBe(false);
  const quitting = openWindow({ drafts, platform: 'darwin' });
  quitting.tell('before-quit');
  expect(isPrevented(quitting.tell, 'close')).toBe(false);
});
