import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, CDPSession } from 'puppeteer-core';
import { DesktopError } from '../desktop-error.ts';
import { quietProfile } from './profile-settings.ts';

const START_MS = 30_000;
/** How many milliseconds to wait until a browser whose core has just ended releases its profile. */
const PROFILE_MS = 5000;

/** Switches that hide the browser's own messages and gestures. */
const QUIET = [
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--noerrdialogs',
  '--disable-pinch',
  // This message would show the page's address in full-screen mode.
  '--disable-features=FullscreenBubbleShowOrigin',
];

/**
 * Shows the browser's own texts on a page, such as the parts of a date field, in Korean wherever the browser supports
 * it.
 */
const KOREAN = ['--lang=ko', '--enable-features=LangAttributeAwareFormControlUI'];

/** An address that leads nowhere, because browsers refuse this port without trying it. */
const NOWHERE = 'https://localhost:9';

/**
 * Stops the browser's requests to its maker for accounts, components, the time and the meaning of form fields. Services
 * that can't be switched off get an address that leads nowhere. The shorter `--gaia-url` would show a warning on the
 * page, which only the superuser's `--test-type` hides.
 */
const NO_CALLS_HOME = [
  '--disable-component-update',
  '--disable-features=NetworkTimeServiceQuerying,AutofillServerCommunication',
  `--component-updater=url-source=${NOWHERE}/`,
  `--gaia-config-contents=${JSON.stringify({ urls: { gaia_url: { url: NOWHERE } } })}`,
];

export interface BrowserOptions {
  executablePath: string;
  profileDir: string;
  headless: boolean;
  args: string[];
  /**
   * Opens a debugging port in addition to the pipe. The file `DevToolsActivePort` in the profile contains its number.
   */
  debugPort?: boolean;
  /** Pages may open a window only after the user clicked or pressed a key. */
  blocksPopups?: boolean;
  onGpuGone(exitCode: number): void;
  /** Called when the system has been asked to start the browser. */
  onBegun?(): void;
}

export interface RunningBrowser {
  browser: Browser;
  /** The session for commands and events of the whole browser. */
  session: CDPSession;
}

/** Starts a browser that ends together with this process, because it stops when the pipe between them closes. */
export async function startBrowser(options: BrowserOptions): Promise<RunningBrowser> {
  // Imported only here, since loading its modules takes long and isn't needed for runs without a window.
  const { default: puppeteer } = await import('puppeteer-core');
  const args = ['--remote-debugging-pipe', ...QUIET, ...KOREAN, ...NO_CALLS_HOME, ...options.args];
  if (options.debugPort) args.push('--remote-debugging-port=0');
  // The browser's sandbox doesn't work for the superuser. The test type hides the warning about that.
  if (process.getuid?.() === 0) args.push('--no-sandbox', '--test-type');
  // A fixed colour profile would show wrong colours on screens with a wide colour range.
  const ignoreDefaultArgs = ['--enable-automation', '--force-color-profile=srgb'];
  if (options.blocksPopups) ignoreDefaultArgs.push('--disable-popup-blocking');

  // An error is ignored here. If the profile can't be written, the start below fails and reports the reason.
  await quietProfile(options.profileDir).catch(() => {});

  const deadline = Date.now() + PROFILE_MS;
  for (;;) {
    try {
      const launched = puppeteer.launch({
        executablePath: options.executablePath,
        userDataDir: options.profileDir,
        headless: options.headless,
        args,
        // On Linux the browser reads its language from these variables only. A light theme would show a white window
        // until the page has loaded. Without a character set the browser drops files with Korean names, and the user's
        // own language may not be installed.
        env: { ...process.env, LANGUAGE: 'ko', LC_ALL: 'C.UTF-8', GTK_THEME: 'Adwaita:dark' },
        pipe: true,
        defaultViewport: null,
        enableExtensions: true,
        ignoreDefaultArgs,
        handleSIGINT: false,
        handleSIGTERM: false,
        handleSIGHUP: false,
        timeout: START_MS,
      });
      options.onBegun?.();
      const browser = await launched;
      browser.process()?.stderr?.on('data', (text: Buffer) => {
        const exit = /GPU process exited unexpectedly: exit_code=(-?\d+)/.exec(String(text));
        if (exit) options.onGpuGone(Number(exit[1]));
      });
      const session = await browser.target().createCDPSession();
      await session.send('Target.setDiscoverTargets', { discover: true });
      return { browser, session };
    } catch (error) {
      const text = String(error);
      if (text.includes('already running') && Date.now() < deadline) await pause(200);
      else throw new DesktopError(text.includes('Missing X server') ? 'no-display' : 'browser-failed', error);
    }
  }
}
