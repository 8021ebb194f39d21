/** Builds addresses in the public archive from which the catalogue's CC0 recordings are downloaded. */

export const DEFAULT_BGM_ARCHIVE_HOST = 'archive.org';
export const MAX_BGM_SOURCE_BYTES = 40 * 1024 * 1024;

/** Built only from a row of the catalogue. Nothing that the page sends becomes part of an address. */
export const remoteUrl = ({ item, src }: { item: string; src: string }, host: string): string =>
  `https://${host}/download/${encodeURIComponent(item)}/${encodeURIComponent(src)}`;

/** The archive's storage servers are subdomains of its host. */
export const isAllowedBgmHost = ({ protocol, hostname }: URL, host: string): boolean =>
  protocol === 'https:' && (hostname === host || hostname.endsWith(`.${host}`));
