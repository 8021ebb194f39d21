import { setTimeout as pause } from 'node:timers/promises';
import type { CDPSession } from 'puppeteer-core';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { RunningBrowser } from './browser.ts';
import { evaluate, type Tab } from './page.ts';

/**
 * One of the few addresses whose pages may change the browser's settings. It is the source text of a script, which the
 * browser only displays.
 */
const SETTINGS_PAGE = 'chrome://password-manager/password_manager.js';

/** How many milliseconds the window's page may take to adopt the browser's zoom. */
const ADOPTED_MS = 5000;

const isZoomed = async ({ session }: Tab, factor: number) => {
  const { cssVisualViewport } = await session.send('Page.getLayoutMetrics');
  return Math.abs((cssVisualViewport.zoom ?? 1) - factor) < 0.005;
};

/** Changes the zoom of all pages that have none of their own. */
async function setDefaultZoom(browser: CDPSession, factor: number): Promise<void> {
  const { targetId } = await browser.send('Target.createTarget', { url: 'about:blank', hidden: true });
  try {
    const { targetInfo } = await browser.send('Target.getTargetInfo', { targetId });
    if (targetInfo.type === 'page') throw new Error('This browser has no hidden pages');
    const session = await browser.connection()!.createSession(targetInfo);
    await session.send('Page.navigate', { url: SETTINGS_PAGE });
    await evaluate(session, `chrome.settingsPrivate.setDefaultZoom(${factor})`, false);
  } finally {
    await browser.send('Target.closeTarget', { targetId });
  }
}

interface PageZoomOptions {
  /** Starts a browser without a window. If it crashes, nothing is lost. */
  startTrial(): Promise<RunningBrowser>;
  /** Zooms the window's tab. The browser then shows a message with the zoom over the page. */
  zoomTab(factor: number): Promise<void>;
}

/**
 * Zooms the window's page without the browser's message about it, by changing the browser's default zoom. Some browsers
 * can't do that, and some crash, so another browser tries it first.
 */
export function createPageZoom({ startTrial, zoomTab }: PageZoomOptions) {
  const inTurn = createSerialQueue();
  let trial: Promise<void> | null = null;

  async function tryOut(): Promise<void> {
    const { browser, session } = await startTrial();
    await setDefaultZoom(session, 1).finally(() => browser.close());
  }

  async function zoomUnseen(tab: Tab, factor: number): Promise<boolean> {
    trial ??= tryOut();
    await trial;
    await setDefaultZoom(tab.browser, factor);
    for (const end = Date.now() + ADOPTED_MS; Date.now() < end; await pause(20)) {
      if (await isZoomed(tab, factor)) return true;
    }
    // The page still has its own zoom, from a version that zoomed the tab. Zooming the tab once more removes it.
    return false;
  }

  return (tab: Tab, factor: number) =>
    inTurn(async () => {
      if (await isZoomed(tab, factor)) return;
      if (!(await zoomUnseen(tab, factor).catch(() => false))) await zoomTab(factor);
    });
}
