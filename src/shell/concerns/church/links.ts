import { installDeepLinkReceiver } from '#church/hub/deep-link.ts';
import type { Core } from '../../core.ts';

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
