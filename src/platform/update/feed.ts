// The feed file that describes a release. `npm run pack` writes it, and the updater reads it.
import { createPublicKey, type KeyObject, sign, verify } from 'node:crypto';

export interface Release {
  /** The edition's id. Together with `target` it keeps a release for another edition or system from being accepted. */
  appId: string;
  /** The platform and processor, such as "linux-x64". */
  target: string;
  version: string;
  notes: string;
  /** The name of the archive, which lies beside the feed file. */
  file: string;
  size: number;
  /** The archive's SHA-512 in lower-case hexadecimal digits. */
  sha512: string;
}

export const feedFileName = (channel: string, target: string) => `${channel}-${target}.json`;

/** Reads a public key from a PEM text or from its base64 line alone. */
export const publicKeyOf = (text: string): KeyObject =>
  createPublicKey({
    key: Buffer.from(text.replace(/-----.*?-----/g, ''), 'base64'),
    format: 'der',
    type: 'spki',
  });

/**
 * The content of a feed file. Its Ed25519 signature covers all other fields, as compact JSON in the order of the file.
 */
export function feedText(release: Release, privateKey: KeyObject | null): string {
  const signature = privateKey && sign(null, Buffer.from(JSON.stringify(release)), privateKey);
  return `${JSON.stringify({ ...release, signature: signature?.toString('base64') ?? null }, null, 2)}\n`;
}

/** Reads a feed file. Throws unless it is correctly signed and made for this edition and system. */
export function readFeed(
  text: string,
  { publicKey, appId, target }: { publicKey: string; appId: string; target: string },
): Release {
  const { signature, ...release } = JSON.parse(text) as Release & { signature: unknown };
  const signed = Buffer.from(JSON.stringify(release));
  const holds = verify(null, signed, publicKeyOf(publicKey), Buffer.from(String(signature), 'base64'));
  if (!holds || release.appId !== appId || release.target !== target) {
    throw new Error("the feed's signature doesn't hold for this application");
  }
  return release;
}

/**
 * Whether the offered version is newer. A prerelease is never accepted, and counts as older than the release with the
 * same number.
 */
export function isUpdate(offered: string, running: string): boolean {
  if (!/^\d+\.\d+\.\d+$/.test(offered)) return false;
  const [numbers = '', prerelease] = running.split('-');
  const order = offered.localeCompare(numbers, 'en', { numeric: true });
  return order > 0 || (order === 0 && prerelease !== undefined);
}
