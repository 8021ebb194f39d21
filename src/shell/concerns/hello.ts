import { platformOf } from '#server/app-headers.ts';
import { createAppHello } from '#server/hello/app-hello.ts';
import { registerHelloChannels } from '#server/hello/hello-channels.ts';
import { createNoticesSeen } from '#server/hello/notices-seen.ts';
import { registerUpdateChannels } from '#server/update/update-channels.ts';
import { createShortsUpdaterController, installBusy } from '#server/update/updater.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Asks our server about this version, and installs newer ones. */
export function buildHello(core: Core): Concern {
  const { shell, os, config, push } = core;
  const { version, isPackaged } = shell;

  const updater = createShortsUpdaterController({
    app: { isPackaged, version, appId: core.brand.appId, installRoot: shell.installRoot },
    config,
    component: os.updater,
    isBusy() {
      const { user, automatic } = core.downloadStops.running();
      return (
        installBusy(core.jobBoard.snapshot(), user + automatic) ||
        [...core.busyTests.keys()].some((test) => test())
      );
    },
    onState: (state) => push('qx:shorts:update:state', state),
    setUpdating: core.mainWindow.setUpdating,
  });

  const appBusyNow = updater.busyNow;

  const noticesSeen = createNoticesSeen(core.inUserData());
  const pushAppHello = () => push('qx:shorts:app:hello:changed', appHelloView());
  const appHello = createAppHello({
    server: core.server,
    userDataDir: core.inUserData(),
    version,
    platform: platformOf(),
    isSignedIn: () => core.account.authStore.load() !== null,
    onChange: pushAppHello,
  });
  const appHelloView = () => ({
    hello: appHello.last(),
    seen: noticesSeen.list(),
    busy: appBusyNow(),
    version,
    fresh: appHello.settled(),
  });
  core.slots.appHello = { ...appHello, pushAppHello };

  return {
    register(frame) {
      const { openExternal } = core;
      registerHelloChannels(frame, {
        appHelloView,
        noticesSeen,
        updater,
        openExternal,
        quit: () => shell.quit(),
      });
      registerUpdateChannels(frame, updater);
    },
    start() {
      appHello.start();
      updater.initialize();
    },
    end: appHello.stop,
  };
}
