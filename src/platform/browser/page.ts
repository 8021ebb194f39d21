import { pathToFileURL } from 'node:url';
import type { CDPSession } from 'puppeteer-core';
import { createEvents } from '../events.ts';
import type { Shortcut, WindowNews } from '../page/messages.ts';
import { swapBase } from '../server/address.ts';
import { type Connection, createConnection } from '../server/connection.ts';
import { writeDocumentHead } from '../server/document-head.ts';
import type { Guest, PageServer } from '../server/page-server.ts';
import type { CloseReason, MediaHandler, Page, PageEvents, RequestEvent, Win } from '../types.ts';
import { createPageCalls } from './page-calls.ts';
import { createPageQuestions } from './page-questions.ts';

/** The beginning of media addresses, which replaces the server's `/media`. */
const MEDIA_BASE = 'qx-media:/';

/** The browser's names for the end of a page's process, and the application's names for the same. */
const REASONS: Record<string, string> = { normal: 'clean-exit', abnormal: 'abnormal-exit' };

/** One page of a running browser. */
export interface Tab {
  session: CDPSession;
  /** The session for commands to the whole browser. */
  browser: CDPSession;
  /** The page's id, which is also the id of its main frame. */
  targetId: string;
}

export interface PageOptions {
  tab: Promise<Tab>;
  win: Win;
  appDir: string;
  server(): Promise<PageServer>;
  /** Answers a request of the page. Throws when the request fails. */
  answer(event: RequestEvent, channel: string, args: unknown[]): unknown;
  /**
   * The menu's shortcuts. Each new document gets them immediately, so that a key pressed right after a reload works.
   */
  shortcuts?(): Shortcut[];
  /** The page's local storage. Each new document gets it before its own scripts. */
  kept?(): Promise<Readonly<Record<string, string>>>;
  bridge?: string;
  /** Serves media to this page alone. It is then the page's only source. */
  media?: MediaHandler;
  args: readonly string[];
  /**
   * True for the page of the visible window. Browser shortcuts are blocked there, and it may come from a development
   * server.
   */
  isWindow: boolean;
  hear?(news: WindowNews): void;
  /**
   * Whether an address is the blank page that the window shows first. It may still finish loading after the real page
   * was requested.
   */
  isOpening?(address: string): boolean;
  /** Zooms the whole page, and resolves when that is done. */
  applyZoom?(tab: Tab, factor: number): Promise<void>;
  setMuted?(tab: Tab, on: boolean): Promise<void>;
}

export interface OwnPage extends Page {
  events: ReturnType<typeof createEvents<PageEvents>>;
  connection: Connection;
  /**
   * Asks the page whether it may be closed, since it may have unsaved work. A page that is gone or stuck counts as
   * agreeing.
   */
  agreesToClose(reason: CloseReason): Promise<boolean>;
  /** Allows the server to deliver the next document. */
  expectDocument(): void;
  /** Lets the page save its data as if it were unloaded. Afterwards it must be closed or loaded again. */
  leave(): Promise<void>;
  /** True after `leave` until another document has been loaded. */
  hasLeft(): boolean;
  /** True while the core itself is loading a page. */
  isLoading(): boolean;
  /** The page's address in the browser. */
  address(): string;
  /** Converts an address in the browser to the application's name for it. */
  nameOf(address: string): string;
  destroy(): void;
  newWindow(url: string): void;
}

/** Runs a script in the page and returns its result. Throws when the script does. */
export async function evaluate(session: CDPSession, script: string, userGesture: boolean): Promise<unknown> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression: script,
    awaitPromise: true,
    returnByValue: true,
    userGesture,
  });
  if (!exceptionDetails) return result.value;
  throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
}

export function createPage(options: PageOptions): OwnPage {
  const { tab, win, isWindow } = options;
  const events = createEvents<PageEvents>();
  const newWindowListeners: ((url: string) => void)[] = [];
  const appUrl = options.media ? MEDIA_BASE : pathToFileURL(options.appDir).href.replace(/\/$/, '');
  const waiting: { loaded(): void; failed(error: Error): void }[] = [];
  let origin = '';
  /** The application's name for the address `origin`. */
  let base = appUrl;
  let url = '';
  let zoom = 1;
  /** Whether the requested document has loaded. The blank page at the start doesn't count. */
  let alive = false;
  let hasBegun = false;
  let left = false;
  let destroyed = false;
  let loadsByCore = 0;
  /**
   * How many documents the server may still deliver. It can be more than one, because a reload can begin before the
   * last one has finished.
   */
  let passes = 0;
  let leaveServer = () => {};

  const later = (job: (tab: Tab) => Promise<unknown>) => void tab.then(job).catch(() => {});
  const name = (address: string) => (origin ? swapBase(address, origin, base) : address);

  const connection = createConnection({
    async answer(message, documentUrl, isWaiting) {
      if (message.kind === 'file-path') return filePath(message.id);
      const event: RequestEvent = {
        sender: page,
        frameUrl: name(documentUrl),
        window: win,
        isWaiting: () => !destroyed && isWaiting(),
      };
      return options.answer(event, message.channel, message.args);
    },
    hear(message) {
      if (message.kind === 'unloaded') questions.answered(message.kind, true);
      else if (message.kind === 'close-heard') questions.hasTime('close-answer');
      else if (message.kind === 'close-answer') questions.answered(message.kind, message.agrees);
      else options.hear?.(message);
    },
  });

  const guest: Guest & { token: string } = {
    token: '',
    media: options.media,
    claimLoad() {
      if (passes === 0) return false;
      passes -= 1;
      return true;
    },
    async head(token) {
      const kept = await options.kept?.();
      guest.token = token;
      connection.begin();
      const setup = { token, platform: process.platform, args: options.args };
      return writeDocumentHead({
        setup,
        bridge: options.bridge,
        isWindow,
        shortcuts: options.shortcuts?.(),
        kept,
      });
    },
    connect: connection.connect,
  };

  async function filePath(id: number): Promise<string> {
    const { session } = await tab;
    const { result } = await session.send('Runtime.evaluate', {
      expression: `globalThis[${JSON.stringify(guest.token)}].get(${Number(id)})`,
    });
    if (!result.objectId) return '';
    const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId });
    later(({ session }) => session.send('Runtime.releaseObject', { objectId: result.objectId! }));
    return path;
  }

  function fail(reason: string): void {
    for (const { failed } of waiting.splice(0)) failed(new Error(`The page did not load: ${reason}`));
  }

  tab.then(
    ({ session, browser, targetId }) => {
      session.on('Page.frameStartedLoading', ({ frameId }) => {
        if (frameId === targetId) events.emit('load-started');
      });
      session.on('Page.frameNavigated', ({ frame }) => {
        if (frame.parentId || !hasBegun || options.isOpening?.(frame.url)) return;
        url = name(frame.url + (frame.urlFragment ?? ''));
        alive = true;
        left = false;
      });
      session.on('Page.navigatedWithinDocument', (event) => {
        if (event.frameId === targetId) url = name(event.url);
      });
      session.on('Page.loadEventFired', () => {
        if (!alive) return;
        if (isWindow) {
          // Browsers ask before closing a page only if the user has interacted with it, so an interaction is simulated.
          later(() => session.send('Runtime.evaluate', { expression: '0', userGesture: true }));
          // Clears the history, so that no key or mouse button can go back from the page.
          later(() => session.send('Page.resetNavigationHistory'));
        }
        later(async () => {
          if (isWindow) zoom = (await session.send('Page.getLayoutMetrics')).cssVisualViewport.zoom ?? zoom;
          for (const { loaded } of waiting.splice(0)) loaded();
          events.emit('loaded');
        });
      });
      browser.on('Target.targetCrashed', (crash) => {
        if (crash.targetId !== targetId) return;
        alive = false;
        questions.end();
        fail('its process ended');
        events.emit('gone', { reason: REASONS[crash.status] ?? crash.status, exitCode: crash.errorCode });
      });
    },
    (error) => fail(String(error)),
  );

  async function load(address: string): Promise<void> {
    const { session } = await tab;
    const isDevServer = isWindow && /^http:\/\/localhost:/.test(address);
    base = isDevServer ? new URL(address).origin : appUrl;
    guest.devOrigin = isDevServer ? base : undefined;
    if (address.startsWith(`${base}/`) && !origin) {
      const server = await options.server();
      const { cookie, leave } = server.admit(guest);
      leaveServer = leave;
      await session.send('Network.setCookie', cookie);
      origin = options.media ? `${server.origin}/media` : server.origin;
    }
    await moveOn(async () => {
      const { errorText } = await session.send('Page.navigate', { url: swapBase(address, base, origin) });
      if (errorText) throw new Error(`The page did not load: ${errorText}`);
    });
  }

  /** Lets the page save, navigates, and waits until the new page has loaded. */
  async function moveOn(navigate: () => Promise<unknown>): Promise<void> {
    await leave();
    hasBegun = true;
    loadsByCore += 1;
    // Allows one document to connect. A visible window gets this permission elsewhere, for each document.
    if (!isWindow) passes = 1;
    try {
      const loaded = new Promise<void>((loaded, failed) => void waiting.push({ loaded, failed }));
      await Promise.all([navigate(), loaded]);
    } finally {
      loadsByCore -= 1;
      if (!isWindow && loadsByCore === 0) passes = 0;
    }
  }

  const questions = createPageQuestions(connection.send);
  const mayAsk = () => isWindow && alive && connection.isOpen();

  const agreesToClose = async (reason: CloseReason) =>
    !mayAsk() || questions.ask({ kind: 'may-close', reason }, 'close-answer');

  async function leave(): Promise<void> {
    if (mayAsk()) await questions.ask({ kind: 'unload' }, 'unloaded');
    left = true;
  }

  const page: OwnPage = {
    events,
    connection,
    agreesToClose,
    expectDocument() {
      passes += 1;
    },
    leave,
    hasLeft: () => left,
    isLoading: () => loadsByCore > 0,
    address: () => swapBase(url, base, origin || base),
    nameOf: name,
    destroy() {
      destroyed = true;
      alive = false;
      leaveServer();
      questions.end();
      fail('its window was closed');
    },
    newWindow(address) {
      for (const listener of newWindowListeners) listener(address);
    },

    loadFile: (path) => load(pathToFileURL(path).href),
    loadURL: load,
    url: () => url,
    reload(ignoreCache = false) {
      later(async ({ session }) => {
        if (await agreesToClose('reload')) await moveOn(() => session.send('Page.reload', { ignoreCache }));
      });
    },
    run: async (script) => evaluate((await tab).session, script, true),
    send(channel, value) {
      if (!destroyed) connection.send({ kind: 'push', channel, value });
    },
    isDestroyed: () => destroyed,
    zoomFactor: () => zoom,
    setZoomFactor(factor) {
      zoom = factor;
      later((tab) => options.applyZoom?.(tab, factor) ?? Promise.resolve());
    },
    zoomLevel: () => Math.log(zoom) / Math.log(1.2),
    setZoomLevel: (level) => page.setZoomFactor(1.2 ** level),
    setMuted: (on) => later((tab) => options.setMuted?.(tab, on) ?? Promise.resolve()),
    ...createPageCalls(tab, later),
    on: events.on,
    onNewWindow: (listener) => void newWindowListeners.push(listener),
  };
  return page;
}
