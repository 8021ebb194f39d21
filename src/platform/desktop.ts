import { accessSync, constants } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { type BrowserOptions, startBrowser } from './browser/browser.ts';
import { findBrowser } from './browser/find-browser.ts';
import { createHiddenWindows } from './browser/hidden-windows.ts';
import { createMainWindow, type OwnWindow } from './browser/main-window.ts';
import { createMenus } from './browser/menus.ts';
import type { HostHook } from './browser/request-filter.ts';
import { createScreens } from './browser/screens.ts';
import { createWebSession } from './browser/web-session.ts';
import { DesktopError } from './desktop-error.ts';
import { LANES } from './server/connection.ts';
import { createKeptValues, type KeptValues } from './server/kept-values.ts';
import { type PageServer, startPageServer } from './server/page-server.ts';
import { createProcessShell } from './shell.ts';
import { createDesktopNotices } from './system/desktop-notices.ts';
import { createDialogFolders } from './system/dialog-folders.ts';
import { createOs } from './system/os.ts';
import { createSecrets, fileKeyStore, systemKeyStore } from './system/secrets.ts';
import type { Desktop, MediaHandler, RequestHandler, Shell, WindowOptions } from './types.ts';
import { createUpdaterComponent } from './update/updater-component.ts';

/**
 * Switches for hidden windows. Only they detect faces and text. They draw into files, so their colours must not depend
 * on the screen.
 */
const HIDDEN_ARGS = ['--enable-blink-features=FaceDetector,TextDetector', '--force-color-profile=srgb'];

/** The folder for all browser data, inside the user-data folder. It is created with the first window. */
const BROWSER_DIR = 'browser';

interface DesktopOptions {
  /** The folder with the core's code, `ui/` and `assets/`. */
  appDir: string;
  name: string;
  version: string;
  argv?: readonly string[];
  env?: Readonly<Record<string, string | undefined>>;
  /**
   * Allows environment variables to request a window without a display or a debugging port. Always off in an installed
   * application.
   */
  checksAllowed?: boolean;
  /** Called with the browser address of the first visible page after it has loaded. */
  onPageUp?(address: string): void;
}

/** The desktop layer, based on an installed browser. No browser code is loaded or started before the first window. */
export function createDesktop(options: DesktopOptions): Desktop {
  const { appDir, argv = process.argv, env = process.env } = options;
  // Without a UTF-8 locale, as in a start by a service, the browser can't open dropped files with Korean names.
  const locale = env.LC_ALL || env.LC_CTYPE || env.LANG || '';
  if (process.platform === 'linux' && !/utf-?8/i.test(locale)) process.env.LC_ALL = 'C.UTF-8';
  const windows = new Set<OwnWindow>();
  const handlers = new Map<string, RequestHandler>();
  const hooks: HostHook[] = [];
  const webSessions: { close(): Promise<void> }[] = [];
  const screens = createScreens();
  let media: MediaHandler | null = null;
  let pageServer: Promise<PageServer> | null = null;
  let kept: KeptValues | undefined;
  let main: OwnWindow | undefined;
  let tellBegun = () => {};
  const browserBegun = new Promise<void>((done) => {
    tellBegun = done;
  });

  const processShell = createProcessShell(
    {
      ...options,
      argv,
      env,
      async close() {
        await Promise.all([kept?.idle(), ...[hiddenWindows, ...webSessions].map((each) => each.close())]);
        (await pageServer)?.close();
      },
    },
    windows,
  );
  const isCheck = (name: string) =>
    options.checksAllowed === true && !processShell.isPackaged && env[name] === '1';
  const isHeadless = isCheck('QX_DESKTOP_HEADLESS');
  const profileDir = () => join(processShell.getPath('userData'), BROWSER_DIR);

  const server = () => {
    pageServer ??= (async () => {
      await mkdir(profileDir(), { recursive: true }).catch((error) => {
        throw new DesktopError('no-place', error);
      });
      return startPageServer({
        appDir,
        portFile: join(profileDir(), 'page-port'),
        lanes: LANES,
        media: () => media,
      });
    })();
    return pageServer;
  };

  const answer = (event: Parameters<RequestHandler>[0], channel: string, args: unknown[]) => {
    const handler = handlers.get(channel);
    if (!handler) throw new Error(`Nobody answers "${channel}"`);
    return handler(event, ...args);
  };

  function start(visible: boolean, args: string[], own: Partial<BrowserOptions> = {}) {
    const executablePath = findBrowser({
      platform: process.platform,
      env,
      home: homedir(),
      exists: isProgram,
    });
    if (!executablePath) throw new DesktopError('no-browser');
    return startBrowser({
      executablePath,
      profileDir: visible ? profileDir() : join(profileDir(), 'hidden-pages'),
      headless: !visible || isHeadless,
      debugPort: visible && isCheck('QX_DESKTOP_DEBUG_PORT'),
      args: [...processShell.switches(), ...args],
      onGpuGone: (exitCode) => processShell.events.emit('gpu-gone', exitCode),
      onBegun: tellBegun,
      ...own,
    });
  }

  const hiddenWindows = createHiddenWindows({
    appDir,
    server,
    answer,
    start: async () => start(false, HIDDEN_ARGS),
  });

  function createWindow(wanted: WindowOptions): OwnWindow {
    const win = wanted.show ? openMainWindow(wanted) : hiddenWindows.create(wanted);
    windows.add(win);
    win.on('closed', () => {
      tellBegun();
      windows.delete(win);
      if (main === win) main = undefined;
      if (windows.size > 0 || processShell.isQuitting()) return;
      if (processShell.events.has('window-all-closed')) processShell.events.emit('window-all-closed');
      else processShell.quit();
    });
    return win;
  }

  function openMainWindow(window: WindowOptions): OwnWindow {
    if (main) throw new Error('There is one visible window at a time');
    const needsDisplay = process.platform === 'linux' && !isHeadless;
    if (needsDisplay && !env.DISPLAY && !env.WAYLAND_DISPLAY) throw new DesktopError('no-display');
    kept ??= createKeptValues(join(profileDir(), 'kept-values.json'));
    main = createMainWindow({
      window,
      appDir,
      profileDir: profileDir(),
      server,
      kept,
      answer,
      shortcuts: menus.shortcuts,
      screens,
      hooks,
      start: async (args) => start(true, isHeadless ? [...args, '--screen-info={1920x1080}'] : args),
      startTrial: async () => start(false, [], { profileDir: join(profileDir(), 'trial') }),
      hear(message, win) {
        if (message.kind === 'command') menus.run(message.id, win);
        else if (message.kind === 'notice-click') os.clickNotice(message.id);
        else if (message.kind === 'raise-dialog') os.raiseDialog();
        else if (message.kind === 'open-menu') {
          win.page.connection.send({ kind: 'menu', rows: menus.drawBar(), atPointer: false });
        }
      },
      openDialog: os.openDialog,
      onPageUp: (address) => options.onPageUp?.(address),
    });
    return main;
  }

  const shell: Shell = {
    ...processShell,
    windows: () => [...windows],
    browserBegun: () => browserBegun,
    createWindow,
    createWebSession(wanted) {
      const ownDir = () => join(profileDir(), wanted.partition);
      const session = createWebSession(wanted, async ({ args, blocksPopups }) =>
        start(false, args, { profileDir: ownDir(), blocksPopups }),
      );
      webSessions.push(session);
      return session;
    },
    displays: screens,
    setMenu(template) {
      const shortcuts = menus.setBar(template);
      main?.page.connection.send({ kind: 'shortcuts', shortcuts });
    },
    popupMenu(template, win) {
      const owner = [...windows].find((each) => each === win);
      owner?.page.connection.send({ kind: 'menu', rows: menus.draw(template), atPointer: true });
    },
    async gpu() {
      const info = await main?.gpu();
      const devices = (info?.devices ?? []).map(({ vendorId, deviceId, driverVersion }, at) => ({
        vendorId,
        deviceId,
        // The first device in the list is the one in use.
        active: at === 0,
        driverVersion,
      }));
      return { features: info?.featureStatus ?? {}, devices };
    },
  };
  const menus = createMenus(() => shell, process.platform === 'darwin');
  const hasNotifier = process.platform === 'linux' && !isHeadless;
  const os = createOs({
    hooks,
    tellDesktop: hasNotifier ? createDesktopNotices(join(appDir, 'ui', 'icon.svg')) : undefined,
    mainWindow: () => main,
    dialogFolders: () => createDialogFolders(join(profileDir(), 'dialog-folders.json'), shell.getPath),
    secrets: createSecrets(() =>
      shell.hasSwitch('use-mock-keychain')
        ? fileKeyStore(join(shell.getPath('userData'), 'mock-keychain'))
        : systemKeyStore(processShell.name()),
    ),
  });

  if (shell.isPackaged) os.updater = createUpdaterComponent({ shell, argv });

  return {
    shell,
    os,
    requests: {
      handle(channel, handler) {
        if (handlers.has(channel)) throw new Error(`"${channel}" has a handler already`);
        handlers.set(channel, handler);
      },
      remove: (channel) => void handlers.delete(channel),
    },
    serveMedia(handler) {
      media = handler;
    },
  };
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
