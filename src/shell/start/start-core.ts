import { join } from 'node:path';
import type { Desktop } from '#platform/types.ts';
import { attachAppHeadersToRenderer, configureAppHeaders } from '#server/app-headers.ts';
import { currentFlavor, fixFlavor, isChurch } from '#shared/edition.ts';
import { readVariables } from '#shared/variables.ts';
import { createCore } from '../core.ts';
import { followMoveSync } from '../userdata/move-user-data.ts';
import { sweepClosingDirs } from '../userdata/quit-notice.ts';
import { startQuitRun } from '../userdata/quit-run.ts';
import { runUserDataMove } from '../userdata/run-user-data-move.ts';
import { fixedUserDataDir } from '../userdata/user-data-plan.ts';
import { applySwitches } from '../window/win-preview.ts';
import { readBrand, readRuntimeConfig, readText } from './built-files.ts';
import { resolveFlavor } from './flavor.ts';
import { applyIsolatedSwitches } from './isolated-run.ts';
import { keepLog } from './keep-log.ts';
import { registerInstallation } from './links.ts';
import { failToStart, startWithoutWindow } from './no-window.ts';
import { loadRuntimeConfig } from './runtime-config.ts';
import { headlessModeOf, readStartArgs, type StartSource } from './start-args.ts';

/**
 * Runs everything that must happen before the desktop is ready. Each step relies on those before it, so their order
 * matters.
 */
export function startCore(desktop: Desktop, source: StartSource): void {
  const { shell, os } = desktop;
  const { isPackaged } = shell;
  const env = readVariables(source.env, isPackaged);

  const configPath = join(shell.appDir, 'runtime-config.cjs');
  fixFlavor(resolveFlavor({ env, isPackaged, baked: readText(configPath) }));
  const brand = readBrand(shell.appDir, currentFlavor());
  configureAppHeaders(shell.version, process.platform);

  const args = readStartArgs(source);
  applyIsolatedSwitches(shell, args.userDataDir);
  const winSwitches = applySwitches(shell, process.platform);
  const config = loadRuntimeConfig({ baked: readRuntimeConfig(configPath), brand, env });

  // A source checkout has its own user data, separate from an installed application's and for each edition.
  shell.setName(isPackaged ? brand.userDataName : `${brand.tempDirName}-dev`);
  const place = { isolated: args.userDataDir, isPackaged };
  const userDataDir = fixedUserDataDir(place, shell.getPath('appData'), brand.userDataName);
  if (userDataDir) shell.setUserDataDir(userDataDir);

  // This runs before the single-instance lock is taken, because the lock would make the new folder look used.
  const startup = runUserDataMove(shell, brand, place);
  sweepClosingDirs(shell.getPath('temp'), brand.productName);

  const core = createCore({ desktop, brand, config, args, startup, env });
  const isHeadless = headlessModeOf(args) !== null;
  /** Exits with an error code, so that a caller that expects a file doesn't take the run for a success. */
  const refuse = (reason: string) => {
    console.error(`${reason} Nothing was made.`);
    shell.exit(1);
  };
  if (!startup.start) {
    if (isHeadless) {
      refuse('The data of an earlier version could not be moved here.');
      return;
    }
    const logsDir = process.platform === 'darwin' && !args.userDataDir ? shell.getPath('logs') : '';
    startQuitRun({ shell, os, brand, startup, logsDir, openExternal: core.openExternal });
    return;
  }

  try {
    if (!shell.takeInstanceLock()) {
      if (isHeadless) refuse('The application is open already and keeps its data to itself.');
      else {
        console.error('앱이 이미 열려 있어요. 그 창을 써 주세요.');
        shell.quit();
      }
      return;
    }
  } catch (error) {
    failToStart(core, error);
    return;
  }
  followMoveSync(shell.getPath('userData'));
  registerInstallation(core);
  shell.on('second-instance', () => core.mainWindow.show());
  shell.on('ready', async () => {
    try {
      keepLog(core);
      attachAppHeadersToRenderer(os.hook, config.serverBaseUrl, () => core.slots.appHello.updateRequired());
      let serve = () => {};
      const served = new Promise<void>((done) => {
        serve = done;
      });
      // The browser starts while the rest of the core loads, because both take equally long.
      const refusal = isHeadless ? null : whyNot(() => core.mainWindow.open(served));
      if (!isHeadless && !refusal) await shell.browserBegun();
      const [{ openApplication }, ofEdition] = await Promise.all([
        import('./open-application.ts'),
        isChurch()
          ? import('../concerns/church.ts').then(({ CHURCH_CONCERNS }) => CHURCH_CONCERNS)
          : undefined,
        core.findPrograms(),
      ]);
      const begin = openApplication(core, desktop.serveMedia, winSwitches, ofEdition);
      if (refusal) throw refusal;
      serve();
      begin();
    } catch (error) {
      void startWithoutWindow(core, error);
    }
  });
}

function whyNot(work: () => void): unknown {
  try {
    work();
    return null;
  } catch (error) {
    return error;
  }
}
