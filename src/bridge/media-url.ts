/** The address under which the page may ask for a local file. Whether it gets the file is decided then. */
export function createMediaProtocolUrl(filePath: string): string {
  return `qx-media://local/${encodeURIComponent(filePath)}`;
}
