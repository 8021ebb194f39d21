import type { CDPSession } from 'puppeteer-core';
import type { WebSession, WebSessionOptions, WebWindow } from '../types.ts';
import type { BrowserOptions, RunningBrowser } from './browser.ts';
import { createBrowserOnNeed } from './browser-on-need.ts';
import { evaluate } from './page.ts';

/** The only host name that this browser can resolve. */
const PROXY_NAME = 'proxy.invalid';

const confinedTo = (proxyPort: number) => [
  `--proxy-server=socks5://${PROXY_NAME}:${proxyPort}`,
  // Without this, requests to this computer and to link-local addresses would skip the proxy.
  '--proxy-bypass-list=<-loopback>',
  // Makes all requests fail if a policy on the computer overrides the proxy setting.
  `--host-resolver-rules=MAP ${PROXY_NAME} 127.0.0.1, MAP * ~NOTFOUND`,
  // WebRTC would otherwise send packets without the proxy.
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  '--disable-extensions',
  '--disable-3d-apis',
  '--autoplay-policy=user-gesture-required',
  '--mute-audio',
  '--deny-permission-prompts',
];

type Start = (options: Pick<BrowserOptions, 'args' | 'blocksPopups'>) => Promise<RunningBrowser>;

async function load(session: CDPSession, url: string): Promise<void> {
  const loaded = new Promise((done) => {
    // Ignores the blank page with which the window starts.
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId || frame.url === 'about:blank') return;
      // A page that tried to navigate away and was stopped has no load event, so the end of loading counts, too.
      session.on('Page.frameStoppedLoading', ({ frameId }) => frameId === frame.id && done(undefined));
      session.once('Page.loadEventFired', done);
    });
  });
  const { errorText } = await session.send('Page.navigate', { url });
  if (errorText) throw new Error(`The page did not load: ${errorText}`);
  await loaded;
}

/** A separate browser for pages of the open web. They have no connection to the core and can't use the page server. */
export function createWebSession(
  { proxyPort }: WebSessionOptions,
  start: Start,
): WebSession & { close(): Promise<void> } {
  const browser = createBrowserOnNeed(async () => {
    const running = await start({ args: confinedTo(await proxyPort()), blocksPopups: true });
    const { session } = running;
    session.on('Fetch.requestPaused', ({ requestId }) => {
      session.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' }).catch(() => {});
    });
    try {
      // Set for the whole browser, so that it also applies to frames and workers.
      await session.send('Fetch.enable', { patterns: [{ resourceType: 'Font' }, { resourceType: 'Media' }] });
      await session.send('Browser.setDownloadBehavior', { behavior: 'deny' });
    } catch (error) {
      await running.browser.close();
      throw error;
    }
    return running;
  });

  function createWindow({ width, height }: { width: number; height: number }): WebWindow {
    let markGone = () => {};
    const gone = new Promise<never>((_never, fail) => {
      markGone = () => fail(new Error('The window is gone'));
    });
    const opened = browser.enter(destroy).then(async ({ session: commands }) => {
      // Each page gets its own window, because lazy images don't load in a background tab.
      const { targetId } = await commands.send('Target.createTarget', {
        url: 'about:blank',
        newWindow: true,
      });
      return { commands, targetId };
    });
    const attached = opened.then(async ({ commands, targetId }) => {
      const { targetInfo } = await commands.send('Target.getTargetInfo', { targetId });
      const session = await commands.connection()!.createSession(targetInfo);
      session.on('Inspector.targetCrashed', destroy);
      // An open message box would stop the page.
      session.on('Page.javascriptDialogOpening', () => {
        session.send('Page.handleJavaScriptDialog', { accept: false }).catch(() => {});
      });
      await session.send('Page.enable');
      await session.send('Emulation.setDeviceMetricsOverride', {
        width,
        height,
        deviceScaleFactor: 1,
        mobile: false,
      });
      return session;
    });
    Promise.race([attached, gone]).catch(destroy);

    const ask = <Answer>(work: (session: CDPSession) => Promise<Answer>) =>
      Promise.race([gone, attached.then(work)]);

    function destroy(): void {
      markGone();
      browser.leave(destroy);
      opened
        .then(({ commands, targetId }) => commands.send('Target.closeTarget', { targetId }))
        .catch(() => {});
    }

    return {
      userAgent: () => ask(async (session) => (await session.send('Browser.getVersion')).userAgent),
      setUserAgent: (userAgent) =>
        ask((session) => session.send('Emulation.setUserAgentOverride', { userAgent })),
      load: (url) => ask((session) => load(session, url)),
      // The script runs without a simulated user gesture, which the page could use to open a window.
      run: (script) => ask((session) => evaluate(session, script, false)),
      destroy,
    };
  }

  return { createWindow, close: browser.close };
}
