import { registerStock } from '#templates/stock/stock-channels.ts';
import { createStockClient } from '#templates/stock/stock-client.ts';
import { createStockCredits } from '#templates/stock/stock-credits.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { devStockFetch } from '../dev-stock-fetch.ts';

/** Finds and downloads free photos, videos and GIFs. Needs the library. */
export function buildStock(core: Core): Concern {
  const { slots, server, openExternal } = core;
  const { addLibraryFiles } = slots.library;
  const tmpDir = core.appTempDir('qx-stock');
  const client = createStockClient({ server, downloadFetch: devStockFetch(core), tmpDir });
  const credits = createStockCredits(core.inUserData('stock-credits.json'));
  slots.stockClient = client;
  core.busyTests.set(client.busy, 'download');
  const log = (line: string) => core.log('stock', line);
  return {
    register: (frame) => registerStock(frame, { client, credits, addLibraryFiles, openExternal, log }),
    start: () => void client.sweep(),
    stop: () => void client.cancel(),
  };
}
