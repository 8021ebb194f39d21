import type { Core } from '../core.ts';
import { headlessModeOf } from './start-args.ts';

/** At every start, since the installation may have moved. An isolated run leaves the user's system alone. */
export function registerInstallation({ shell, brand, args, log }: Core): void {
  if (!shell.isPackaged || args.userDataDir || headlessModeOf(args)) return;
  const { productName: name, displayName, appId, protocolScheme: scheme } = brand;
  shell.on('ready', () => {
    shell
      .registerInstallation({ name, displayName, appId, scheme })
      .catch(() => log('links', 'the system refuses the installation'));
  });
}
