import { join } from 'node:path';
import { writeCrashMarker } from '#diagnostics/crash-marker.ts';
import { createDiagLog } from '#diagnostics/diagnostic-log.ts';
import type { Core } from '../core.ts';
import { readText } from './built-files.ts';
import { uiFlavorMismatchNote } from './flavor.ts';

/** Opens the log before anything else, so that every later error is recorded. */
export function keepLog({ shell, brand, slots, log, inUserData, appVersion, env }: Core): void {
  slots.diagLog = createDiagLog({ dir: inUserData('logs') });
  slots.diagLog.install(process, { onCrash: (at) => writeCrashMarker(inUserData(), 'uncaught', at) });
  // With the log installed, errors no longer end the core, so they are also printed for users who started it from a
  // terminal.
  for (const event of ['uncaughtException', 'unhandledRejection']) process.on(event, console.error);
  process.on('warning', ({ name, message }) => name === 'NotSaved' && log('not-saved', message));
  shell.on('gpu-gone', (exitCode) => {
    log('crash', `gpu-gone crashed ${exitCode}`);
    writeCrashMarker(inUserData(), 'gpu-gone');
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
