import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { lstat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { ownChild } from '#kit/process/children.ts';
import { spawn } from '#kit/process/programs.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { OwnWindow } from '../browser/main-window.ts';
import { findHook, type HostHook } from '../browser/request-filter.ts';
import type { DialogFault } from '../page/messages.ts';
import type { Os } from '../types.ts';
import type { TellDesktop } from './desktop-notices.ts';
import type { createDialogFolders } from './dialog-folders.ts';
import type { DialogRequest } from './dialog-programs.ts';
import { NoDialogProgram, showDialog, showLastMessage } from './dialogs.ts';
import { stayAwake } from './power.ts';

/**
 * Opens a file, folder or link as a double-click would. The name is passed in a variable, so that no character in it can
 * change the script.
 */
const WINDOWS_OPEN = '[void][Diagnostics.Process]::Start($env:DESKTOP_TARGET)';

/** A program that opens files or links counts as successful when it hasn't failed after this many milliseconds. */
const OPENED_MS = 2000;

export interface OsOptions {
  mainWindow(): OwnWindow | undefined;
  secrets: Os['secrets'];
  hooks: HostHook[];
  dialogFolders(): ReturnType<typeof createDialogFolders>;
  /** Shows notices through the system's own service, where there is one. */
  tellDesktop?: TellDesktop;
}

type OwnOs = Os & { clickNotice(id: number): void; raiseDialog(): void };

async function startOpening(target: string): Promise<ChildProcess> {
  if (process.platform !== 'win32') return (await import('open')).default(target);
  return ownChild(
    spawn('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', WINDOWS_OPEN], {
      stdio: 'ignore',
      env: { ...process.env, DESKTOP_TARGET: target },
    }),
  );
}

/** The program from the package `trash`, which would start it with a console window. */
const windowsTrash = () => fileURLToPath(new URL('lib/windows-trash.exe', import.meta.resolve('trash')));

export function createOs({ mainWindow, secrets, hooks, dialogFolders, tellDesktop }: OsOptions): OwnOs {
  const networkFetch = globalThis.fetch;
  const notices = new Map<number, () => void>();
  let lastNotice = 0;
  let shownDialog: AbortController | null = null;

  /** Shows a file dialog, during which the page can't be clicked. Returns no paths when the user closed it. */
  async function ask(wanted: DialogRequest): Promise<string[]> {
    const connection = mainWindow()?.page.connection;
    let fault: DialogFault | undefined;
    connection?.send({ kind: 'modal', on: true });
    try {
      // A second request closes the open dialog and shows it again, because some systems don't let one program bring
      // another's window to the front.
      const folders = dialogFolders();
      const request = await folders.placed(wanted);
      for (;;) {
        shownDialog = new AbortController();
        const { signal } = shownDialog;
        try {
          const paths = await showDialog(request, signal);
          if (paths[0]) void folders.remember(request, paths[0]);
          return paths;
        } catch (error) {
          if (!signal.aborted) throw error;
        }
      }
    } catch (error) {
      fault = error instanceof NoDialogProgram ? 'no-program' : 'failed';
      // Only the error's code is logged, because its message contains paths of the user.
      console.error('No file dialog:', fault, (error as NodeJS.ErrnoException).code);
      return [];
    } finally {
      connection?.send({ kind: 'modal', on: false, fault });
    }
  }

  async function open(target: string): Promise<void> {
    const child = await startOpening(target);
    // On some systems the opening program keeps running as long as the opened one.
    const code = child.exitCode ?? (await Promise.race([once(child, 'exit'), pause(OPENED_MS, [0])]))[0];
    if (code) throw new Error(`The system can't open ${target}`);
  }

  return {
    showLastMessage,
    async openDialog(options) {
      const filePaths = await ask({ ...options, save: false });
      return { canceled: filePaths.length === 0, filePaths };
    },
    async saveDialog(options) {
      const [filePath] = await ask({ ...options, save: true });
      return { canceled: filePath === undefined, filePath };
    },
    openExternal: open,
    async openPath(path) {
      try {
        await lstat(path);
        await open(path);
        return '';
      } catch (error) {
        return error instanceof Error ? error.message : String(error);
      }
    },
    showItem(path) {
      if (process.platform === 'linux') return void open(dirname(path)).catch(() => {});
      const [command, args] =
        process.platform === 'darwin' ? ['open', ['-R', path]] : ['explorer.exe', [`/select,"${path}"`]];
      // The file manager reads its command line itself. It wants quotes around the path, not around the whole argument.
      const options = { stdio: 'ignore', windowsHide: false, windowsVerbatimArguments: true } as const;
      ownChild(spawn(command as string, args as string[], options)).on('error', () => {});
    },
    writeClipboard(text) {
      // Runs the page's copy command and replaces the copied text. Unlike the clipboard functions, this needs neither
      // focus nor permission.
      const script = `document.addEventListener('copy', (event) => {
        event.clipboardData.setData('text/plain', ${JSON.stringify(text)});
        event.preventDefault();
        event.stopImmediatePropagation();
      }, { once: true, capture: true }); document.execCommand('copy')`;
      mainWindow()
        ?.page.run(script)
        .catch(() => {});
    },
    async trash(path) {
      await lstat(path);
      if (process.platform === 'win32') return void (await runProcess(windowsTrash(), [path]));
      const { default: moveToTrash } = await import('trash');
      // File names may contain brackets and stars, which must not be treated as patterns.
      await moveToTrash(path, { glob: false });
    },
    async notify({ title, body }, onClick) {
      if (await tellDesktop?.({ title, body }, onClick)) return;
      lastNotice += 1;
      notices.set(lastNotice, onClick);
      void mainWindow()?.showNotice({ id: lastNotice, title, body });
    },
    clickNotice: (id) => notices.get(id)?.(),
    raiseDialog: () => shownDialog?.abort(),
    stayAwake,
    secrets,
    async fetch(input, init) {
      // The request is passed on unchanged. A copy would lose its abort signal after the next garbage collection.
      const asked = input instanceof Request ? input : null;
      const url = asked?.url ?? String(input);
      const hook = findHook(hooks, url);
      if (!hook) return networkFetch(input, init);
      const headers = new Headers(init?.headers ?? asked?.headers);
      const response = await networkFetch(input, {
        ...init,
        headers: hook.headers(url, Object.fromEntries(headers)),
      });
      hook.status(url, response.status);
      return response;
    },
    hook: (scheme, host, hook) => void hooks.push({ scheme, host, ...hook }),
  };
}
