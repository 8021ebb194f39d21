import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { linkOf, switchesOf } from '#kit/command-line.ts';
import type { OwnWindow } from './browser/main-window.ts';
import { DesktopError } from './desktop-error.ts';
import { createEvents } from './events.ts';
import { takeInstanceLock } from './system/instance-lock.ts';
import { systemPath } from './system/paths.ts';
import type { CloseReason, PathName, Shell, ShellEvents } from './types.ts';

const TICK_MS = 10_000;
/** A clock that jumped this far further than a timer ran through the system's sleep. */
const SLEPT_MS = 30_000;

interface ShellOptions {
  appDir: string;
  name: string;
  version: string;
  argv: readonly string[];
  env: Readonly<Record<string, string | undefined>>;
  /** Ends what runs beside the windows. Called when all of them are closed. */
  close(): Promise<void>;
}

/** Everything of the shell that is about the process and its end, not about windows. */
type ProcessShell = Omit<
  Shell,
  | 'createWindow'
  | 'browserBegun'
  | 'createWebSession'
  | 'setMenu'
  | 'popupMenu'
  | 'displays'
  | 'gpu'
  | 'windows'
> & {
  events: ReturnType<typeof createEvents<ShellEvents>>;
  /** As last set. */
  name(): string;
  switches(): string[];
  isQuitting(): boolean;
};

export function createProcessShell(options: ShellOptions, windows: Set<OwnWindow>): ProcessShell {
  const { appDir, env } = options;
  const events = createEvents<ShellEvents>();
  const switches = new Map<string, string | undefined>();
  const parent = dirname(appDir);
  // Packaging puts the application's code into "resources/app", and nobody else does.
  const isPackaged = basename(appDir) === 'app' && basename(parent).toLowerCase() === 'resources';
  const resourcesDir = isPackaged ? parent : appDir;
  const holder = dirname(resourcesDir);
  const paths = { platform: process.platform, env, home: homedir(), temp: tmpdir() };
  let name = options.name;
  let userDataDir = '';
  let isReady = false;
  let isQuitting = false;
  let reason: CloseReason = 'close';
  /** Links that came before anybody listened. */
  let unheardLinks: string[] = [];

  function tellLink(argv: readonly string[]): void {
    const link = linkOf(argv);
    if (link && events.has('open-url')) events.emit('open-url', link);
    else if (link) unheardLinks.push(link);
  }

  setImmediate(() => {
    if (isQuitting) return;
    tellLink(options.argv);
    isReady = true;
    events.emit('ready');
  });

  function getPath(wanted: PathName): string {
    if (wanted === 'userData') return userDataDir || join(systemPath('appData', paths), name);
    if (wanted !== 'logs') return systemPath(wanted, paths);
    return process.platform === 'darwin'
      ? join(paths.home, 'Library', 'Logs', name)
      : join(getPath('userData'), 'logs');
  }

  function watchSleep(): void {
    let last = Date.now();
    setInterval(() => {
      if (Date.now() - last > TICK_MS + SLEPT_MS) events.emit('resume');
      last = Date.now();
    }, TICK_MS).unref();
  }

  async function closeWindows(): Promise<boolean> {
    // First of all: what is stopped for the quit would stay stopped for a user who decides to go on.
    for (const win of [...windows]) if (!(await win.pageAgrees(reason))) return false;
    if (!events.ask('before-quit')) return false;
    // The page in the visible window saves while it unloads, so each window is closed before the next step.
    for (const win of [...windows]) if (!(await win.askToClose({ pageAgreed: true }))) return false;
    await Promise.all([...windows].map(({ ended }) => ended));
    return true;
  }

  async function quit(): Promise<void> {
    if (!(await closeWindows())) return events.emit('quit-refused');
    if (!events.ask('will-quit')) return;
    events.emit('quit');
    await options.close().catch(() => {});
    shell.exit(0);
  }

  const shell: ProcessShell = {
    events,
    name: () => name,
    switches: () => [...switches].map(([key, value]) => `--${key}${value === undefined ? '' : `=${value}`}`),
    isPackaged,
    version: options.version,
    shellVersion: process.versions.node,
    appDir,
    resourcesDir,
    installRoot: process.platform === 'darwin' && basename(holder) === 'Contents' ? dirname(holder) : holder,
    setName(next) {
      name = next;
    },
    setUserDataDir(dir) {
      userDataDir = dir;
    },
    appendSwitch: (key, value) => void switches.set(key, value),
    hasSwitch: (key) =>
      switches.has(key) || switchesOf(options.argv).some((arg) => arg.split('=')[0] === `--${key}`),
    // Windows groups a browser's windows by the browser's own id.
    setAppUserModelId: () => {},
    getPath,
    takeInstanceLock() {
      try {
        return takeInstanceLock({
          userDataDir: getPath('userData'),
          argv: options.argv,
          onSecondInstance(argv) {
            tellLink(argv);
            events.emit('second-instance', argv);
          },
        });
      } catch (error) {
        throw new DesktopError('no-place', error);
      }
    },
    async registerInstallation(installation) {
      const { registerInstallation } = await import('./system/installation.ts');
      await registerInstallation(installation, {
        platform: process.platform,
        appDir,
        command: [process.execPath, join(appDir, 'core', 'main.mjs')],
        installRoot: shell.installRoot,
        userDataDir: getPath('userData'),
        dataHome: env.XDG_DATA_HOME || join(paths.home, '.local', 'share'),
      });
    },
    quit() {
      if (isQuitting) return;
      isQuitting = true;
      // On a later turn, so that handlers which the start has yet to register hear of it.
      setImmediate(() => {
        quit().finally(() => {
          isQuitting = false;
          reason = 'close';
        });
      });
    },
    exit(code) {
      // What was written to a pipe is lost when the process ends before it has gone out.
      process.stdout.write('', () => process.stderr.write('', () => process.exit(code)));
    },
    on(event, listener) {
      if (event === 'resume' && !events.has('resume')) watchSleep();
      events.on(event, listener);
      if (event === 'ready' && isReady) setImmediate(listener as () => void);
      if (event === 'open-url') {
        for (const link of unheardLinks) events.emit('open-url', link);
        unheardLinks = [];
      }
    },
    isQuitting: () => isQuitting,
  };

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => {
      // Whoever asks twice doesn't want to wait.
      process.once(signal, () => process.exit(1));
      reason = 'by-system';
      shell.quit();
    });
  }
  return shell;
}
