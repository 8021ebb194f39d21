import { withAppHeaders } from '#server/app-headers.ts';
import type { Core } from './core.ts';

/** For downloads of outside media. A development run gets them from its own server, after their hosts have been tested. */
export const devStockFetch =
  ({ env, account, config }: Pick<Core, 'env' | 'account' | 'config'>) =>
  (url: string, init: RequestInit): Promise<Response> => {
    if (env.QX_DEV_STOCK_FILES !== '1' || !account.hasDevToken()) return fetch(url, init);
    const name = url.slice(url.lastIndexOf('/') + 1).replace(/[^\w.-]/g, '');
    return fetch(`${config.serverBaseUrl.replace(/\/$/, '')}/fake-media/${name}`, withAppHeaders(init));
  };
