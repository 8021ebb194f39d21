const LOCAL = 'qx-media://local/';

/**
 * The address with which the page requests a local file. Whether the page may read the file is decided at the request.
 */
export function createMediaProtocolUrl(filePath: string): string {
  return `${LOCAL}${encodeURIComponent(filePath)}`;
}

/** The file path in a media address; null for any other address. */
export function pathOfMediaUrl(url: unknown): string | null {
  try {
    return typeof url === 'string' && url.startsWith(LOCAL)
      ? decodeURIComponent(url.slice(LOCAL.length))
      : null;
  } catch {
    return null;
  }
}
