import { appendFileSync, mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { rmSync } from '#kit/patient-files.ts';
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
  /** The system's folder for this application's logs, or an empty string when it lies in the user-data folder. */
  logsDir: string;
  openExternal: OpenExternal;
}

/**
 * Runs only to tell the user why the application doesn't start. It writes nothing into the user-data folder, so that
 * the next start can still move the earlier data there.
 */
export function startQuitRun({ shell, os, brand, startup, logsDir, openExternal }: QuitRunOptions): void {
  const { productName } = brand;
  const scratch = closingDir(shell.getPath('temp'), productName, process.pid);
  shell.setUserDataDir(scratch);
  // Registered for the exit event, so that the folder is removed however the run ends.
  process.on('exit', () => {
    try {
      rmSync(scratch, { recursive: true, force: true, maxRetries: 3 });
    } catch {
      // If this fails, the next start removes the folder.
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
      // If the log can't be written, the notice still shows the same text.
    }
  };

  const showNotice = () => {
    const win = shell.createWindow({
      width: 460,
      height: 260,
      title: productName,
      show: true,
    });
    // This is delayed, so that a window that failed to open can report its reason first.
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
