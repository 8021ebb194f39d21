import { installDeepLinkReceiver } from '#church/hub/deep-link.ts';
import type { Core } from '../core.ts';
import { headlessModeOf } from './start-args.ts';

/** For an edition that has a scheme, before the desktop is ready: the link that started the application comes then. */
export function receiveLinks({ shell, brand, args, frame, mainWindow, log }: Core): void {
  const { protocolScheme: scheme, productName: name, appId } = brand;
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
  // At every start, since the installation may have moved. An isolated run leaves the user's system alone.
  if (!shell.isPackaged || args.userDataDir || headlessModeOf(args)) return;
  shell.on('ready', () => {
    shell
      .registerLinkScheme({ scheme, name, appId })
      .catch(() => log('links', 'the scheme is not registered'));
  });
}
