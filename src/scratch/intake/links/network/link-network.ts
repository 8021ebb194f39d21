import { connect } from 'node:net';
import type { Variables } from '#shared/variables.ts';
import { defaultLookup, type Lookup } from './outside-address.ts';
import { pinnedConnect, pinnedFetch } from './pinned-fetch.ts';

/** The network functions that reading a link needs. */
export interface LinkNetwork {
  lookup: Lookup;
  fetch: typeof pinnedFetch;
  /** Used by the hidden window's proxy. */
  connect: typeof pinnedConnect;
}

const OPEN_WEB: LinkNetwork = { lookup: defaultLookup, fetch: pinnedFetch, connect: pinnedConnect };

const LOOPBACK = '127.0.0.1';
/** This address passes the check for outside addresses, but is never contacted. */
const STAND_IN_ADDRESS = '1.2.3.4';

/**
 * For tests: sends all requests to a local website without TLS. Addresses are still checked, and only accepted ones are
 * redirected to that port.
 */
export function localSiteNetwork(port: number): LinkNetwork {
  return {
    lookup: async () => [{ address: STAND_IN_ADDRESS }],
    fetch: (url, { headers, signal }) =>
      pinnedFetch(new URL(`http://${LOOPBACK}:${port}${url.pathname}${url.search}`), {
        addresses: [{ address: LOOPBACK, family: 4 }],
        headers: { ...headers, host: url.host },
        signal,
      }),
    connect: () => connect(port, LOOPBACK),
  };
}

/** In a source checkout, `QX_DEV_LINK_SITE` may name the port of such a website. A packaged application ignores it. */
export function linkNetworkOf(env: Variables, isPackaged: boolean): LinkNetwork {
  const port = isPackaged ? 0 : Number(env.QX_DEV_LINK_SITE);
  return port > 0 ? localSiteNetwork(port) : OPEN_WEB;
}
