const SCHEME = 'qx-media://';

/**
 * Whether an address names a local file. A project file may hold no others, because the page would load them by itself.
 */
export const isMediaUrl = (value: unknown): value is string =>
  typeof value === 'string' && value.startsWith(SCHEME);

/**
 * The address from which the page loads a local media file. Records keep their `qx-media` address; only an element's
 * source and `fetch` use this one, on the page's own origin, so that scripts may read the picture's pixels.
 */
export function mediaSrc(url: string): string {
  return url.startsWith(SCHEME) ? `/media/${url.slice(SCHEME.length)}` : url;
}
