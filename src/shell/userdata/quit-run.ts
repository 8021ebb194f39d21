import { appendFileSync, mkdirSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import type { Os, Shell } from '#platform/types.ts';
import { type Brand, SUPPORT_URL } from '#shared/brand.ts';
import type { OpenExternal } from '../external-opener.ts';
import {
  closingDir,
  oldAppNameOf,
  userDataQuitAction,
  userDataQuitLogLine,
  userDataQuitLogPath,
  userDataQuitMessage,
  userDataQuitPage,
} from './quit-notice.ts';
import type { BlockedStartup } from './user-data-plan.ts';

interface QuitRunOptions {
  shell: Shell;
  os: Pick<Os, 'openPath'>;
  brand: Brand;
  startup: BlockedStartup;
  /** The system's place for this application's logs; empty where it lies in the user-data folder. */
  logsDir: string;
  openExternal: OpenExternal;
}

/**
 * A run that only tells why it doesn't start. It writes nothing into the user-data folder, so that the next start
 * can still move the earlier data there.
 */
export function startQuitRun({ shell, os, brand, startup, logsDir, openExternal }: QuitRunOptions): void {
  const { productName } = brand;
  const scratch = closingDir(shell.getPath('temp'), productName, process.pid);
  shell.setUserDataDir(scratch);
  // On every road out, also the quit that follows when the window is closed.
  process.on('exit', () => {
    try {
      rmSync(scratch, { recursive: true, force: true, maxRetries: 3 });
    } catch {
      // The next start removes it.
    }
  });

  let isLeaving = false;
  const quitAfterNotice = (reason: string) => {
    if (isLeaving) return;
    isLeaving = true;
    if (reason) console.log(`[user-data] ${reason}`);
    shell.exit(0);
  };

  const writeLine = () => {
    const path = userDataQuitLogPath(process.platform, logsDir, shell.getPath('temp'), productName);
    try {
      mkdirSync(dirname(path), { recursive: true });
      appendFileSync(path, userDataQuitLogLine(startup, new Date().toISOString()));
    } catch {
      // The notice tells the same.
    }
  };

  const showNotice = () => {
    const win = shell.createWindow({
      width: 460,
      height: 260,
      title: productName,
      show: true,
      resizable: false,
      minimizable: false,
      maximizable: false,
      fullscreenable: false,
      menuBar: false,
    });
    // Later, so that a window which never opened can give its reason.
    win.on('closed', () => setImmediate(quitAfterNotice, ''));
    win.page.on('navigate', (url, event) => {
      event.preventDefault();
      const action = userDataQuitAction(url);
      if (action === 'folder') void os.openPath(startup.from);
      if (action === 'help') openExternal(SUPPORT_URL, 'user-data-help').catch(() => {});
    });
    const page = userDataQuitPage(
      userDataQuitMessage(startup, process.platform, oldAppNameOf(brand)),
      productName,
    );
    win.page
      .loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(page)}`)
      .catch((error) => quitAfterNotice(`알림 쪽 싣기 실패: ${error.message}`));
  };

  shell.on('ready', () => {
    writeLine();
    try {
      showNotice();
    } catch (error) {
      quitAfterNotice(`알림 창 실패: ${error instanceof Error ? error.message : error}`);
    }
  });
}
