import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { linkOf, switchesOf } from '#kit/command-line.ts';
import type { OwnWindow } from './browser/main-window.ts';
import { DesktopError } from './desktop-error.ts';
import { createEvents } from './events.ts';
import { takeInstanceLock } from './system/instance-lock.ts';
import { SHELL_FOLDERS_KEY, systemPath } from './system/paths.ts';
import { type RegistryTexts, readRegistryKey } from './system/registry.ts';
import type { CloseReason, PathName, Shell, ShellEvents } from './types.ts';

const TICK_MS = 10_000;
/** When the clock has advanced this much more than a timer expected, the computer was asleep. */
const SLEPT_MS = 30_000;

interface ShellOptions {
  appDir: string;
  name: string;
  version: string;
  argv: readonly string[];
  env: Readonly<Record<string, string | undefined>>;
  /** Ends the programs beside the windows. Called when all windows are closed. */
  close(): Promise<void>;
}

/** The part of the shell that concerns the process and its end, not the windows. */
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
  /** The name that was set last. */
  name(): string;
  switches(): string[];
  isQuitting(): boolean;
};

export function createProcessShell(options: ShellOptions, windows: Set<OwnWindow>): ProcessShell {
  const { appDir, env } = options;
  const events = createEvents<ShellEvents>();
  const switches = new Map<string, string | undefined>();
  const parent = dirname(appDir);
  // True for a packaged application. Only packaging puts the code into the folder "resources/app".
  const isPackaged = basename(appDir) === 'app' && basename(parent).toLowerCase() === 'resources';
  const resourcesDir = isPackaged ? parent : appDir;
  const holder = dirname(resourcesDir);
  let shellFolders: RegistryTexts | undefined;
  const paths = {
    platform: process.platform,
    env,
    home: homedir(),
    temp: tmpdir(),
    shellFolders: () => (shellFolders ??= readRegistryKey(SHELL_FOLDERS_KEY, tmpdir())),
  };
  let name = options.name;
  let userDataDir = '';
  let isReady = false;
  let isQuitting = false;
  let reason: CloseReason = 'close';
  /** Links that arrived before there was a listener. */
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
    // The pages are asked before anything is stopped, because the user may decide not to quit.
    for (const win of [...windows]) if (!(await win.pageAgrees(reason))) return false;
    if (!events.ask('before-quit')) return false;
    // The visible window's page saves its data while it closes, so each window is closed before the next step.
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
      // Runs a moment later, so that handlers that are still being registered during the start are called, too.
      setImmediate(() => {
        quit().finally(() => {
          isQuitting = false;
          reason = 'close';
        });
      });
    },
    exit(code) {
      // Waits until all output has been written, since a process that ends loses what is left in its pipes.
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
      // A second signal ends the process immediately.
      process.once(signal, () => process.exit(1));
      reason = 'by-system';
      shell.quit();
    });
  }
  return shell;
}
