import type { Shell } from '#platform/types.ts';
import type { Variables } from '#shared/variables.ts';
import { startGuardProxy } from './network/guard-proxy.ts';
import { linkNetworkOf } from './network/link-network.ts';
import { readLink } from './read-link.ts';
import { type HostTurns, linkWindowOn, openLinkWindow, plainUserAgentOn } from './window/link-window.ts';

const LINK_WINDOW = { width: 1280, height: 900 };
/** All hidden windows for links share these cookies and this cache, also between runs. No other window uses them. */
const LINK_PARTITION = 'qx-link';

interface LinkReaderOptions {
  shell: Pick<Shell, 'isPackaged' | 'createWebSession'>;
  productName: string;
  env: Variables;
}

export type LinkReader = ReturnType<typeof createLinkReader>;

/** The application has one link reader. It starts a proxy and a browser only when a page needs a window. */
export function createLinkReader({ shell, productName, env }: LinkReaderOptions) {
  const network = linkNetworkOf(env, shell.isPackaged);
  const deps = { lookup: network.lookup, fetch: network.fetch, productName };
  const scratchLinkSeen: HostTurns = new Map();
  let proxyPort: number | undefined;
  const session = shell.createWebSession({
    partition: LINK_PARTITION,
    async proxyPort() {
      proxyPort ??= await startGuardProxy(network);
      return proxyPort;
    },
  });

  const openWindow = (url: string) =>
    openLinkWindow({
      url,
      plainUa: plainUserAgentOn(env),
      createWindow: () => session.createWindow(LINK_WINDOW),
    });

  return {
    readText: (link: string) => readLink(link, deps),
    /** Reads the page and also saves its photos and videos into `dir`. */
    readWithMedia: (link: string, { dir, stamp }: { dir: string; stamp: string }) =>
      readLink(link, {
        ...deps,
        media: { dir, stamp, windowOn: linkWindowOn(env), seen: scratchLinkSeen, openWindow },
      }),
  };
}
