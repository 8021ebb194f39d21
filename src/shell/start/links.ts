import { installDeepLinkReceiver } from '#church/hub/deep-link.ts';
import type { Core } from '../core.ts';
import { headlessModeOf } from './start-args.ts';

/** For an edition that has a scheme, before the desktop is ready: the link that started the application comes then. */
export function receiveLinks({ shell, brand, frame, mainWindow }: Core): void {
  const { protocolScheme: scheme } = brand;
  if (!scheme) return;
  let isQuitting = false;
  shell.on('before-quit', () => {
    isQuitting = true;
  });
  installDeepLinkReceiver({
    app: shell,
    scheme,
    registerHandle: frame.registerTrustedShortsHandle,
    canShowWindow: () => mainWindow.wasOpened() && !isQuitting,
    showWindow() {
      if (!mainWindow.show() && shell.windows().length === 0) mainWindow.open();
    },
  });
}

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
