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
import { PATIENCE_MS } from './soon.ts';

/**
 * Starts the built application as a separate process, with a window that needs no display. `npm test` builds it first;
 * by hand, run `node scripts/build.mjs`.
 *
 *     const app = await startApp();
 *     await app.page.evaluate(() => qxDesktop?.shorts.getRuntimeInfo());
 *     await app.quit();
 */
export interface App {
  /** The process of the core. */
  child: ChildProcess;
  /** The page of the editor. */
  page: Page;
  /** The address at which the core serves the page. */
  address: string;
  userDataDir: string;
  /** Everything that the core has printed to stdout and stderr. */
  output(): string;
  /** Asks the core to quit, as the operating system does, and waits until it has ended. */
  quit(): Promise<void>;
  /** Resolves with the exit code when the core has ended. */
  ended: Promise<number | null>;
}

export interface StartOptions {
  /** A new empty folder if omitted. */
  userDataDir?: string;
  /** A build other than the project's own. */
  buildDir?: string;
  /** Starts the church edition of the same build. */
  church?: boolean;
  /** Shows the balloons of the tours. They are off by default, since they cover parts of the page. */
  tours?: boolean;
  args?: readonly string[];
  env?: Readonly<Record<string, string>>;
  /** The user who runs the application. By default it is the one who runs the tests. */
  user?: { uid: number; gid: number };
}

const BUILD = join(process.cwd(), 'build');
const OWN_YT_DLP = join(process.cwd(), '.qx-bin', 'yt-dlp');
const YT_DLP = existsSync(OWN_YT_DLP) ? OWN_YT_DLP : 'yt-dlp';
/** Long enough for a busy machine. */

/** Returns whether yt-dlp is missing or too old for the tests. The set-up installs a newer one only on Debian 12. */
export function lacksYtDlp(): boolean {
  if (YT_DLP === OWN_YT_DLP) return false;
  const lacks = (spawnSync(YT_DLP, ['--version'], { encoding: 'utf8' }).stdout ?? '') < OLDEST_TRIED;
  if (lacks) console.warn(`tests with links are skipped: no yt-dlp ${OLDEST_TRIED} or newer`);
  return lacks;
}

/** Starts the core and returns its process, even if it ends at once. */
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
        // Naming a yt-dlp prevents updates of it, and an empty XDG_CONFIG_HOME hides this machine's settings for it.
        QX_YTDLP_BIN: YT_DLP,
        // Prevents the download of the face model. Faces are only detected in tests that name a model.
        QX_FACE_MODEL: 'off',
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
  // Without a graphics card every frame of an animation is slow, and a click waits until its target stops moving.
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
  // Some calls return only when a film is finished. The test's own time limit ends those that hang.
  return puppeteer.connect({
    browserURL: `http://127.0.0.1:${port}`,
    defaultViewport: null,
    protocolTimeout: 0,
  });
}

const folders: string[] = [];
const cores: ChildProcess[] = [];
afterAll(async () => {
  // Failed tests leave their applications running.
  for (const core of cores) core.kill('SIGKILL');
  const removed = folders.map((folder) => rm(folder, { recursive: true, force: true, maxRetries: 5 }));
  await Promise.all(removed);
});

/** Creates an empty folder that is removed after the tests. */
export function newFolder(name: string): string {
  const folder = mkdtempSync(join(tmpdir(), `${name}-`));
  folders.push(folder);
  return folder;
}

/** Returns the ids of processes whose command line contains a folder, such as those of an application that uses it. */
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

/** Runs one job without a window and in preview quality. Returns the exit code and the last line that was printed. */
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
