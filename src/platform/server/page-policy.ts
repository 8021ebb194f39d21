import { STOCK_MEDIA_ORIGINS } from '#shared/stock.ts';

/**
 * Where a page may load from: its own origin, and what it makes itself. The browser sends the window's secret to every
 * port of the loopback address, so no entry may ever match one. A feature that shows outside pictures names its hosts
 * in `OUTSIDE_MEDIA`.
 */
const OWN = "'self' data: blob:";
const OUTSIDE_MEDIA: readonly `https://${string}`[] = [...STOCK_MEDIA_ORIGINS];

/** `devOrigin`: the development server, which tells its changes over a socket of its own. */
export function pagePolicy(devOrigin?: string): string {
  const media = [OWN, ...OUTSIDE_MEDIA].join(' ');
  return [
    `default-src ${OWN} 'unsafe-inline' 'unsafe-eval'`,
    `img-src ${media}`,
    `media-src ${media}`,
    `connect-src ${OWN}${devOrigin ? ` ${devOrigin.replace(/^http/, 'ws')}` : ''}`,
    "form-action 'self'",
  ].join('; ');
}
