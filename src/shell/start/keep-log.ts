import { join } from 'node:path';
import { crashKindFrom, writeCrashMarker } from '#diagnostics/crash-marker.ts';
import { createDiagLog } from '#diagnostics/diagnostic-log.ts';
import type { Core } from '../core.ts';
import { readText } from './built-files.ts';
import { uiFlavorMismatchNote } from './flavor.ts';

/** Before anything else is opened, so that whatever goes wrong from here on leaves a line. */
export function keepLog({ shell, brand, slots, log, inUserData, appVersion, env }: Core): void {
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
  log('startup', `${appVersion} ${process.platform}`);
  if (!shell.isPackaged && !env.QX_UI_DEV_SERVER_URL) {
    const note = uiFlavorMismatchNote(brand.flavor, readText(join(shell.appDir, 'ui', 'index.html')));
    if (note) {
      console.warn(note);
      log('flavor', note);
    }
  }
}
