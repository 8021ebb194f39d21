/**
 * Converts between the application's address of a page and the browser's. The application uses a file path or a
 * development server. The browser loads everything from one local address, so that storage, media and messages have the
 * same origin. Only the beginning of the address differs.
 */
export function swapBase(url: string, from: string, to: string): string {
  return url === from || url.startsWith(`${from}/`) ? to + url.slice(from.length) : url;
}
