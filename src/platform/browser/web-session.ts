import type { CDPSession } from 'puppeteer-core';
import type { WebSession, WebSessionOptions, WebWindow } from '../types.ts';
import type { BrowserOptions, RunningBrowser } from './browser.ts';
import { createBrowserOnNeed } from './browser-on-need.ts';
import { evaluate } from './page.ts';

/** The one name that this browser can resolve. */
const PROXY_NAME = 'proxy.invalid';

const confinedTo = (proxyPort: number) => [
  `--proxy-server=socks5://${PROXY_NAME}:${proxyPort}`,
  // Without this the browser goes straight to this computer and to link-local addresses.
  '--proxy-bypass-list=<-loopback>',
  // So nothing is reached either where a policy of the machine sets the proxy aside.
  `--host-resolver-rules=MAP ${PROXY_NAME} 127.0.0.1, MAP * ~NOTFOUND`,
  // WebRTC sends its own packets, past any proxy.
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
    // The load of the blank page that the window began with doesn't count.
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId || frame.url === 'about:blank') return;
      // There is no load event in a page that has tried to leave and was held back.
      session.on('Page.frameStoppedLoading', ({ frameId }) => frameId === frame.id && done(undefined));
      session.once('Page.loadEventFired', done);
    });
  });
  const { errorText } = await session.send('Page.navigate', { url });
  if (errorText) throw new Error(`The page did not load: ${errorText}`);
  await loaded;
}

/** A browser of its own for pages of the open web. They get no bridge, and the page server doesn't know them. */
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
      // Told to the browser as a whole, so that it holds for frames and workers too.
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
      // A window of its own, since a tab behind another one loads no lazy pictures.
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
      // An open message box would hold the page still.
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
      // No gesture goes with it: the page would use one to open a window.
      run: (script) => ask((session) => evaluate(session, script, false)),
      destroy,
    };
  }

  return { createWindow, close: browser.close };
}
