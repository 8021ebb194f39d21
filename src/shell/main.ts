import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktop } from '#platform/desktop.ts';
import { name, version } from '../../package.json';
import { readStartArgs } from './start/start-args.ts';
import { startCore } from './start/start-core.ts';

// The built application: `core/` with this program, beside it the page, the assets and the names of the edition.
const appDir = dirname(dirname(fileURLToPath(import.meta.url)));

// Whoever reaches the debugging port controls the application, so only a run that touches no real data may have one.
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
