import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktop } from '#platform/desktop.ts';
import { name, version } from '../../package.json';
import { readStartArgs } from './start/start-args.ts';
import { startCore } from './start/start-core.ts';

// Folder of the built application. `core/` contains this program. The page, the assets and the names of the edition lie
// beside it.
const appDir = dirname(dirname(fileURLToPath(import.meta.url)));

// Whoever can reach the debugging port controls the application, so only a run without real user data may open it.
const checksAllowed = readStartArgs(process).userDataDir !== null;
const { QX_DESKTOP_HEADLESS, QX_DESKTOP_DEBUG_PORT } = process.env;

const desktop = createDesktop({
  appDir,
  name,
  version,
  checksAllowed,
  onPageUp(address) {
    const isCheck = QX_DESKTOP_HEADLESS === '1' || QX_DESKTOP_DEBUG_PORT === '1';
    if (isCheck && checksAllowed && !desktop.shell.isPackaged) console.error(`ready ${address}`);
  },
});
startCore(desktop, process);
