import { createSerialQueue } from '#kit/serial-queue.ts';
import { createEvents } from '../events.ts';
import type { PageServer } from '../server/page-server.ts';
import type { Rect, WindowOptions, WinEvents } from '../types.ts';
import type { RunningBrowser } from './browser.ts';
import type { OwnWindow } from './main-window.ts';
import { createPage, type PageOptions, type Tab } from './page.ts';
import { filterRequests } from './request-filter.ts';

/** How long the browser waits for the next window once its last one is closed. */
const IDLE_MS = 30_000;

export interface HiddenWindowsOptions {
  appDir: string;
  start(): Promise<RunningBrowser>;
  server(): Promise<PageServer>;
  answer: PageOptions['answer'];
}

/** Windows that nobody sees draw and print in a browser of their own, which runs only while there are any. */
export function createHiddenWindows({ appDir, start, server, answer }: HiddenWindowsOptions) {
  const inTurn = createSerialQueue();
  let running: RunningBrowser | null = null;
  /** What ends each open window. */
  const open = new Set<() => void>();
  let idle: NodeJS.Timeout | undefined;

  /** One at a time, so that a browser that is just ending gets no new window. */
  const browser = () =>
    inTurn(async () => {
      if (running?.browser.connected) return running;
      running = await start();
      running.browser.on('disconnected', () => {
        for (const finish of [...open]) finish();
      });
      return running;
    });

  const end = () =>
    inTurn(async () => {
      const last = running;
      if (open.size > 0) return;
      running = null;
      await last?.browser.close();
    }).catch(() => {});

  function create(id: number, wanted: WindowOptions): OwnWindow {
    const events = createEvents<WinEvents>();
    const bounds: Rect = { x: 0, y: 0, width: wanted.width, height: wanted.height };
    let destroyed = false;
    clearTimeout(idle);
    open.add(finish);

    const started = begin();

    async function begin() {
      const { browser: whole, session: commands } = await browser();
      const context = await whole.createBrowserContext();
      const { targetId } = await commands.send('Target.createTarget', {
        url: 'about:blank',
        browserContextId: context.id,
        width: wanted.width,
        height: wanted.height,
      });
      const target = await whole.waitForTarget(
        (each) => each.type() === 'page' && each.browserContext() === context,
      );
      const session = await target.createCDPSession();
      const tab: Tab = { session, browser: commands, targetId };
      const allow = wanted.session?.allow;
      await Promise.all([
        session.send('Page.enable'),
        session.send('Emulation.setDeviceMetricsOverride', {
          width: wanted.width,
          height: wanted.height,
          deviceScaleFactor: 1,
          mobile: false,
        }),
        filterRequests(session, targetId, { hooks: [], allow: allow && ((url) => allow(page.nameOf(url))) }),
      ]);
      return { tab, context };
    }

    function finish(): void {
      if (destroyed) return;
      destroyed = true;
      page.destroy();
      events.emit('closed');
      open.delete(finish);
      if (open.size === 0) idle = setTimeout(end, IDLE_MS).unref();
    }

    async function askToClose(): Promise<boolean> {
      if (!destroyed && !events.ask('close')) return false;
      win.destroy();
      await win.ended;
      return true;
    }

    let markEnded = () => {};
    const nothing = () => {};
    const win: OwnWindow = {
      id,
      ended: new Promise((done) => {
        markEnded = done;
      }),
      askToClose,
      pageAgrees: async () => true,
      isDestroyed: () => destroyed,
      close: () => void askToClose(),
      destroy() {
        finish();
        started
          .then(({ context }) => context.close())
          .catch(nothing)
          .then(markEnded);
      },
      show: nothing,
      hide: nothing,
      focus: nothing,
      restore: nothing,
      enter: nothing,
      showNotice: async () => {},
      gpu: async () => null,
      maximize: nothing,
      setFullScreen: nothing,
      setBounds: nothing,
      setMinimumSize: nothing,
      isVisible: () => false,
      isFocused: () => false,
      isMinimized: () => false,
      isMaximized: () => false,
      isFullScreen: () => false,
      bounds: () => bounds,
      normalBounds: () => bounds,
      on: events.on,
      get page() {
        return page;
      },
    };
    const page = createPage({
      tab: started.then(({ tab }) => tab),
      win,
      appDir,
      server,
      answer,
      bridge: wanted.bridge,
      args: wanted.pageArgs ?? [],
      isWindow: false,
    });
    started.catch(finish);
    return win;
  }

  return {
    create,
    /** For the end of the application. */
    async close(): Promise<void> {
      clearTimeout(idle);
      open.clear();
      await end();
    },
  };
}
