const SCHEME = 'qx-media://';

/** Whether an address names a local file. A project file may hold no other: the page would call it without a click. */
export const isMediaUrl = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(SCHEME);

/**
 * Where the page loads a local media file from. Records keep their `qx-media` address; only an element's source
 * and `fetch` take the address that the page's own origin serves, so that pictures stay readable.
 */
export function mediaSrc(url: string): string {
  return url.startsWith(SCHEME) ? `/media/${url.slice(SCHEME.length)}` : url;
}
