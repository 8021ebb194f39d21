import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { afterAll } from 'vitest';
import { OLDEST_TRIED } from '#projects/downloads/yt-dlp.ts';
import { lookLastAt } from './last-look.ts';

/**
 * Drives the built application as a user has it (`npm test` builds it; by hand: `node scripts/build.mjs`): a process
 * of its own with a window that needs no display.
 *
 *     const app = await startApp();
 *     await app.page.evaluate(() => qxDesktop?.shorts.getRuntimeInfo());
 *     await app.quit();
 */
export interface App {
  /** The core. */
  child: ChildProcess;
  /** The editor. */
  page: Page;
  /** The core's own address of the page. */
  address: string;
  userDataDir: string;
  /** All that the core has printed, on both outputs. */
  output(): string;
  /** Asks the core to quit, as the system does, and waits for its end. */
  quit(): Promise<void>;
  /** Resolves with the exit code when the core has ended. */
  ended: Promise<number | null>;
}

export interface StartOptions {
  /** A new empty folder without it. */
  userDataDir?: string;
  /** Another build than the project's own. */
  buildDir?: string;
  /** The church edition, from the same build. */
  church?: boolean;
  /** Balloons would stand in the way of most tests; without this they are switched off. */
  tours?: boolean;
  args?: readonly string[];
  env?: Readonly<Record<string, string>>;
  /** Runs it in place of this process's own. */
  user?: { uid: number; gid: number };
}

const BUILD = join(process.cwd(), 'build');
const OWN_YT_DLP = join(process.cwd(), '.qx-bin', 'yt-dlp');
const YT_DLP = existsSync(OWN_YT_DLP) ? OWN_YT_DLP : 'yt-dlp';
/** Long enough for a machine that is busy with other things. */
const PATIENCE_MS = 90_000;

/** The set-up brings one only on Debian 12; elsewhere the machine's own must be new enough. */
export function lacksYtDlp(): boolean {
  if (YT_DLP === OWN_YT_DLP) return false;
  const lacks = (spawnSync(YT_DLP, ['--version'], { encoding: 'utf8' }).stdout ?? '') < OLDEST_TRIED;
  if (lacks) console.warn(`tests with links are skipped: no yt-dlp ${OLDEST_TRIED} or newer`);
  return lacks;
}

/** Starts the core and answers its process, whatever becomes of it. */
export function spawnCore({ userDataDir, buildDir = BUILD, church, args = [], env, user }: StartOptions) {
  const folder = userDataDir ?? newFolder('app');
  const child = spawn(
    process.execPath,
    [join(buildDir, 'core', 'main.mjs'), `--qx-user-data-dir=${folder}`, ...args],
    {
      env: {
        ...process.env,
        QX_DESKTOP_HEADLESS: '1',
        QX_DESKTOP_DEBUG_PORT: '1',
        // No run asks for a newer yt-dlp, and none reads this machine's settings for it.
        QX_YTDLP_BIN: YT_DLP,
        // Nor does one fetch the face model, or look for faces unless it names one.
        QX_FACE_MODEL: 'none',
        XDG_CONFIG_HOME: newFolder('config'),
        ...(church && { QX_FLAVOR: 'church' }),
        ...env,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
      ...user,
    },
  );
  cores.push(child);
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      output += text;
    });
  }
  const ended = once(child, 'close').then(([code]) => code as number | null);
  return { child, ended, userDataDir: folder, output: () => output };
}

export async function startApp(options: StartOptions = {}): Promise<App> {
  const core = spawnCore(options);
  const address = await new Promise<string>((ready, failed) => {
    const giveUp = (why: string) => failed(new Error(`the application ${why}:\n${core.output()}`));
    const timer = setTimeout(() => giveUp('did not come up'), PATIENCE_MS);
    core.child.stderr.on('data', () => {
      const line = /^ready (.+)$/m.exec(core.output());
      if (!line) return;
      clearTimeout(timer);
      ready(line[1]!);
    });
    void core.ended.then((code) => giveUp(`ended with ${code}`));
  });
  const browser = await attach(core.userDataDir);
  const page = (await browser.pages()).find((each) => each.url().startsWith('http'))!;
  page.setDefaultTimeout(PATIENCE_MS);
  lookLastAt(page);
  // Each frame of a spinner is drawn in software here, and every press waits until what it presses stands still.
  await page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]);
  if (!options.tours) await page.evaluate(() => qxDesktop?.shorts.onboarding.coach({ off: true }));
  return {
    ...core,
    page,
    address,
    async quit() {
      core.child.kill('SIGTERM');
      await core.ended;
    },
  };
}

function attach(userDataDir: string): Promise<Browser> {
  const [port] = readFileSync(join(userDataDir, 'browser', 'DevToolsActivePort'), 'utf8').split('\n');
  // A page may answer only when its film is made: the test's own limit ends what hangs.
  return puppeteer.connect({
    browserURL: `http://127.0.0.1:${port}`,
    defaultViewport: null,
    protocolTimeout: 0,
  });
}

const folders: string[] = [];
const cores: ChildProcess[] = [];
afterAll(async () => {
  // Those of failed tests still run.
  for (const core of cores) core.kill('SIGKILL');
  const removed = folders.map((folder) => rm(folder, { recursive: true, force: true, maxRetries: 5 }));
  await Promise.all(removed);
});

/** An empty folder that is removed after the tests. */
export function newFolder(name: string): string {
  const folder = mkdtempSync(join(tmpdir(), `${name}-`));
  folders.push(folder);
  return folder;
}

/** The processes whose command line names a folder: those of an application that was started on it. */
export function processesOn(folder: string): string[] {
  if (!existsSync('/proc')) return [];
  return readdirSync('/proc').flatMap((pid) => {
    try {
      const command = /^\d+$/.test(pid) ? readFileSync(`/proc/${pid}/cmdline`, 'utf8') : '';
      return command.includes(folder) ? [command.replaceAll('\0', ' ')] : [];
    } catch {
      return [];
    }
  });
}

/** Runs one job without a window, as a preview, and answers its exit code and the line it printed last. */
export async function runHeadless(mode: string, payloadPath: string, outPath: string, userDataDir: string) {
  const args = [`--qx-${mode}=${payloadPath}`, `--qx-render-out=${outPath}`];
  const core = spawnCore({ userDataDir, args, env: { QX_DESKTOP_RENDER_PREVIEW: '1' } });
  let printed = '';
  core.child.stdout.on('data', (text) => {
    printed += text;
  });
  const code = await core.ended;
  const last = printed.trimEnd().split('\n').at(-1) ?? '';
  return { code, answer: last.startsWith('{') ? JSON.parse(last) : null, output: core.output() };
}
