import { join } from 'node:path';
import { getMediaProtocolRoots } from '#bridge/media-protocol-paths.ts';
import { createMediaProtocolHandler } from '#bridge/media-scheme.ts';
import { crashKindFrom, writeCrashMarker } from '#diagnostics/crash-marker.ts';
import { createDiagLog } from '#diagnostics/diagnostic-log.ts';
import type { Desktop } from '#platform/types.ts';
import { attempt, buildConcerns, type ConcernRows } from '../concerns.ts';
import type { Core } from '../core.ts';
import { appMenuTemplate } from '../window/menus.ts';
import { gpuLine } from '../window/win-preview.ts';
import { readText } from './built-files.ts';
import { uiFlavorMismatchNote } from './flavor.ts';
import { runHeadless } from './headless.ts';
import { installQuitHandlers } from './quit.ts';
import { headlessModeOf } from './start-args.ts';

/** The desktop is ready, and this process is the only one on its user-data folder. */
export function openApplication(
  core: Core,
  serveMedia: Desktop['serveMedia'],
  switches: readonly string[],
  ofEdition?: ConcernRows,
): void {
  const { shell, brand, slots, log, inUserData, mainWindow, fontSteps, frame } = core;

  // First, so that whatever goes wrong from here on leaves a line.
  slots.diagLog = createDiagLog({ dir: inUserData('logs') });
  slots.diagLog.install(process, { onCrash: (at) => writeCrashMarker(inUserData(), 'uncaught', at) });
  // The log keeps the core alive through errors; whoever started it from a terminal shall see them, too.
  for (const event of ['uncaughtException', 'unhandledRejection']) process.on(event, console.error);
  shell.on('child-gone', (details) => {
    const kind = crashKindFrom('child', details);
    if (!kind) return;
    log('crash', `${kind} ${details.reason} ${details.exitCode}`);
    writeCrashMarker(inUserData(), kind);
  });
  log('startup', `${core.appVersion} ${process.platform}`);
  if (!shell.isPackaged && !core.env.QX_UI_DEV_SERVER_URL) {
    const note = uiFlavorMismatchNote(brand.flavor, readText(join(shell.appDir, 'ui', 'index.html')));
    if (note) {
      console.warn(note);
      log('flavor', note);
    }
  }

  const concerns = buildConcerns(core, ofEdition);
  installQuitHandlers(core, concerns);

  const mode = headlessModeOf(core.args);
  if (mode) {
    void runHeadless(core, mode);
    return;
  }

  serveMedia(
    createMediaProtocolHandler({
      getRoots: () =>
        getMediaProtocolRoots({
          userData: inUserData(),
          renderTemp: core.folders.shortsTempRoot(),
          others: [
            core.folders.getBackgroundsDir(),
            core.folders.getStickersDir(),
            ...(slots.editionPictures?.mediaRoots() ?? []),
          ],
        }),
      resolveGenerated: (path) => slots.madeFiles.resolvePlayable(path),
      emoji: slots.emojiPictures,
      decorPath: (file) => slots.editionPictures?.decorPath(file) ?? null,
    }),
  );
  for (const [name, concern] of concerns) attempt(core, name, () => concern.register?.(frame));

  const menu = appMenuTemplate(brand.displayName);
  shell.setMenu(fontSteps?.appMenu(menu) ?? menu);
  if (brand.poweredBy) {
    shell.setAbout?.({ name: brand.displayName, version: shell.version, credits: brand.poweredBy });
  }
  mainWindow.open();
  if (process.platform === 'win32') {
    void shell.gpu().then((gpu) => log('preview', gpuLine(gpu, switches)));
  }
  for (const [name, concern] of concerns) attempt(core, name, () => concern.start?.());
}
