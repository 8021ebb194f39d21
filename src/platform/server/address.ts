/**
 * The application names its page by a file (or by the address of a development server). The browser loads it from
 * the loopback origin, so that storage, media and messages share one. Both ways only the beginning changes.
 */
export function swapBase(url: string, from: string, to: string): string {
  return url === from || url.startsWith(`${from}/`) ? to + url.slice(from.length) : url;
}
