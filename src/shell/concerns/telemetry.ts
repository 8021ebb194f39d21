import { homedir, hostname } from 'node:os';
import { runSelfTest, selfTestAllowed, startMainSentry } from '#diagnostics/telemetry/error-reports.ts';
import {
  createLiveLatch,
  lastHello,
  readBuildConfig,
  readUserOff,
  telemetryLiveOk,
  telemetryOn,
} from '#diagnostics/telemetry/gate.ts';
import { createProductEvents, posthogHost } from '#diagnostics/telemetry/product-events.ts';
import { registerTelemetryChannels } from '#diagnostics/telemetry/telemetry-channels.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { headlessModeOf } from '../start/start-args.ts';

const QUIT_FLUSH_MS = 1500;

/**
 * Sends error reports and product events. Whether they are sent is decided here once, before this run greets the
 * server.
 */
export function buildTelemetry(core: Core): Concern {
  const { shell, env, args, slots } = core;
  const { appHello } = slots;
  if (headlessModeOf(args)) return {};
  const { version, appDir } = shell;
  const { flavor } = core.brand;
  const userDataDir = core.inUserData();
  const isolated = args.userDataDir !== null;
  const names = { home: homedir(), host: hostname() };

  const buildConfig = readBuildConfig(appDir);
  const facts = {
    packaged: shell.isPackaged,
    hello: lastHello(userDataDir, version, Date.now()),
    userOff: readUserOff(userDataDir),
  };
  const allowed = (key: string | null) => (telemetryOn({ ...facts, key }) ? key : null);
  const liveOk = createLiveLatch(() =>
    telemetryLiveOk({ hello: appHello.last(), settled: appHello.settled() }),
  );

  const dsn = allowed(buildConfig.sentryDsn);
  const errorClient = startMainSentry({
    ...names,
    dsn,
    flavor,
    version,
    userDataDir,
    appRoot: appDir,
    liveOk,
    target: process,
  });
  void errorClient.then((client) => {
    if (!client) return;
    for (const name of ['second-instance', 'window-all-closed', 'before-quit'] as const) {
      shell.on(name, () => client.addBreadcrumb({ category: 'desktop', message: name }));
    }
    shell.on('gpu-gone', () =>
      client.captureEvent({ level: 'warning', message: 'GPU process ended: crashed' }),
    );
    if (selfTestAllowed({ dsn, isolated, env })) runSelfTest(names);
  });

  const key = allowed(buildConfig.posthogKey);
  const host = posthogHost(env, isolated) ?? buildConfig.posthogHost;
  const { platform } = process;
  const productEvents =
    key && host
      ? createProductEvents({
          key,
          host,
          installId: appHello.installId(),
          version,
          platform,
          flavor,
          isOn: liveOk,
        })
      : null;
  slots.productEvents = productEvents;

  return {
    register: (frame) =>
      registerTelemetryChannels(frame, { userDataDir, buildConfig, errorClient, productEvents, liveOk }),
    start: () => core.capture('app_opened'),
    idle: async () => Promise.all([productEvents?.shutdown(), (await errorClient)?.flush(QUIT_FLUSH_MS)]),
  };
}
