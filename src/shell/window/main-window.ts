import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import {
  isMainUiUrl,
  shouldReloadAfterCrash,
  shouldReloadAfterSealError,
} from '#diagnostics/crash-marker.ts';
import type { Shell, Win } from '#platform/types.ts';
import type { Brand } from '#shared/brand.ts';
import type { OpenExternal } from '../external-opener.ts';
import type { FontSteps } from './font-step-controller.ts';
import { contextMenuTemplate } from './menus.ts';
import {
  type Bounds,
  fitWindow,
  fitWindowToWorkArea,
  WINDOW_DEFAULT_HEIGHT,
  WINDOW_DEFAULT_WIDTH,
  WINDOW_MIN_HEIGHT,
  WINDOW_MIN_WIDTH,
} from './window-fit.ts';
import { readWindowState, writeWindowState } from './window-state.ts';

/** Background colour of the page, so that the window doesn't flash while the page loads. */
const BACKGROUND = '#0f1011';
const RELOAD_AFTER_CRASH_MS = 300;
const RELOAD_AFTER_SEAL_ERROR_MS = 1500;

/** What the window needs to know about automatic drafts, which are made in its page. */
export interface WindowDrafts {
  /** True when a channel has drafts switched on and the signed-in user has agreed. */
  areOn(): boolean;
}

export interface MainWindowOptions {
  shell: Shell;
  brand: Pick<Brand, 'flavor' | 'productName' | 'shortName'>;
  /** Release channel of the build. */
  channel: string;
  readBridge(): string;
  /** Address of the page's development server. Empty when there is none. */
  devUiUrl: string;
  openExternal: OpenExternal;
  fontSteps: FontSteps | null;
  drafts(): WindowDrafts;
  log(kind: string, message: string): void;
  onCrash(): void;
  onLoadFailed(error: unknown): void;
  /** Tells the page that it is hidden and continues in the background. */
  pushHidden(): void;
  platform?: NodeJS.Platform;
  now?: () => number;
}

/** Returns the addresses of the application's own page. No other page may call the core or be shown in the window. */
export function ownPagesOf(appDir: string, devUiUrl: string): string[] {
  return [pathToFileURL(join(appDir, 'ui', 'index.html')).href, ...(devUiUrl ? [devUiUrl] : [])];
}

/** Manages the only visible window, from its opening until the application ends. */
export function createMainWindow(options: MainWindowOptions) {
  const { shell, brand, devUiUrl, fontSteps, log, platform = process.platform, now = Date.now } = options;
  const isMac = platform === 'darwin';
  const ownPages = ownPagesOf(shell.appDir, devUiUrl);
  const statePath = () => join(shell.getPath('userData'), 'window-state.json');

  let mainWindow: Win | null = null;
  let wasOpened = false;
  let isQuitting = false;
  let isUpdating = false;
  let uiLoaded = false;
  let lastCrashReloadAt: number | null = null;
  let sealReloaded = false;
  const sealErrors = new Set<string>();

  shell.on('before-quit', () => {
    isQuitting = true;
  });

  const live = () => (mainWindow && !mainWindow.isDestroyed() ? mainWindow : null);
  const save = () => writeWindowState(statePath(), mainWindow);

  const workAreaFor = ({ x, y, width, height }: Bounds) => {
    try {
      return x === undefined || y === undefined
        ? shell.displays.primary()
        : shell.displays.matching({ x, y, width, height });
    } catch {
      return null;
    }
  };

  const loadUi = (win: Win) =>
    devUiUrl ? win.page.loadURL(devUiUrl) : win.page.loadFile(join(shell.appDir, 'ui', 'index.html'));

  /** Hides the window instead of closing it, because automatic drafts are made in its page. */
  const hide = (win: Win) => {
    win.page.setMuted(true);
    options.pushHidden();
    win.hide();
    log('window', 'hidden');
  };

  const recover = (win: Win, details: { reason: string; exitCode: number }) => {
    if (details.reason === 'clean-exit') return;
    log('crash', `render-gone ${details.reason} ${details.exitCode}`);
    options.onCrash();
    const reloads = shouldReloadAfterCrash(lastCrashReloadAt, now());
    if (reloads) lastCrashReloadAt = now();
    setTimeout(() => {
      if (win.isDestroyed()) return;
      if (reloads) win.page.reload();
      else win.page.loadURL(crashAgainPage(brand.shortName)).catch(() => {});
    }, RELOAD_AFTER_CRASH_MS);
  };

  /** Opens the window. Its page loads after `served` has resolved, if given. */
  const open = (served?: Promise<unknown>) => {
    const state = readWindowState(statePath());
    const wanted: Bounds = {
      width: state?.width ?? WINDOW_DEFAULT_WIDTH,
      height: state?.height ?? WINDOW_DEFAULT_HEIGHT,
      x: state?.x,
      y: state?.x === undefined ? undefined : state.y,
    };
    const { x, y, width, height } = fitWindowToWorkArea(wanted, workAreaFor(wanted));
    const title = options.channel === 'dev' ? `${brand.shortName} Dev` : brand.shortName;
    const win = shell.createWindow({
      width,
      height,
      ...(x !== undefined && { x, y }),
      minWidth: WINDOW_MIN_WIDTH,
      minHeight: WINDOW_MIN_HEIGHT,
      title,
      appName: brand.productName,
      background: BACKGROUND,
      show: true,
      bridge: options.readBridge(),
      pageArgs: brand.flavor === 'pomka' ? [] : [`--qx-flavor=${brand.flavor}`],
    });
    mainWindow = win;
    wasOpened = true;
    const { page } = win;
    if (state?.maximized) win.maximize();

    page.on('context-menu', (under) => {
      const items = contextMenuTemplate(under);
      shell.popupMenu(fontSteps?.contextItems(items) ?? items, win);
    });
    page.on('loaded', () => {
      uiLoaded = isMainUiUrl(page.url(), devUiUrl);
      // The loaded page sets its own title, which belongs to the edition that it was built for, so it is replaced.
      if (uiLoaded) page.run(`document.title = ${JSON.stringify(title)}`).catch(() => {});
      if (fontSteps) return fontSteps.restore(state?.zoomLevel ?? 0);
      // The stored zoom is read again, because the user may have changed it since the start.
      const zoomLevel = readWindowState(statePath())?.zoomLevel ?? 0;
      if (zoomLevel !== 0) page.setZoomLevel(zoomLevel);
      // Some systems report their displays only once a window is open.
      fitWindow(win, workAreaFor(win.bounds()));
    });
    page.on('user-zoom', save);
    page.on('gone', (details) => recover(win, details));
    page.on('navigate', (url, event) => {
      if (!ownPages.includes(url.replace(/[?#].*$/, ''))) event.preventDefault();
    });
    page.onNewWindow((url) => {
      options.openExternal(url, 'window-open').catch(() => {});
    });

    win.on('close', (event) => {
      save();
      // Quit in the Dock arrives as a close event. So closing an invisible window means that the user wants to quit.
      const isOutOfSight = win.isMinimized() || !win.isVisible();
      const isMeant = !isMac || isQuitting || isUpdating || isOutOfSight;
      // The window is only kept when its page has loaded and automatic drafts are switched on.
      if (isMeant || !uiLoaded || !options.drafts().areOn()) return;
      event.preventDefault();
      hide(win);
    });
    win.on('show', () => page.setMuted(false));
    win.on('resized', save);
    win.on('moved', save);
    win.on('closed', () => {
      mainWindow = null;
      // Hidden windows might continue working, but the user could neither see nor stop them.
      if (!isMac && !isQuitting) shell.quit();
    });

    const load = () => loadUi(win).catch(options.onLoadFailed);
    // The reason why a window couldn't open is only reported to the code that loads its page.
    const closed = new Promise<void>((done) => win.on('closed', done));
    if (served) void Promise.race([served, closed]).then(load);
    else void load();
    if (devUiUrl) page.toggleInspector();
  };

  return {
    window: live,
    wasOpened: () => wasOpened,
    open,
    save,

    /** Brings the window to the front. Returns whether there is one. */
    show(): boolean {
      const win = live();
      if (win?.isMinimized()) win.restore();
      win?.show();
      win?.focus();
      return win !== null;
    },

    /** While an update is being installed, closing the window really closes it instead of hiding it. */
    setUpdating(updating: boolean): void {
      isUpdating = updating;
    },

    /** Logs an error of the system's secret store once. Called by the code that encrypts the sign-in. */
    noteSealError(why: string): void {
      if (!sealErrors.has(why)) {
        sealErrors.add(why);
        log('auth', `secret store: ${why}`);
      }
      if (sealReloaded) return;
      setTimeout(() => {
        const win = live();
        const url = win?.page.url() ?? '';
        if (!shouldReloadAfterSealError({ reloaded: sealReloaded, hasWindow: win !== null, uiLoaded, url }))
          return;
        sealReloaded = true;
        log('auth', '키체인 뒤 빈 첫 화면 — 다시 싣기');
        loadUi(win!).catch(() => {});
      }, RELOAD_AFTER_SEAL_ERROR_MS);
    },
  };
}

/** Shown when the page crashes again immediately. It has no script, so nothing in it can fail. */
function crashAgainPage(title: string): string {
  const page = `<!doctype html>
<html lang="ko">
<meta charset="utf-8">
<meta name="google" content="notranslate">
<title>${title.replace(/[<&]/g, '')}</title>
<body style="display:grid;place-content:center;height:100vh;margin:0;text-align:center;color:#eceef0;background:${BACKGROUND};font:15px/1.8 system-ui,sans-serif">
<p><b>앱 화면이 또 멈췄어요</b><br>앱을 끄고 다시 켜 주세요. 만들던 작업은 마지막으로 저장한 데까지 남아 있어요.</p>
</body>
</html>`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
}
