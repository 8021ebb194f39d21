import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, CDPSession } from 'puppeteer-core';
import { DesktopError } from '../desktop-error.ts';
import { quietProfile } from './profile-settings.ts';

const START_MS = 30_000;
/** A browser that has just lost its core needs a moment to leave its profile. */
const PROFILE_MS = 5000;

/** Nothing of the browser's own life may show in an application's window. */
const QUIET = [
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--noerrdialogs',
  '--disable-pinch',
  // On a full screen it names the page's address.
  '--disable-features=FullscreenBubbleShowOrigin',
];

/** What it says of its own on a page, such as the order of a date, is Korean on every machine whose browser can be. */
const KOREAN = ['--lang=ko', '--enable-features=LangAttributeAwareFormControlUI'];

/** Browsers refuse this port without trying it. */
const NOWHERE = 'https://localhost:9';

/**
 * Left alone it asks its maker for accounts, components, the time and what each form on a page is for. What has no
 * switch is sent nowhere. The shorter `--gaia-url` would put a warning over the page, which only the superuser's
 * `--test-type` hides.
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
  /** Opens the debugging port beside the pipe; its number lies in the profile's `DevToolsActivePort`. */
  debugPort?: boolean;
  /** A page may open a window only after a gesture. */
  blocksPopups?: boolean;
  onGpuGone(exitCode: number): void;
  /** The system has been asked to start it. */
  onBegun?(): void;
}

export interface RunningBrowser {
  browser: Browser;
  /** Commands and events of the browser as a whole. */
  session: CDPSession;
}

/** Starts a browser that lives and dies with this process: it ends when the pipe between them breaks. */
export async function startBrowser(options: BrowserOptions): Promise<RunningBrowser> {
  // Loaded here, because most of its modules' time would otherwise fall on runs without a window.
  const { default: puppeteer } = await import('puppeteer-core');
  const args = ['--remote-debugging-pipe', ...QUIET, ...KOREAN, ...NO_CALLS_HOME, ...options.args];
  if (options.debugPort) args.push('--remote-debugging-port=0');
  // The sandbox refuses the superuser, and the test type hides the warning about it.
  if (process.getuid?.() === 0) args.push('--no-sandbox', '--test-type');
  // A colour profile of its own would show wide screens wrong.
  const ignoreDefaultArgs = ['--enable-automation', '--force-color-profile=srgb'];
  if (options.blocksPopups) ignoreDefaultArgs.push('--disable-popup-blocking');

  // A profile that can't be written fails at the start below, with its reason.
  await quietProfile(options.profileDir).catch(() => {});

  const deadline = Date.now() + PROFILE_MS;
  for (;;) {
    try {
      const launched = puppeteer.launch({
        executablePath: options.executablePath,
        userDataDir: options.profileDir,
        headless: options.headless,
        args,
        // On Linux it asks these variables and no switch. A light theme would paint the window white until it has a page.
        env: { ...process.env, LANGUAGE: 'ko', GTK_THEME: 'Adwaita:dark' },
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
