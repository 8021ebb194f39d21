import { STOCK_MEDIA_ORIGINS } from '#shared/stock.ts';

/**
 * The addresses from which a page may load: its own origin, and data that it creates itself. The browser sends the
 * window's secret to every port of the local address, so no other local address may ever be added. Features that show
 * pictures from other sites list their hosts in `OUTSIDE_MEDIA`.
 */
const OWN = "'self' data: blob:";
const OUTSIDE_MEDIA: readonly `https://${string}`[] = [...STOCK_MEDIA_ORIGINS];

/** `devOrigin` is the development server, which reports changed files over its own socket. */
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
