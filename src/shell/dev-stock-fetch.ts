import { withAppHeaders } from '#server/app-headers.ts';
import { createDevPut, type PutImpl } from '#server/object-store.ts';
import type { Core } from './core.ts';

type DevRun = Pick<Core, 'devFilesUrl'>;

/** Fetches outside media. A development run gets them from its own server after their hosts were checked. */
export const devStockFetch =
  (core: DevRun, realFetch: (url: string, init: RequestInit) => Promise<Response> = fetch) =>
  (url: string, init: RequestInit): Promise<Response> => {
    const devUrl = core.devFilesUrl();
    if (devUrl === null) return realFetch(url, init);
    const name = url.slice(url.lastIndexOf('/') + 1).replace(/[^\w.-]/g, '');
    return fetch(`${devUrl}/fake-media/${name}`, withAppHeaders(init));
  };

/**
 * Uploads to the object store. A development run uploads to its own server instead. Returns null when there is no
 * store.
 */
export function devBlobPut(core: DevRun & Pick<Core, 'objectStore'>): PutImpl | null {
  const { put, suffix } = core.objectStore;
  if (!put) return null;
  return (...upload) => {
    const devUrl = core.devFilesUrl();
    return (devUrl === null ? put : createDevPut(devUrl, suffix))(...upload);
  };
}
