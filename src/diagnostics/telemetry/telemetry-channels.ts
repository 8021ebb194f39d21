import type { RequestFrame } from '#bridge/request-frame.ts';
import { asRecord } from '#shared/record.ts';
import type { ErrorClient } from './error-client.ts';
import { type BuildConfig, readUserOff, writeUserOff } from './gate.ts';
import type { ProductEvents } from './product-events.ts';

interface TelemetryServices {
  userDataDir: string;
  buildConfig: BuildConfig;
  errorClient: Promise<ErrorClient | null>;
  productEvents: ProductEvents | null;
  liveOk(): boolean;
}

export function registerTelemetryChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { userDataDir, buildConfig, errorClient, productEvents, liveOk }: TelemetryServices,
): void {
  handle('qx:shorts:telemetry:enabled', async () => (await errorClient) !== null);
  handle('qx:shorts:telemetry:get', async () => ({
    off: readUserOff(userDataDir),
    available: Boolean(buildConfig.sentryDsn ?? buildConfig.posthogKey),
    sending: Boolean(productEvents ?? (await errorClient)) && liveOk(),
  }));
  handle('qx:shorts:telemetry:set', (_, payload) => writeUserOff(userDataDir, payload?.off));

  // The page never learns whether the event is sent.
  handle('qx:shorts:telemetry:event', (_, payload) => {
    productEvents?.capture(payload?.name, payload?.props);
    return { ok: true };
  });
  handle('qx:shorts:telemetry:error', async (_, payload) => {
    const event = asRecord(payload?.event);
    if (event) (await errorClient)?.captureEvent(event);
    return { ok: true };
  });
}
