import { withAppHeaders } from '#server/app-headers.ts';
import { createDevPut, type PutImpl } from '#server/object-store.ts';
import type { Core } from './core.ts';

type DevRun = Pick<Core, 'env' | 'account' | 'config'>;

const usesDevFiles = ({ env, account }: DevRun) => env.QX_DEV_STOCK_FILES === '1' && account.hasDevToken();

/** Fetches outside media. A development run gets them from its own server after their hosts were checked. */
export const devStockFetch =
  (core: DevRun, realFetch: (url: string, init: RequestInit) => Promise<Response> = fetch) =>
  (url: string, init: RequestInit): Promise<Response> => {
    if (!usesDevFiles(core)) return realFetch(url, init);
    const name = url.slice(url.lastIndexOf('/') + 1).replace(/[^\w.-]/g, '');
    return fetch(`${core.config.serverBaseUrl.replace(/\/$/, '')}/fake-media/${name}`, withAppHeaders(init));
  };

/**
 * Uploads to the object store. A development run uploads to its own server instead. Returns null when there is no
 * store.
 */
export function devBlobPut(core: DevRun & Pick<Core, 'objectStore'>): PutImpl | null {
  const { put, suffix } = core.objectStore;
  const devPut = createDevPut(core.config.serverBaseUrl, suffix);
  return put && ((...upload) => (usesDevFiles(core) ? devPut : put)(...upload));
}
