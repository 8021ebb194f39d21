import type { Core } from '../core.ts';
import { headlessModeOf } from './start-args.ts';

/**
 * Registers the application for its links at every start, because the installation may have moved. An isolated run
 * leaves the user's system unchanged.
 */
export function registerInstallation({ shell, brand, args, log }: Core): void {
  if (!shell.isPackaged || args.userDataDir || headlessModeOf(args)) return;
  const { productName: name, displayName, appId, protocolScheme: scheme } = brand;
  shell.on('ready', () => {
    shell
      .registerInstallation({ name, displayName, appId, scheme })
      .catch(() => log('links', 'the system refuses the installation'));
  });
}
