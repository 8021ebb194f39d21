import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Protocol } from 'puppeteer-core';
import { createEvents } from '../events.ts';
import type { WindowNews } from '../page/messages.ts';
import type { KeptValues } from '../server/kept-values.ts';
import type { PageServer } from '../server/page-server.ts';
import type { CloseReason, Os, Win, WindowOptions, WinEvents } from '../types.ts';
import { openingHost, windowClassOf } from '../window-class.ts';
import type { RunningBrowser } from './browser.ts';
import { answerFileFields } from './file-fields.ts';
import { createHelperExtension, ICON_SCRIPT, type Notice } from './helper-extension.ts';
import { createPage, type OwnPage, type PageOptions, type Tab } from './page.ts';
import { createPageZoom } from './page-zoom.ts';
import { createPlacement, type WindowTab } from './placement.ts';
import { filterRequests, type HostHook } from './request-filter.ts';
import type { Screens } from './screens.ts';

/** What the application's pages may do without asking the user. */
const PERMISSIONS: Protocol.Browser.PermissionType[] = [
  'audioCapture',
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
  'localFonts',
  'notifications',
];

/**
 * How long an announced navigation counts, in milliseconds. A link is announced just before the page is asked whether
 * it may be left, but some links are never followed. This doesn't apply to reloads.
 */
const ANNOUNCED_MS = 1000;
const CLOSE_MS = 5000;

export interface OwnWindow extends Win {
  readonly page: OwnPage;
  /**
   * Asks the listeners and the page, lets the page save, and then closes the window. Returns false when one of them
   * prevented it.
   */
  askToClose(options?: { pageAgreed: boolean }): Promise<boolean>;
  /**
   * Asks only the page. If the page objects, the window comes to the front, so that the user sees the page's question.
   */
  pageAgrees(reason: CloseReason): Promise<boolean>;
  enter(state: 'normal' | 'minimized' | 'maximized'): void;
  showNotice(notice: Notice): Promise<void>;
  gpu(): Promise<Protocol.SystemInfo.GPUInfo | null>;
  /** Resolves when the window and its browser have ended. */
  readonly ended: Promise<void>;
}

interface MainWindowOptions {
  window: WindowOptions;
  appDir: string;
  profileDir: string;
  start(args: string[]): Promise<RunningBrowser>;
  startTrial(): Promise<RunningBrowser>;
  server(): Promise<PageServer>;
  kept: KeptValues;
  answer: PageOptions['answer'];
  shortcuts: PageOptions['shortcuts'];
  screens: Screens;
  hooks: readonly HostHook[];
  hear(news: WindowNews, win: OwnWindow): void;
  openDialog: Os['openDialog'];
  /** Called with the page's address in the browser after its first load. */
  onPageUp(address: string): void;
}

/** The visible window. It has its own browser, which ends together with it. */
export function createMainWindow(options: MainWindowOptions): OwnWindow {
  const { window: wanted, screens } = options;
  const events = createEvents<WinEvents>();
  let focused = false;
  let isMuted = false;
  let destroyed = false;
  let closing: Promise<boolean> | null = null;
  let openingUrl = '';

  const started = start();
  const tab = started.then(({ tab }) => tab);
  const placement = createPlacement({ tab, wanted, events, screens });

  let markEnded = () => {};
  const ended = new Promise<void>((done) => {
    markEnded = done;
  });

  async function start() {
    const { appName = 'app' } = wanted;
    const server = await options.server();
    const icon = await readFile(join(options.appDir, 'ui', 'icon.svg'), 'base64').catch(() => '');
    openingUrl = server.open(
      openingHost(appName),
      `<!doctype html><meta charset="utf-8"><title>${escapeText(wanted.title)}</title>
<link rel="icon" href="data:image/svg+xml;base64,${icon}"><body style="background:${escapeText(wanted.background ?? '')}">`,
    );
    const args = [
      `--app=${openingUrl}`,
      `--window-size=${wanted.width},${wanted.height}`,
      '--autoplay-policy=no-user-gesture-required',
      // Without dark mode the window would be white until the page appears.
      '--force-dark-mode',
    ];
    args.push(`--class=${windowClassOf(appName)}`);
    if (wanted.x !== undefined && wanted.y !== undefined) {
      args.push(`--window-position=${wanted.x},${wanted.y}`);
    }
    const { browser, session: whole } = await options.start(args);
    // The connection closes earlier, but the browser still writes the page's stored data until its process ends.
    browser.process()?.once('exit', () => {
      // The user quit the browser itself or it crashed, so the listeners couldn't be asked before.
      if (!closing && !destroyed) events.ask('close');
      finish();
      markEnded();
    });
    const target = await browser.waitForTarget((each) => each.type() === 'page');
    const session = await target.createCDPSession();
    const { targetInfo } = await session.send('Target.getTargetInfo');
    const { windowId } = await session.send('Browser.getWindowForTarget');
    const tab: WindowTab = { session, browser: whole, targetId: targetInfo.targetId, windowId };
    watch(tab);
    await Promise.all([
      session.send('Page.enable'),
      whole.send('Browser.grantPermissions', { origin: server.origin, permissions: PERMISSIONS }),
      filterRequests(session, tab.targetId, { hooks: options.hooks, mayNavigate: letPass }),
      screens.refresh(session),
      answerFileFields(session, options.openDialog, () =>
        page.connection.send({ kind: 'modal', on: false, fault: 'not-taken' }),
      ),
    ]);
    return {
      tab,
      browser,
      helper: createHelperExtension(browser, {
        dir: join(options.profileDir, 'helper'),
        name: wanted.title,
        onNoticeClick: (id) => options.hear({ kind: 'notice-click', id }, win),
      }),
    };
  }

  function watch({ session, browser, targetId }: Tab): void {
    /** The navigation for which the page is asked whether it may be left. Without one, the window is being closed. */
    let announced: { at: number; url: string; type: string } | null = null;
    const announce = (url: string, type: string) => {
      announced = { at: Date.now(), url, type };
    };
    session.on('Page.frameRequestedNavigation', (event) => {
      if (event.frameId === targetId) announce(event.url, event.reason);
    });
    session.on('Page.frameStartedNavigating', (event) => {
      if (event.frameId === targetId) announce(event.url, event.navigationType);
    });
    for (const arrived of ['Page.frameNavigated', 'Page.navigatedWithinDocument'] as const) {
      session.on(arrived, () => {
        announced = null;
      });
    }
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      const isReload = announced?.type.startsWith('reload');
      const navigation =
        announced && (isReload || Date.now() - announced.at < ANNOUNCED_MS) ? announced : null;
      announced = null;
      const accept = page.hasLeft();
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
      if (accept) return;
      if (!navigation) void askToClose();
      else if (isReload) page.reload();
      else if (!navigation.type.startsWith('history') && mayNavigate(navigation.url)) {
        page.loadURL(navigation.url).catch(() => {});
      }
    });
    browser.on('Target.targetCreated', ({ targetInfo }) => {
      const { type, url, openerId } = targetInfo;
      if (type !== 'page' || targetInfo.targetId === targetId || url.startsWith('devtools:')) return;
      browser.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(() => {});
      if (openerId === targetId) page.newWindow(url);
    });
    // A page that can't ask, because it is still loading or has crashed, closes at once. On macOS the browser then stays
    // open without a window, and the core with it.
    browser.on('Target.targetDestroyed', (gone) => {
      if (gone.targetId === targetId && !closing && !destroyed) void shut();
    });
  }

  function mayNavigate(url: string): boolean {
    return page.isLoading() || page.events.ask('navigate', page.nameOf(url));
  }

  /** Decides whether the browser may load the window's next document. */
  function letPass(url: string): boolean {
    if (url === openingUrl) return true;
    const passes = mayNavigate(url);
    if (passes) page.expectDocument();
    return passes;
  }

  async function pageAgrees(reason: CloseReason): Promise<boolean> {
    const agrees = await page.agreesToClose(reason);
    if (!agrees) {
      if (win.isMinimized()) win.restore();
      win.focus();
    }
    return agrees;
  }

  function askToClose({ pageAgreed } = { pageAgreed: false }): Promise<boolean> {
    closing ??= (async () => {
      await placement.look();
      if (!destroyed && !(events.ask('close') && (pageAgreed || (await pageAgrees('close'))))) {
        closing = null;
        return false;
      }
      await page.leave();
      await shut();
      return true;
    })();
    return closing;
  }

  async function shut(): Promise<void> {
    const browser = await started.then(
      ({ browser }) => browser,
      () => null,
    );
    const force = setTimeout(() => browser?.process()?.kill('SIGKILL'), CLOSE_MS);
    await browser?.close().catch(() => {});
    clearTimeout(force);
  }

  function finish(): void {
    if (destroyed) return;
    destroyed = true;
    placement.end();
    page.destroy();
    events.emit('closed');
  }

  const win: OwnWindow = {
    ended,
    askToClose,
    pageAgrees,
    isDestroyed: () => destroyed,
    close: () => void askToClose(),
    destroy() {
      finish();
      void shut();
    },
    ...placement.calls,
    isFocused: () => focused,
    enter: (state) => void placement.enter(state),
    async showNotice(notice) {
      try {
        await (await started).helper.notify(notice, String(await page.run(ICON_SCRIPT)));
      } catch {
        // A browser that accepts no extensions shows the page's own notices, which name the page's address.
        page.connection.send({ kind: 'notice', ...notice });
      }
    },
    gpu: async () => (await (await tab).browser.send('SystemInfo.getInfo')).gpu,
    on: events.on,
    get page() {
      return page;
    },
  };

  const page = createPage({
    tab,
    win,
    appDir: options.appDir,
    server: options.server,
    answer: options.answer,
    shortcuts: options.shortcuts,
    kept: options.kept.all,
    bridge: wanted.bridge,
    args: wanted.pageArgs ?? [],
    isWindow: true,
    isOpening: (address) => address === openingUrl,
    hear(message) {
      if (message.kind === 'window-changed') placement.lookSoon();
      else if (message.kind === 'focus') focused = message.on;
      else if (message.kind === 'stored') options.kept.keep(message);
      else if (message.kind === 'user-zoom') page.events.emit('user-zoom', message.direction);
      else if (message.kind === 'new-window') page.newWindow(message.url);
      else if (message.kind === 'context-menu') page.events.emit('context-menu', message);
      else options.hear(message, win);
    },
    applyZoom: createPageZoom({
      startTrial: options.startTrial,
      async zoomTab(factor) {
        const { helper } = await started;
        const zoomRoot = () => page.run(`document.documentElement.style.zoom = ${factor}`);
        await helper.onTab(`chrome.tabs.setZoom(tab.id, ${factor})`).catch(zoomRoot);
      },
    }),
    async setMuted(_, on) {
      if (on === isMuted) return;
      isMuted = on;
      const { helper } = await started;
      await helper.onTab(`chrome.tabs.update(tab.id, { muted: ${on} })`);
    },
  });

  let isUp = false;
  page.events.on('loaded', () => {
    if (!isUp) options.onPageUp(page.address());
    isUp = true;
  });
  started.then(
    async () => {
      await (wanted.x === undefined ? placement.centre() : placement.look());
      events.emit('show');
    },
    () => {
      finish();
      markEnded();
    },
  );
  return win;
}

function escapeText(text: string): string {
  return text.replaceAll(/[&<"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
}
