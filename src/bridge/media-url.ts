const LOCAL = 'qx-media://local/';

/** The address under which the page may ask for a local file. Whether it gets the file is decided then. */
export function createMediaProtocolUrl(filePath: string): string {
  return `${LOCAL}${encodeURIComponent(filePath)}`;
}

/** The way back; null for anything that is no such address. */
export function pathOfMediaUrl(url: unknown): string | null {
  try {
    return typeof url === 'string' && url.startsWith(LOCAL)
      ? decodeURIComponent(url.slice(LOCAL.length))
      : null;
  } catch {
    return null;
  }
}
