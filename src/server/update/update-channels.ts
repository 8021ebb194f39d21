import type { RequestFrame } from '#bridge/request-frame.ts';
import type { UpdaterController } from './updater.ts';

export function registerUpdateChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  updater: UpdaterController,
): void {
  handle('qx:shorts:update:get-state', updater.getState);
  handle('qx:shorts:update:check', () => updater.checkForUpdates({ manual: true }));
  handle('qx:shorts:update:download', updater.downloadUpdate);
  handle('qx:shorts:update:set-activity', (_, activity) => updater.setActivity(activity));
  handle('qx:shorts:update:install', updater.installUpdate);
}
