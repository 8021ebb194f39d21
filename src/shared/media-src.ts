const SCHEME = 'qx-media://';

/**
 * Where the page loads a local media file from. Records keep their `qx-media` address; only an element's source
 * and `fetch` take the address that the page's own origin serves, so that pictures stay readable.
 */
export function mediaSrc(url: string): string {
  return url.startsWith(SCHEME) ? `/media/${url.slice(SCHEME.length)}` : url;
}
