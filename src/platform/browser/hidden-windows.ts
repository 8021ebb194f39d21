import { createEvents } from '../events.ts';
import type { PageServer } from '../server/page-server.ts';
import type { Rect, WindowOptions, WinEvents } from '../types.ts';
import type { RunningBrowser } from './browser.ts';
import { createBrowserOnNeed } from './browser-on-need.ts';
import type { OwnWindow } from './main-window.ts';
import { createPage, type PageOptions, type Tab } from './page.ts';
import { filterRequests } from './request-filter.ts';

/**
 * The smallest side of a window, in pixels. The browser's own bars fill a lower one, so that its page counts as invisible
 * and is drawn only after minutes. The page itself gets the wanted size.
 */
const LEAST_SIDE = 400;

interface HiddenWindowsOptions {
  appDir: string;
  start(): Promise<RunningBrowser>;
  server(): Promise<PageServer>;
  answer: PageOptions['answer'];
}

/** Runs hidden windows, which draw and print, in a separate browser. It runs only while there are hidden windows. */
export function createHiddenWindows({ appDir, start, server, answer }: HiddenWindowsOptions) {
  const browser = createBrowserOnNeed(start);

  function create(wanted: WindowOptions): OwnWindow {
    const events = createEvents<WinEvents>();
    const bounds: Rect = { x: 0, y: 0, width: wanted.width, height: wanted.height };
    let destroyed = false;

    const started = begin();

    async function begin() {
      const { browser: whole, session: commands } = await browser.enter(finish);
      const context = await whole.createBrowserContext();
      const { targetId } = await commands.send('Target.createTarget', {
        url: 'about:blank',
        browserContextId: context.id,
        width: Math.max(wanted.width, LEAST_SIDE),
        height: Math.max(wanted.height, LEAST_SIDE),
      });
      const target = await whole.waitForTarget(
        (each) => each.type() === 'page' && each.browserContext() === context,
      );
      const session = await target.createCDPSession();
      const tab: Tab = { session, browser: commands, targetId };
      const allow = wanted.session?.allow;
      await Promise.all([
        session.send('Page.enable'),
        wanted.scripts === false && session.send('Emulation.setScriptExecutionDisabled', { value: true }),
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
      browser.leave(finish);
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
      media: wanted.session?.media,
      args: wanted.pageArgs ?? [],
      isWindow: false,
    });
    started.catch(finish);
    return win;
  }

  return { create, close: browser.close };
}
